#include "app/script_editor.h"

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "app/dialogs/script_dialogs.h"
#include "app/editor_windows.h"
#include "core/text_scanners.h"
#include "dialogs/messages.h"
#include "editor/editor_state.h"
#include "editor/playback.h"
#include "platform/program_end.h"
#include "platform/windows1252.h"
#include "player/animation_script.h"
#include "scene/file/scene_file.h"
#include "scene/scene.h"
#include "script_api/scene_builtins.h"

namespace korvane {
namespace {

constexpr int playKey = VK_F1 + 2, editKey = VK_F1 + 5;
constexpr const char* closesAllTheSame = "\n\nF6 closes the script all the same.";

bool cursorLeftView = false;

// Who has mended a line comes back to it.
void showScriptEditWindow() {
    cursorLeftView = false;
    std::unique_ptr<TextEdit>& edit = windows->scriptEditControl;
    if (!edit)
        edit = std::make_unique<TextEdit>(windows->mainWindow,
                                          std::vector<int>{editKey, playKey, VK_ESCAPE});
    if (std::string text = theScene.sceneScript; std::erase(text, '\r'), text != edit->text())
        showSceneScriptInEdit();
    edit->setShown(true);
    edit->setFocus();
    editor.lastingMessage.clear();
}

std::string compilerReport(bool refusedText, const std::vector<std::string>& messages) {
    std::string report = refusedText ? "ERROR" : messages.empty() ? "No error." : "WARNINGS";
    if (!messages.empty()) report += '\n';
    for (const std::string& message : messages) report += '\n' + message;
    return report;
}

// All three commands begin so.
Result<void> takeScriptForCommand() {
    if (!editor.animationPlayState) return readScriptEditWindow();
    showAnimationBusyMessage();
    return notDone();
}

// False with mistakes. They stand below the script while that is open.
bool compileAndTell(bool tellsSuccess) {
    const std::vector<std::string> messages = compileAnimationScript();
    editor.paintRequested = true;
    if (!scriptMistakes().empty()) {
        if (!editor.scriptWindowShown) showScriptReport(compilerReport(true, messages));
        return false;
    }
    if (tellsSuccess) showAnimationCompiledMessage();
    if (!messages.empty()) showViewMessage(scriptWarningsInBrief());
    return true;
}

void closeScriptEditWindow() {
    editor.scriptWindowShown = false;
    windows->scriptEditControl->setShown(false);
    layoutChildWindows();
}

Result<void> toggleWindow(bool tellsSuccess) {
    if (const auto taken = takeScriptForCommand(); !taken) return taken;
    editor.paintRequested = true;
    if (!editor.scriptWindowShown) {
        editor.scriptWindowShown = true;
        showScriptEditWindow();
        layoutChildWindows();
    } else if (isKnownToBeRefused()) {
        closeScriptEditWindow();
        editor.lastingMessage = scriptMistakesInBrief();
    } else if (compileAndTell(tellsSuccess)) {
        closeScriptEditWindow();
    }
    return {};
}

} // namespace

Result<void> toggleScriptWindow() { return toggleWindow(true); }

void toggleScriptWindowByKey() {
    if (const auto done = toggleWindow(false); !done.reason().empty())
        showMessageDialog(done.reason());
}

Result<void> compileSceneScript() {
    const Result<void> taken = takeScriptForCommand();
    if (taken) compileAndTell(true);
    return taken;
}

Result<void> showScriptDebugWindow() {
    if (const auto taken = takeScriptForCommand(); !taken) return taken;
    const ScriptBuild build = testCompileAnimationScript();
    const bool refusedText = !build.program && !build.scriptMessageList.empty();
    std::string report = compilerReport(refusedText, build.scriptMessageList);
    if (!faultsOfPlay().empty()) report += "\n\nTOLD BY THE LAST PLAY\n";
    for (const std::string& fault : faultsOfPlay()) report += '\n' + windows1252Of(fault);
    showScriptReport(report);
    return {};
}

Result<void> readScriptEditWindow() {
    TextEdit* edit = windows ? windows->scriptEditControl.get() : nullptr;
    if (!edit || !edit->edited()) return {};
    std::string text = withCarriageReturns(edit->text());
    if (text.size() > maxSceneScriptLength)
        return refused("The script has " + std::to_string(text.size()) +
                       " characters, and a scene holds " + std::to_string(maxSceneScriptLength) +
                       ".");
    theScene.sceneScript = std::move(text);
    edit->markUnedited();
    noteLastAction();
    return {};
}

int typedRevision() {
    const TextEdit* edit = windows ? windows->scriptEditControl.get() : nullptr;
    return edit && edit->edited() ? edit->revision() : 0;
}

void followScriptEdit(const Message& message) {
    if (!windows || !editor.scriptWindowShown || message.id == WM_PAINT) return;
    if (const auto taken = readScriptEditWindow(); !taken) showViewMessage(taken.reason());
    // Who comes over from the script to turn the view can type on; the next click takes the keys.
    if (editor.cursorArea != areaView)
        cursorLeftView = true;
    else if (message.id == WM_LBUTTONDOWN && std::exchange(cursorLeftView, false) &&
             !editor.animationPlayState)
        windows->scriptEditControl->setFocus();
}

void takeKeysFromScript() {
    if (windows->scriptEditControl && windows->scriptEditControl->dropFocus())
        playback.atEnd.push_back([] {
            // That is called once, when the display breaks off: then there is nothing left to
            // focus.
            if (displayIsLost) windows->scriptEditControl->setFocus();
        });
}

void showMistakesBelowScript() {
    if (!windows || !windows->scriptEditControl) return;
    const std::vector<std::string>& mistakes = scriptMistakes();
    windows->scriptEditControl->setReport(
        mistakes.empty() ? "" : compilerReport(true, mistakes) + closesAllTheSame);
}

void showSceneScriptInEdit() {
    if (windows && windows->scriptEditControl)
        windows->scriptEditControl->setText(theScene.sceneScript);
}

} // namespace korvane
