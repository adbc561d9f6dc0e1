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
std::vector<std::string> warnings;

} // namespace

ScriptBuild testCompileAnimationScript() {
    if (theScene.sceneScript.empty()) return {};
    return compileScriptBetween("{\n", theScene.sceneScript, "\n}\n", sceneBuiltins());
}

std::vector<std::string> compileAnimationScript() {
    freeAnimationScript();
    if (editor.animationPlayState) return {"The script is still running."};
    compiledText = theScene.sceneScript;
    ScriptBuild build = testCompileAnimationScript();
    program = std::move(build.program);
    if (program) warnings = build.scriptMessageList;
    return std::move(build.scriptMessageList);
}

std::string scriptWarningsInBrief() {
    if (warnings.empty()) return {};
    return "Script: " + warningsInBrief(warnings) +
           (warnings.size() > 1 ? "; \"Script\", \"Debug\" shows all" : "");
}

ScriptProgram* animationScript() { return program.get(); }

void updateAnimationScript() {
    if (program && compiledText == theScene.sceneScript) return;
    const std::vector<std::string> messages = compileAnimationScript();
    if (!program && !messages.empty()) showViewMessage("Script: " + messages.front());
}

void freeAnimationScript() {
    stopAnimationPlayback();
    if (editor.animationPlayState) return; // we are inside one of its functions
    program = nullptr;
    compiledText.clear();
    warnings.clear();
    resetScriptBuiltins();
}

} // namespace korvane
