#include "view/panels/animation_rows.h"

#include <algorithm>
#include <array>
#include <utility>

#include "editing/key_commands.h"
#include "editing/undo.h"
#include "editor/editor_state.h"
#include "platform/formatted.h"
#include "player/player.h"
#include "view/panels/builtin_panels.h"

namespace korvane {
namespace {

using namespace panelRows::animation;

constexpr int mostOfferedKeys = 100; // a file may bring more

// "Nb" counts when the button is let go, or a drag to the left and back would destroy keys.
bool keyCountIsDragged = false;
int keyCountInText = 0; // which is written before the slider gets the pointer

Panel* animationPanel() { return findPanelByName("Render Parameters / Animations"); }

// In the order of their rows.
std::array<bool*, 8> renderParameters() {
    ScriptRenderParams& params = editor.scriptRenderParams;
    return {&params.showGrid,        &params.showInfos,        &params.executeScript,
            &params.single,          &params.lights,           &params.objectInfos,
            &params.drawEnvironment, &editor.cameraRenderParam};
}

void takeKeyCount(int count) {
    if (count != keyCountInText) editor.paintRequested = true;
    keyCountIsDragged = count != theScene.animation.keyCount && editor.mouseButtonState;
    if (!keyCountIsDragged && count != theScene.animation.keyCount)
        static_cast<void>(
            runUndoable("number of keys", [count] { return allocateAnimationKeys(count); }));
}

} // namespace

void showAnimationRows() {
    Panel* panel = animationPanel();
    if (!panel) return;
    const SceneAnimation& animation = theScene.animation;
    const auto row = [&](int number) -> PanelItem& { return *panel->items.at(number); };
    row(key).var = animation.currentKey;
    row(previousKey).var = animation.previousKey;
    row(key).st2 = row(previousKey).st2 = animation.keyCount;
    row(speed).var = animation.speed;
    if (!keyCountIsDragged) row(keyCount).var = animation.keyCount;
    row(keyCount).st2 = std::max(mostOfferedKeys, animation.keyCount);
    row(play).var = editor.animationPlayState;
    for (int number = firstParameter; const bool* on : renderParameters()) row(number++).var = *on;

    row(keysText).name = formatted("Key: %d   Prev: %d", row(key).var, row(previousKey).var);
    row(speedText).name = formatted("Anim Speed: %d", row(speed).var);
    keyCountInText = row(keyCount).var;
    row(keyCountText).name = formatted("Number of Frames: %d", keyCountInText);
}

void takeAnimationRows() {
    const Panel* panel = animationPanel();
    if (!panel) return;
    SceneAnimation& animation = theScene.animation;
    const auto value = [&](int number) { return panel->items.at(number)->var; };
    const auto take = [](auto& own, auto shown) {
        if (std::exchange(own, shown) != shown) editor.paintRequested = true;
    };
    for (int number = firstParameter; bool* on : renderParameters())
        take(*on, value(number++) != 0);
    if (value(speed) != animation.speed) noteLastAction(); // the file keeps it
    take(animation.speed, value(speed));
    if (bool(value(play)) != editor.animationPlayState) return toggleAnimationPlayback();
    if (editor.animationPlayState) {
        keyCountIsDragged = false;
        return;
    }
    take(animation.previousKey, value(previousKey));
    if (value(key) != animation.currentKey) applyAnimationKey(value(key));
    takeKeyCount(value(keyCount));
}

bool storesFollowingKeys() {
    const Panel* panel = animationPanel();
    return panel && panel->items.at(followingKeys)->var != 0;
}

} // namespace korvane
