#include "dialogs/messages.h"

#include <algorithm>

#include "dialogs/modal_dialog.h"

namespace korvane {
namespace {

constexpr int message = 1109, detailText = 1113;

DialogTemplate messageTemplate(const std::string& title, const std::string& text) {
    return {.title = title,
            .groups = {{.controls = {{CONTROL_TEXT, message, text}}}},
            .buttons = {{IDOK, "Ok"}}};
}

// "Ok" stays on the smallest screen.
bool isTooLongForText(const std::string& text) {
    return text.size() > 1500 || std::ranges::count(text, '\n') > 20;
}

} // namespace

void showMessageDialog(const std::string& text) {
    if (isTooLongForText(text)) return showPreparedMessageDialog(text);
    showModalDialog(messageTemplate("Attention", text), endByButton);
}

Refusal nothingToDo(const std::string& whatToDoFirst) {
    const std::string text = "There is nothing to do with your selection.";
    return refused(whatToDoFirst.empty() ? text : text + '\n' + whatToDoFirst);
}

void showNothingToDoMessage() { showMessageDialog(nothingToDo().reason); }

void showAnimationBusyMessage() {
    showMessageDialog("You can not access to this function when animation is playing.");
}

void showAnimationCompiledMessage() { showMessageDialog("Animation Script has been compiled."); }

void showPictureSavedMessage(const std::string& path) {
    showMessageDialog("An picture file (.png) has been saved with your choice.\n" + path);
}

void showErrorDialog(const std::string& reason) {
    showModalDialog(messageTemplate("Error", "An error occurs when processing order. Don't retry. "
                                             "Doh !...\n" +
                                                 reason),
                    endByButton);
}

void showPreparedMessageDialog(const std::string& detail) {
    const DialogTemplate dialog{
        .title = "Attention",
        .groups = {{.controls = {{CONTROL_READONLY, detailText, {}, 0, 0, 520, 160}}}},
        .buttons = {{IDOK, "Ok"}}};
    showModalDialog(dialog, [&](Dialog& shown, MessageId id, int control) {
        if (id == WM_INITDIALOG) shown.setText(detailText, detail);
        endByButton(shown, id, control);
    });
}

bool askHeavyProcessing() {
    DialogTemplate question = messageTemplate(
        "Attention", "You can not apply such a tranformation on the object without requesting "
                     "heavy processing.Do want to process anyway ?");
    question.buttons.push_back({IDCANCEL, "Annuler"});
    return showModalDialog(question, endByButton) == IDOK;
}

bool askToLoseWork(const std::string& reason, const std::string& lost) {
    // Enter and Escape are pressed without reading, so neither loses anything.
    constexpr int lose = 1050;
    DialogTemplate question =
        messageTemplate("Attention", reason + "\nIf you go on, " + lost + " is lost.");
    question.buttons = {{IDOK, "Keep the scene"}, {lose, "Go on"}};
    return showModalDialog(question, [](Dialog& shown, MessageId id, int control) {
               if (id == WM_COMMAND) shown.end(control);
           }) == lose;
}

} // namespace korvane
