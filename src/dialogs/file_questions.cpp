#include "dialogs/file_questions.h"

#include <algorithm>
#include <utility>

#include "core/file_names.h"
#include "dialogs/file_browser.h"
#include "dialogs/messages.h"
#include "dialogs/modal_dialog.h"
#include "editor/scene_path.h"
#include "editor/settings.h"
#include "platform/files.h"

namespace korvane {
namespace {

constexpr int questionText = 1109;

class FileNameDialog {
public:
    FileNameDialog(const FileQuestion& question, const FileAction& act)
        : question_(question), act_(act),
          masks_(question.masks.empty() ? std::vector{"*." + question.extension} : question.masks),
          browser_(browserFolder, masks_) {}

    bool show() {
        DialogTemplate dialog{
            question_.title,
            {browser_.group(), {.controls = {{CONTROL_EDIT, fileNameEdit, "File name"}}}},
            {{IDOK, question_.button}, {IDCANCEL, "Forget"}}};
        dialog.groups.insert(dialog.groups.end(), question_.options.begin(),
                             question_.options.end());
        return showModalDialog(dialog, std::bind_front(&FileNameDialog::serve, this)) == IDOK;
    }

private:
    void serve(Dialog& dialog, MessageId message, int control) {
        const BrowserEvent event = browser_.serve(dialog, message, control);
        if (message == WM_INITDIALOG) {
            if (question_.optionProcedure) question_.optionProcedure(dialog, message, control);
            return dialog.setText(fileNameEdit, question_.proposedName);
        }
        if (event == BrowserEvent::folderShown) return forgetFolderOfName(dialog);
        if (event == BrowserEvent::fileOpened ||
            (event == BrowserEvent::fileSelected && !question_.writes))
            return dialog.setText(fileNameEdit, fileNameOf(*browser_.selectedFile(dialog)));
        if (message != WM_COMMAND) return;
        if (control == IDOK) return confirm(dialog);
        if (control == IDCANCEL) return dialog.end(IDCANCEL);
        if (question_.optionProcedure) question_.optionProcedure(dialog, message, control);
    }

    // Who goes to another folder wants the file there, not where the proposed path leads.
    static void forgetFolderOfName(Dialog& dialog) {
        dialog.setText(fileNameEdit, fileNameOf(dialog.fileName(fileNameEdit)));
    }

    // "house v1.2" has none: no dialog would list such a scene.
    bool hasEnding(const std::string& name) const {
        if (name.find('.') == std::string::npos) return false;
        if (question_.mayHaveAnyEnding) return true;
        return std::ranges::count(masks_, getFileExtensionUpper(name), getFileExtensionUpper) > 0;
    }

    void confirm(Dialog& dialog) {
        std::string name = dialog.fileName(fileNameEdit);
        if (name.empty() && browser_.enterSelectedFolder(dialog)) return;
        if (name.empty()) name = browser_.selectedFile(dialog).value_or("");
        std::string path =
            absolutePath(name.starts_with('/') ? name : browser_.folder() + '/' + name);

        // A scene may well be named like the folder beside it, so only the path's form tells.
        const std::string last = fileNameOf(name);
        if (last.empty() || last == "." || last == "..") {
            if (name.empty()) showMessageDialog("Type a name for the file.");
            browser_.showFolder(dialog, path);
            dialog.setText(fileNameEdit, "");
            return dialog.setFocus(fileNameEdit);
        }

        const std::string withEnding = path + '.' + question_.extension;
        // A file that is read may have any.
        if (!hasEnding(last) && (question_.writes || findPath(withEnding))) path = withEnding;
        path = pathForWriting(path);
        const std::string first = question_.firstFile ? question_.firstFile(path, dialog) : path;
        const std::string lost = question_.whatIsLost ? question_.whatIsLost(first, dialog) : "";
        if (question_.writes && !mayOverwrite(first, lost)) return dialog.setFocus(fileNameEdit);
        const Result<void> done = act_(path, dialog);
        if (done) return dialog.end(IDOK);
        showMessageDialog(done.reason());
    }

    const FileQuestion& question_;
    const FileAction& act_;
    const std::vector<std::string> masks_;
    FileBrowser browser_;
};

bool isAmongSamples(const std::string& path) {
    return absolutePath(path).starts_with(absolutePath(samplesFolder()));
}

} // namespace

bool askFileName(const FileQuestion& question, const FileAction& act) {
    if (question.writes && std::exchange(unchosenFolder, "") == browserFolder &&
        !currentScenePath.empty() && !isAmongSamples(currentScenePath))
        browserFolder = folderOf(currentScenePath);
    // The list shows where the file would go.
    if (question.proposedName.starts_with('/')) browserFolder = folderOf(question.proposedName);
    // A model was taken from the samples, but nobody looks for his work among them.
    if (question.writes && isAmongSamples(browserFolder)) browserFolder = settings.objectsDirectory;
    return FileNameDialog(question, act).show();
}

bool mayOverwrite(const std::string& path, const std::string& whatIsLost) {
    if (!findPath(path)) return true;
    const DialogTemplate question{
        "Overwrite ?",
        {{.controls = {{CONTROL_TEXT, questionText,
                        "Are you sure you want overwrite the specified file ?\n" + path +
                            (whatIsLost.empty() ? "" : "\n" + whatIsLost)}}}},
        {{IDOK, "Ok"}, {IDCANCEL, "Forget"}}};
    return showModalDialog(question, endByButton) == IDOK;
}

std::optional<std::string> pickFile(std::vector<std::string> masks) {
    std::string folder = folderForLoading();
    FileBrowser browser(folder, std::move(masks));
    const DialogTemplate question{"Load...",
                                  {browser.group(), {.controls = {{CONTROL_LABEL, fileNameEdit}}}},
                                  {{IDOK, "Load"}, {IDCANCEL, "Forget"}}};
    std::optional<std::string> picked;
    showModalDialog(question, [&](Dialog& dialog, MessageId message, int control) {
        if (browser.serve(dialog, message, control) != BrowserEvent::none)
            dialog.setText(fileNameEdit, browser.selectedFile(dialog).value_or(""));
        if (message == WM_COMMAND && control == IDOK) {
            if (browser.enterSelectedFolder(dialog)) return dialog.setText(fileNameEdit, "");
            picked = browser.selectedFile(dialog);
            if (!picked) return showMessageDialog("Choose a file of the list first.");
        }
        endByButton(dialog, message, control);
    });
    if (!samplesMode) browserFolder = folder;
    return picked;
}

std::string folderForLoading() {
    if (!settings.loadStyleFlag) samplesMode = true;
    return samplesMode ? samplesFolder() : browserFolder;
}

std::string samplesFolder() { return programFolder() + "/Data/Samples"; }

} // namespace korvane
