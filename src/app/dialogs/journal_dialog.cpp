#include "app/dialogs/journal_dialog.h"

#include <string>

#include "core/text_scanners.h"
#include "dialogs/messages.h"
#include "dialogs/modal_dialog.h"
#include "editing/journal.h"
#include "editor/editor_state.h"
#include "platform/files.h"

namespace korvane {
namespace {

constexpr int journalMemo = 1000, save = 1001, get = 1002, initialize = 1003;

const DialogTemplate journalTemplate{
    .title = "Script Edit",
    .groups =
        {{.controls = {{.kind = CONTROL_MEMO, .id = journalMemo, .width = 600, .height = 480}}}},
    .buttons = {{save, "Save"}, {get, "Get"}, {initialize, "Inittialize"}}};

void saveScript(const std::string& text) {
    const std::string path = absolutePath("script.txt");
    const std::string lines = withCarriageReturns(text);
    const Result<void> written = writeFile(path, Bytes(lines.begin(), lines.end()));
    if (!written) return showMessageDialog(path + ": " + written.reason());
    showViewMessage(path); // the user does not see which folder is the current one
}

} // namespace

void showJournalDialog() {
    showModalDialog(journalTemplate, [](Dialog& dialog, MessageId message, int control) {
        if (message == WM_INITDIALOG) dialog.setText(journalMemo, journalText());
        if (message != WM_COMMAND) return;
        if (control == get) replaceJournal(dialog.text(journalMemo));
        if (control == save) saveScript(dialog.text(journalMemo));
        endByButton(dialog, message, control);
    });
}

} // namespace korvane
