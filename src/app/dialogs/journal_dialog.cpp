#include "app/dialogs/journal_dialog.h"

#include <algorithm>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "core/text_scanners.h"
#include "dialogs/messages.h"
#include "dialogs/modal_dialog.h"
#include "editing/journal.h"
#include "editing/macro_language.h"
#include "editor/command_ids.h"
#include "editor/editor_state.h"
#include "platform/files.h"
#include "platform/windows1252.h"

namespace korvane {
namespace {

constexpr int journalMemo = 1000, save = 1001, get = 1002, initialize = 1003, replay = 1050,
              outcome = 1108;

const DialogTemplate journalTemplate{
    .title = "Script Edit",
    .groups = {{.controls = {{.kind = CONTROL_MEMO, .id = journalMemo, .width = 600, .height = 480},
                             {CONTROL_LABEL, outcome}}}},
    .buttons = {{save, "Save"}, {get, "Get"}, {replay, "Replay"}, {initialize, "Inittialize"}}};

void saveScript(Dialog& dialog) {
    constexpr auto name = "script.txt";
    // The folder may be a stranger's.
    if (isLink(name)) return showMessageDialog(std::string(name) + " is a link");
    const std::string path = absolutePath(name);
    const std::string lines = withCarriageReturns(dialog.utf8Text(journalMemo));
    const Result<void> written = writeFile(path, Bytes(lines.begin(), lines.end()));
    if (!written) return showMessageDialog(written.reason());
    dialog.setText(outcome, "Saved as " + path);
}

bool isKnown(const std::string& line) {
    return line.find_first_not_of(" \r") == line.npos || isMacroLine(line);
}

// A line names files as the disk does, and meshes as their file does.
void showScript(Dialog& dialog) {
    std::string text;
    for (const std::string& line : macroCommands()) text += utf8Of(line) + '\n';
    dialog.setText(journalMemo, text);
}

// The text of a memo has common blanks for those that do not break.
std::string shownLine(const std::string& line) {
    constexpr std::string_view unbreakable = "\xC2\xA0";
    std::string shown = utf8Of(line);
    for (size_t at = 0; (at = shown.find(unbreakable, at)) != shown.npos;)
        shown.replace(at, unbreakable.size(), " ");
    return shown;
}

// The lines that the user has left alone keep their spelling.
std::string editedScript(const Dialog& dialog) {
    std::map<std::string, std::string> lineOfShown;
    for (const std::string& line : macroCommands()) lineOfShown.emplace(shownLine(line), line);
    const std::string shown = dialog.utf8Text(journalMemo);
    std::string text;
    size_t position = 0;
    while (const auto line = readTextLine(shown, position)) {
        const auto known = lineOfShown.find(*line);
        text += (known == lineOfShown.end() ? *line : known->second) + '\n';
    }
    return text;
}

void takeScript(Dialog& dialog) {
    replaceJournal(editedScript(dialog));
    const std::vector<std::string>& lines = macroCommands();
    std::string told = "Lines in the journal: " + std::to_string(lines.size());
    if (const auto unknown = std::ranges::find_if_not(lines, isKnown); unknown != lines.end())
        told += ". Line " + std::to_string(unknown - lines.begin() + 1) + " begins with no word.";
    dialog.setText(outcome, told);
}

} // namespace

void showJournalDialog() {
    showModalDialog(journalTemplate, [](Dialog& dialog, MessageId message, int control) {
        if (message == WM_INITDIALOG) {
            showScript(dialog);
            dialog.setText(outcome, "\"Replay\" empties the scene and builds it from this text.");
            dialog.setEnabled(initialize, false); // it has no meaning
        }
        if (message != WM_COMMAND) return;
        if (control == get || control == replay) takeScript(dialog);
        if (control == save) saveScript(dialog);
        if (control == replay) {
            editor.pendingCommand = CommandId::replayJournal;
            dialog.end(replay);
        }
        endByButton(dialog, message, control);
    });
}

} // namespace korvane
