#include "player/animation_script.h"

#include <memory>
#include <utility>

#include "editor/editor_state.h"
#include "player/player.h"
#include "scene/scene.h"
#include "script_api/scene_builtins.h"

namespace korvane {
namespace {

std::string compiledText;
std::unique_ptr<ScriptProgram> program;
std::vector<std::string> mistakes, warnings;
std::string firstMistake;

void dropProgram() {
    stopAnimationPlayback();
    if (editor.animationPlayState) return; // we are inside one of its functions
    program = nullptr;
    compiledText.clear();
    mistakes.clear();
    warnings.clear();
    editor.lastingMessage.clear();
    resetScriptBuiltins();
}

} // namespace

ScriptBuild testCompileAnimationScript() {
    if (theScene.sceneScript.empty()) return {};
    return compileScriptBetween("{\n", theScene.sceneScript, "\n}\n", sceneBuiltins());
}

std::vector<std::string> compileAnimationScript() {
    dropProgram();
    if (editor.animationPlayState) return {"The script is still running."};
    compiledText = theScene.sceneScript;
    ScriptBuild build = testCompileAnimationScript();
    program = std::move(build.program);
    (program ? warnings : mistakes) = build.scriptMessageList;
    firstMistake = std::move(build.firstError);
    return std::move(build.scriptMessageList);
}

const std::vector<std::string>& scriptMistakes() { return mistakes; }

std::string scriptMistakesInBrief() {
    if (mistakes.empty()) return {};
    std::string text = "Script: " + firstMistake;
    if (mistakes.size() > 1)
        text += "\n... and " + std::to_string(mistakes.size() - 1) + " more" +
                (editor.scriptWindowShown ? "" : ": when nothing plays, F6 shows them");
    return text;
}

bool isKnownToBeRefused() { return !mistakes.empty() && compiledText == theScene.sceneScript; }

std::string scriptWarningsInBrief() {
    if (warnings.empty()) return {};
    return "Script: " + warningsInBrief(warnings) +
           (warnings.size() > 1 ? "; \"Script\", \"Debug\" shows all" : "");
}

ScriptProgram* animationScript() { return program.get(); }

void updateAnimationScript() {
    if (program && compiledText == theScene.sceneScript) return;
    compileAnimationScript();
    if (!mistakes.empty()) showViewMessage(scriptMistakesInBrief());
}

void freeAnimationScript() {
    dropProgram();
    forgetFaultsOfPlay();
}

} // namespace korvane
