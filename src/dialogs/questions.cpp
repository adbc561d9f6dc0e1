#include "dialogs/questions.h"

#include <algorithm>

#include "dialogs/list_lines.h"
#include "dialogs/modal_dialog.h"
#include "dialogs/typing_pause.h"
#include "platform/formatted.h"

namespace korvane {
namespace {

constexpr int noteText = 1109, lightName = 1014, swatch = 1107;
constexpr int sliderWidth = 320;
constexpr int colourSteps = 255, attenuationSteps = 256, maxAttenuation = 4;

// `read` makes the answer from the controls.
template <class Answer, class Read>
std::optional<Answer> ask(DialogTemplate question, const std::string& okCaption,
                          const DialogProcedure& procedure, const Read& read) {
    question.buttons = {{IDOK, okCaption}, {IDCANCEL, "Forget"}};
    std::optional<Answer> answer;
    showModalDialog(question, [&](Dialog& dialog, MessageId message, int control) {
        if (message == WM_COMMAND && control == IDOK) answer = read(dialog);
        procedure(dialog, message, control);
        endByButton(dialog, message, control);
    });
    return answer;
}

void addNote(DialogTemplate& dialog, const std::string& note) {
    if (!note.empty()) dialog.groups.push_back({.controls = {{CONTROL_TEXT, noteText, note}}});
}

DialogTemplate sliderTemplate(const SliderQuestion& question) {
    DialogTemplate dialog{.title = question.title};
    if (!question.box.empty())
        dialog.groups.push_back(
            {question.boxGroup, {{CONTROL_CHECKBOX, questionBox, question.box}}});
    dialog.groups.push_back(
        {question.group,
         {{CONTROL_SLIDER, questionSlider, question.label, 0, question.maximum, sliderWidth},
          {CONTROL_LABEL, questionValue}}});
    addNote(dialog, question.note);
    return dialog;
}

void showValue(Dialog& dialog, float value, int decimals) {
    dialog.setText(questionValue, formatted("Value: %.*f", decimals, double(value)));
}

DialogGroup colourGroup() {
    return {"Color",
            {{CONTROL_VALUESLIDER, questionRed, "R", 0, colourSteps, sliderWidth},
             {CONTROL_VALUESLIDER, questionGreen, "G", 0, colourSteps, sliderWidth},
             {CONTROL_VALUESLIDER, questionBlue, "B", 0, colourSteps, sliderWidth},
             {CONTROL_COLOUR, swatch}}};
}

// Values come from files and scripts too, and may be no numbers.
int positionOf(float value, float most, int stepsPerUnit) {
    return value > 0 ? int(std::min(value, most) * float(stepsPerUnit)) : 0;
}

void serveColour(Dialog& dialog, MessageId message, Colour start) {
    if (message == WM_INITDIALOG) {
        dialog.setValue(questionRed, positionOf(start.red, 1, colourSteps));
        dialog.setValue(questionGreen, positionOf(start.green, 1, colourSteps));
        dialog.setValue(questionBlue, positionOf(start.blue, 1, colourSteps));
    }
    if (message != WM_INITDIALOG && message != WM_HSCROLL) return;
    dialog.setValue(swatch, dialog.value(questionRed) << 16 | dialog.value(questionGreen) << 8 |
                                dialog.value(questionBlue));
}

Colour colourOf(const Dialog& dialog, float alpha) {
    const auto part = [&](int slider) { return float(dialog.value(slider)) / colourSteps; };
    return {part(questionRed), part(questionGreen), part(questionBlue), alpha};
}

} // namespace

std::optional<SliderAnswer> askSlider(const SliderQuestion& question) {
    const auto read = [&](const Dialog& dialog) {
        const int position = dialog.value(questionSlider);
        return SliderAnswer{position,
                            float(position - question.zero) / float(question.stepsPerUnit),
                            dialog.value(questionBox) != 0};
    };
    const auto procedure = [&](Dialog& dialog, MessageId message, int) {
        if (message == WM_INITDIALOG) dialog.setValue(questionSlider, question.start);
        if (message != WM_INITDIALOG && message != WM_HSCROLL) return;
        showValue(dialog, read(dialog).value, question.stepsPerUnit == 1 ? 0 : 3);
    };
    return ask<SliderAnswer>(sliderTemplate(question), question.okCaption, procedure, read);
}

std::optional<Colour> askColour(const std::string& title, Colour start, const std::string& note) {
    DialogTemplate question{title, {colourGroup()}};
    addNote(question, note);
    return ask<Colour>(
        std::move(question), "Ok",
        [&](Dialog& dialog, MessageId message, int) { serveColour(dialog, message, start); },
        [&](const Dialog& dialog) { return colourOf(dialog, start.alpha); });
}

std::optional<LightParameters> askLightParameters(int lightNumber, LightParameters start,
                                                  const std::string& note) {
    DialogTemplate question{
        "Light parameters",
        {{.controls = {{CONTROL_LABEL, lightName, "Light n\xB0" + std::to_string(lightNumber)}}},
         colourGroup(),
         {"Attenuation",
          {{CONTROL_SLIDER, questionAttenuation, "Att", 0, maxAttenuation * attenuationSteps},
           {CONTROL_LABEL, questionValue}}}}};
    addNote(question, note);
    const auto attenuationOf = [](const Dialog& dialog) {
        return float(dialog.value(questionAttenuation)) / attenuationSteps;
    };
    const auto procedure = [&](Dialog& dialog, MessageId message, int) {
        if (message == WM_INITDIALOG)
            dialog.setValue(questionAttenuation,
                            positionOf(start.attenuation, maxAttenuation, attenuationSteps));
        serveColour(dialog, message, start.colour);
        if (message == WM_INITDIALOG || message == WM_HSCROLL)
            showValue(dialog, attenuationOf(dialog), 3);
    };
    return ask<LightParameters>(question, "Ok", procedure, [&](const Dialog& dialog) {
        return LightParameters{colourOf(dialog, start.colour.alpha), attenuationOf(dialog)};
    });
}

std::optional<std::string> askText(const TextQuestion& question) {
    const DialogControl edit =
        question.manyLines
            ? DialogControl{CONTROL_MEMO, questionEdit, question.label, 0, 0, 480, 220}
            : DialogControl{CONTROL_EDIT, questionEdit, question.label, 0, 0, 260};
    const auto typed = [](const Dialog& dialog) {
        return replaceLineBreaks(dialog.text(questionEdit), "\r\n");
    };
    TypingPause pause;
    return ask<std::string>(
        {question.title, {{.controls = {edit}}}}, question.okCaption,
        [&](Dialog& dialog, MessageId message, int) {
            if (message == WM_INITDIALOG) dialog.setText(questionEdit, question.start);
            if (message == WM_TIMER && question.whenPaused && pause.begins(typed(dialog)))
                question.whenPaused(typed(dialog));
        },
        typed);
}

} // namespace korvane
