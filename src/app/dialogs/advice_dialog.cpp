#include "app/dialogs/advice_dialog.h"

#include <algorithm>

#include "core/text_scanners.h"
#include "dialogs/messages.h"
#include "dialogs/modal_dialog.h"
#include "editor/settings.h"
#include "platform/files.h"

namespace korvane {
namespace {

constexpr int adviceText = 1004, noMore = 1040, next = 1, ok = 2;

const DialogTemplate advicesTemplate{
    .title = "Advises...",
    .groups =
        {{.caption = "Advise",
          .controls = {{.kind = CONTROL_TEXT, .id = adviceText, .width = 380, .height = 240}}},
         {.controls = {{CONTROL_CHECKBOX, noMore, "No more"}}}},
    .buttons = {{next, "Next"}, {ok, "Ok"}}};

} // namespace

std::vector<std::string> readAdvices(const std::string& text) {
    std::vector<std::string> advices;
    size_t position = 0;
    while (const auto line = readTextLine(text, position)) {
        if (containsSubstring(*line, "[ADVISE]"))
            advices.emplace_back();
        else if (containsSubstring(*line, "[END]"))
            break;
        else if (!advices.empty())
            advices.back() += stripTabsAndLineBreaks(*line) + '\n';
    }
    return advices;
}

bool showAdvicesDialog() {
    const auto file = readFile(programFolder() + "/Ad/advises.txt");
    const auto advices =
        file ? readAdvices({file->begin(), file->end()}) : std::vector<std::string>();
    if (advices.empty()) return false;

    int shown = std::max(settings.adviceIndex, 0);
    showModalDialog(advicesTemplate, [&](Dialog& dialog, MessageId message, int control) {
        if (message == WM_INITDIALOG) {
            dialog.setValue(noMore, settings.adviceIndex < 0);
        } else if (message == WM_COMMAND) {
            if (control == next) ++shown;
            if (control == ok) return dialog.end(ok);
        } else {
            return;
        }
        settings.adviceIndex = dialog.value(noMore) ? -1 : shown;
        dialog.setText(adviceText, advices[shown % advices.size()]);
    });
    return true;
}

} // namespace korvane
