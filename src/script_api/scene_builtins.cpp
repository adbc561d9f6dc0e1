#include "script_api/scene_builtins.h"

#include <limits>
#include <string>
#include <utility>

#include "editor/editor_state.h"
#include "editor/playback.h"
#include "editor/typed_key.h"
#include "platform/device3d/pace.h"
#include "platform/tooltip.h"
#include "script/script.h"
#include "script_api/builtin_families.h"
#include "script_api/builtin_state.h"
#include "script_api/input.h"

namespace korvane {
namespace {

bool pictureIsOpen = false;
std::vector<std::function<void()>> keptDrawings;

std::vector<std::string> toldFaults;

struct ShownFaults {
    std::string text;
};

BuiltinFamily sceneConstants() {
    SceneAnimation& animation = theScene.animation;
    const auto parameter = [](const char* name, int k) {
        using Limits = std::numeric_limits<int32_t>;
        return ScriptConstant(name, &theScene.scriptParameterWords[k], Limits::min(),
                              Limits::max());
    };
    return {.constants = {
                {"ON", 1},
                {"OFF", 0},
                {"KEY", &animation.currentKey},
                {"SPEED", &animation.speed, slowestAnimationSpeed, fastestAnimationSpeed},
                {"NBFRAMES", &animation.keyCount},
                parameter("PARAMETER1", 0),
                parameter("PARAMETER2", 1),
                parameter("PARAMETER3", 2),
                parameter("PARAMETER4", 3),
                {"TIME_DT", &editor.frameTimeStep},
            }};
}

constexpr BuiltinFamily (*families[])() = {
    cloneBuiltins,    particleBuiltins, physicsBuiltins, sceneConstants,        placementBuiltins,
    queryBuiltins,    inputBuiltins,    trackBuiltins,   formattedTextBuiltins, noteBuiltins,
    textFlowBuiltins, variableBuiltins, fileBuiltins,    searchBuiltins,        overlayBuiltins,
    videoBuiltins,    soundBuiltins,
};

ScriptBindings joinFamilies() {
    BuiltinFamily all;
    for (const auto rowsOf : families) {
        const BuiltinFamily family = rowsOf();
        all.functions.insert(all.functions.end(), family.functions.begin(), family.functions.end());
        all.constants.insert(all.constants.end(), family.constants.begin(), family.constants.end());
    }
    return {std::move(all.constants), std::move(all.functions)};
}

// Several faults come in one picture, and the first one is often the cause of the others.
void showBelowOtherFaults(const std::string& fault) {
    toldFaults.push_back(fault);
    std::string& faults = playState<ShownFaults>().text;
    const bool stillShown =
        !faults.empty() && isViewMessageShown() && editor.viewMessageText == faults;
    faults = stillShown ? faults + '\n' + fault : fault;
    showViewMessage(faults, ": \"Script\", \"Debug\" lists all");
}

bool continuesUntilEscape() {
    awaitOlderDrawings();
    if (!escapeIsWaiting()) return true;
    if (editor.animationPlayState) playback.endRequested = true;
    return false;
}

void showStoppedLine(const ScriptProgram& program, size_t line) {
    showViewMessage((program.file.empty() ? "The script" : program.file) +
                    " was stopped with Escape, in line " + std::to_string(line) + ".");
}

// The view has no picture before the script comes back.
void showLateScript(bool isLate) {
    showTooltip(isLate ? "The script is still running. Escape ends it." : "");
}

} // namespace

const ScriptBindings& sceneBuiltins() {
    static const ScriptBindings bindings = joinFamilies();
    return bindings;
}

const std::vector<std::string>& faultsOfPlay() { return toldFaults; }
void forgetFaultsOfPlay() { toldFaults.clear(); }

void beginScriptPlay() {
    playRecords.dropAll();
    forgetFaultsOfPlay();
    typedKey.forget();
}

void endScriptPlay() {
    playRecords.dropAll();
    keptDrawings.clear();
    ScriptPicture::texts.clear();
}

void resetScriptBuiltins() {
    playRecords.dropAll();
    programRecords.dropAll();
}

void hostScriptsInView() {
    scriptHost = {.mayContinue = continuesUntilEscape,
                  .showMessage = showBelowOtherFaults,
                  .showStopped = showStoppedLine,
                  .showLate = showLateScript};
}

ScriptPicture::ScriptPicture() {
    pictureIsOpen = true;
    keptDrawings.clear();
    texts.clear();
}

ScriptPicture::~ScriptPicture() {
    pictureIsOpen = false;
    endPictureOfInput();
}

void ScriptPicture::draw(std::function<void()> drawing) {
    if (pictureIsOpen) keptDrawings.push_back(std::move(drawing));
}

void ScriptPicture::drawKept() {
    for (const auto& drawing : std::exchange(keptDrawings, {})) drawing();
}

} // namespace korvane
