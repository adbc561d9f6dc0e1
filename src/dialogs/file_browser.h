// The list of folders and files that every dialog with a file shows. file_questions.h has whole
// dialogs; one with more controls holds a browser itself:
//
//     FileBrowser browser(browserFolder, {"*.3D", "*.X"});
//     showModalDialog({"Mesh Importer", {browser.group(), …}}, [&](Dialog& dialog, …) {
//         if (browser.serve(dialog, message, control) == BrowserEvent::fileOpened)
//             showGroupsOf(*browser.selectedFile(dialog));
//     });
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "platform/dialog.h"

namespace korvane {

// Each dialog opens where the one before it was left. Textures have a folder of their own.
inline std::string browserFolder, textureBrowserFolder;

// The browser's folder, where nobody has chosen it for the open scene: the first dialog that writes
// shows that of the scene instead.
inline std::string unchosenFolder;

// Back to the two folders of the settings.
void resetBrowserFolders();

constexpr int browserFolderLabel = 1049, browserList = 1026;

enum class BrowserEvent {
    none,
    folderShown, // also at the opening
    fileSelected,
    fileOpened, // by a double click
};

class FileBrowser {
public:
    // `folder` follows the user. Files are listed mask by mask.
    FileBrowser(std::string& folder, std::vector<std::string> masks, int list = browserList);

    // The controls, for the dialog's template.
    DialogGroup group() const;

    // Give it every message.
    BrowserEvent serve(Dialog& dialog, MessageId message, int control);

    // Or the nearest one above it that exists.
    void showFolder(Dialog& dialog, const std::string& folder);

    // What the dialog's main button does on a folder; false when none is selected.
    bool enterSelectedFolder(Dialog& dialog);

    // Whole paths.
    std::optional<std::string> selectedFile(const Dialog& dialog) const;
    std::vector<std::string> files() const;
    void selectFile(Dialog& dialog, const std::string& path) const;

    const std::string& folder() const { return folder_; }

private:
    struct Line {
        std::string name;
        bool isFolder;
    };

    const Line* selectedLine(const Dialog& dialog) const;
    std::string pathOf(const Line& line) const;

    std::string& folder_;
    std::vector<std::string> masks_;
    int list_;
    std::vector<Line> lines_;
};

// "1.50Ko"; empty for 0.
std::string fileSizeText(uint64_t size);

} // namespace korvane
