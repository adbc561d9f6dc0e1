#include <algorithm>
#include <optional>
#include <utility>

#include "editing/key_commands.h"
#include "editing/undo.h"
#include "editor/command_ids.h"
#include "editor/editor_state.h"
#include "platform/formatted.h"
#include "player/player.h"
#include "scene/scene.h"
#include "view/panels/builtin_panels.h"
#include "view/panels/panel_rows.h"

namespace korvane {
namespace {

constexpr auto needsKeys = "There are no keys: set \"Nb\" first.";
constexpr auto needsKeysAndObject = "This needs an object, and keys: see \"Nb\".";
constexpr auto needsKeysBetween = "Set \"Prev\" at least two keys below \"Key\".";

constexpr int mostOfferedKeys = 100; // a file may bring more

int lastKey() { return theScene.animation.keyCount; }

int currentKey() { return theScene.animation.currentKey; }
void chooseKey(int key) {
    if (!editor.animationPlayState) applyAnimationKey(key);
}

int previousKey() { return theScene.animation.previousKey; }
void choosePreviousKey(int key) {
    if (!editor.animationPlayState) theScene.animation.previousKey = key;
}

int speed() { return theScene.animation.speed; }

PanelItem speedSlider() {
    PanelItem row = editingSlider("Spd", slowestAnimationSpeed, fastestAnimationSpeed, speed,
                                  "animation speed", setAnimationSpeed);
    // A play goes on as fast as the pointer says.
    row.take = [drag = row.take](int chosen) {
        if (!editor.animationPlayState) return drag(chosen);
        if (setAnimationSpeed(chosen)) noteLastAction();
    };
    return row;
}

int mostKeys() { return std::max(mostOfferedKeys, lastKey()); }

PanelHandler stores(Result<void> (*store)(bool following)) {
    return edits(
        "store key", [=] { return store(editor.storesFollowingKeys); }, needsKeys);
}

std::string keysText() { return formatted("Key: %d   Prev: %d", currentKey(), previousKey()); }

} // namespace

PanelRowList animationRows() {
    using Id = CommandId;
    ScriptRenderParams& play = editor.scriptRenderParams;
    const PanelItem speedRow = speedSlider(),
                    countRow = editingSlider("Nb", 0, mostKeys, lastKey, "number of keys",
                                             allocateAnimationKeys);
    return {
        choice("3D Grid;No Grid",
               {[] { return !editor.gridVisible; }, [](int none) { editor.gridVisible = !none; }}),
        slider("Dist", 100, 1000, theRenderDevice.focalLength),
        separator(),
        slider("Key", 0, lastKey, {currentKey, chooseKey}),
        slider("Prev", 0, lastKey, {previousKey, choosePreviousKey}),
        text(keysText),
        buttons(PANEL_VOID,
                {{"Interpolation",
                  edits("interpolate keys", interpolateObjectAnimationKeys, needsKeysBetween)},
                 {"Interpolation Camera",
                  edits("interpolate keys", interpolateCameraAnimationKeys, needsKeysBetween)}}),
        buttons(
            PANEL_VOID,
            {{"Reset Object",
              edits("reset object keys", resetSelectedObjectAnimationKeys, needsKeysAndObject)},
             {"Reset Camera", edits("reset camera keys", resetCameraAnimationKeys, needsKeys)},
             {"Start", edits("set start", setSelectedObjectAnimationStart, needsKeysAndObject)}}),
        speedRow,
        text([shown = valueOf(speedRow)] { return formatted("Anim Speed: %d", shown()); }),
        countRow,
        text([shown = valueOf(countRow)] { return formatted("Number of Frames: %d", shown()); }),
        buttons(PANEL_VOID, {{"Store this to animation Key", stores(storeObjectsAnimationKey)}}),
        buttons(PANEL_VOID, {{"Store camera to animation Key", stores(storeCameraAnimationKey)}}),
        buttons(PANEL_VOID,
                {{"Reset all keys", edits("reset all keys", resetAllAnimationKeys, needsKeys)}}),
        choice("Play Animation;Stop",
               {[] { return editor.animationPlayState; }, [](int) { toggleAnimationPlayback(); }},
               PANEL_VOID, {"cube.png", "anim.png"}),
        separator(),
        choice("Don't draw grid;Draw Grid", play.showGrid),
        choice("Don't show Anim infos;Show Anim infos", play.showInfos),
        choice("Don't execute script;Execute Script", play.executeScript),
        choice("Loop Animation;Single Play", play.single),
        choice("Don't show Lights;Show Lights", play.lights),
        choice("Don't show Object Info;Show Object Info", play.objectInfos),
        choice("Don't show Environment;Show Environment", play.drawEnvironment),
        choice("No Camera Animation;Camera Animation", editor.cameraRenderParam),
        buttons(PANEL_VOID, {{"Calculate Script Animation", Id::calculateScriptAnimation}}),
        choice("Single Key;Following Keys", editor.storesFollowingKeys),
        buttons(PANEL_VOID,
                {{"Load Anim", Id::importAnimation}, {"Save Anim", Id::exportAnimation}}),
    };
}

} // namespace korvane
