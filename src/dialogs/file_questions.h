// Dialogs that ask for one file, in the browser's folder.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/dialog.h"
#include "platform/result.h"

namespace korvane {

constexpr int fileNameEdit = 1004;

struct FileQuestion {
    std::string title, button;
    std::string extension;               // without dot; a name that has none gets it
    std::vector<std::string> masks = {}; // empty for the files with that extension
    bool mayHaveAnyEnding = false;       // the program never looks for the written file
    std::string proposedName = {};
    bool writes = true; // then an existing file is replaced only with the user's consent
    std::vector<DialogGroup> options = {};
    // Gets WM_INITDIALOG and the clicks on the options. Without it a box simply changes its mark.
    DialogProcedure optionProcedure = {};
    // The file to ask about, when the options make it another than the one that was named.
    std::function<std::string(const std::string& path, const Dialog&)> firstFile = {};
    // What the user is told when a file is there: what would be lost with it. Empty for nothing
    // more.
    std::function<std::string(const std::string& path, const Dialog&)> whatIsLost = {};
};

// Reads or writes the file; the dialog has the options. Long work may just note the path.
using FileAction = std::function<Result<void>(const std::string& path, const Dialog& dialog)>;

// The user types or chooses a name. A refusal of `act` is shown, and the dialog stays open for
// another try. True when it has succeeded.
bool askFileName(const FileQuestion& question, const FileAction& act);

// True also when there is no such file.
bool mayOverwrite(const std::string& path, const std::string& whatIsLost = {});

// "Load...": one of the files that exist.
std::optional<std::string> pickFile(std::vector<std::string> masks);

// While this is on, dialogs that load show the sample scenes, and the browser's folder stays where
// the user was. It is on until the user has saved for the first time.
inline bool samplesMode = false;

// The folder in which such a dialog opens now.
std::string folderForLoading();

std::string samplesFolder();

} // namespace korvane
