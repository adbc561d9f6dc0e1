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
#include "player/animation_script.h"
#include "scene/file/scene_file.h"
#include "scene/scene.h"

namespace korvane {
namespace {

constexpr int playKey = VK_F1 + 2, editKey = VK_F1 + 5;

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

void compileAndTell(bool tellsSuccess) {
    const std::vector<std::string> messages = compileAnimationScript();
    if (!animationScript() && !messages.empty())
        return showScriptReport(compilerReport(true, messages));
    if (tellsSuccess) showAnimationCompiledMessage();
    if (!messages.empty()) showViewMessage(scriptWarningsInBrief());
}

Result<void> toggleWindow(bool tellsSuccess) {
    if (const auto taken = takeScriptForCommand(); !taken) return taken;
    editor.scriptWindowShown = !editor.scriptWindowShown;
    if (editor.scriptWindowShown)
        showScriptEditWindow();
    else
        windows->scriptEditControl->setShown(false);
    layoutChildWindows();
    editor.paintRequested = true;
    if (!editor.scriptWindowShown) compileAndTell(tellsSuccess);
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
    showScriptReport(compilerReport(refusedText, build.scriptMessageList));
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
    // The keys are for the game now.
    if (message.id == WM_KEYDOWN && message.wParam == playKey)
        windows->scriptEditControl->dropFocus();

    // Who comes over from the script to turn the view can type on; the next click takes the keys.
    if (editor.cursorArea != areaView)
        cursorLeftView = true;
    else if (message.id == WM_LBUTTONDOWN && std::exchange(cursorLeftView, false) &&
             !editor.animationPlayState)
        windows->scriptEditControl->setFocus();
}

void showSceneScriptInEdit() {
    if (windows && windows->scriptEditControl)
        windows->scriptEditControl->setText(theScene.sceneScript);
}

} // namespace korvane
