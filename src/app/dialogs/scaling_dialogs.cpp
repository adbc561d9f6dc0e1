#include "app/dialogs/scaling_dialogs.h"

#include <optional>

#include "app/dialogs/mesh_questions.h"
#include "dialogs/messages.h"
#include "dialogs/modal_dialog.h"
#include "dialogs/questions.h"
#include "editing/scene_scaling.h"
#include "platform/formatted.h"

namespace korvane {
namespace {

constexpr int stepsPerUnit = 500, lastPosition = 4 * stepsPerUnit, sliderWidth = 320;
constexpr int sliders[] = {1023, 1024, 1025}, factorTexts[] = {1120, 1087, 1088}, lockBox = 1121;

const DialogTemplate factorsTemplate{
    "Full Scene Scaling",
    {{.controls = {{CONTROL_SLIDER, sliders[0], "Scale Factor (X) :", 0, lastPosition, sliderWidth},
                   {CONTROL_LABEL, factorTexts[0], "0.000"},
                   {CONTROL_SLIDER, sliders[1], "Scale Factor (Y) :", 0, lastPosition, sliderWidth},
                   {CONTROL_LABEL, factorTexts[1], "0.000"},
                   {CONTROL_SLIDER, sliders[2], "Scale Factor (Z) :", 0, lastPosition, sliderWidth},
                   {CONTROL_LABEL, factorTexts[2], "0.000"},
                   {CONTROL_CHECKBOX, lockBox, "XYZ"}},
      .columns = 2}},
    {{IDOK, "Ok"}, {IDCANCEL, "Forget"}}};

void setAllSliders(Dialog& dialog, int position) {
    for (const int slider : sliders) dialog.setValue(slider, position);
}

// Ticking "XYZ" brings the sliders to their mean; from then on they move together.
std::optional<Vec3> askFactors() {
    Vec3 factors;
    const auto procedure = [&](Dialog& dialog, MessageId message, int control) {
        if (message == WM_TIMER) return;
        if (message == WM_INITDIALOG) setAllSliders(dialog, stepsPerUnit);
        if (message == WM_COMMAND && control == lockBox) {
            int sum = 0;
            for (const int slider : sliders) sum += dialog.value(slider);
            if (dialog.value(lockBox)) setAllSliders(dialog, sum / 3);
        }
        if (message == WM_HSCROLL && dialog.value(lockBox))
            setAllSliders(dialog, dialog.value(control));
        for (int axis = 0; axis < 3; ++axis) {
            factors[axis] = float(dialog.value(sliders[axis])) / stepsPerUnit;
            dialog.setText(factorTexts[axis], formatted("%3.3f", double(factors[axis])));
        }
        endByButton(dialog, message, control);
    };
    if (showModalDialog(factorsTemplate, procedure) != IDOK) return std::nullopt;
    return factors;
}

} // namespace

Result<void> showSceneScalingDialogs() {
    const auto factors = askFactors();
    const auto choice = factors ? askSceneScalingParameters() : std::nullopt;
    if (!choice) return notDone();
    return scaleScene({*factors, choice->preserveAddedSize, choice->preserveVegetalSize});
}

Result<void> showMappingScalingDialog() {
    const auto factor = askSlider({.title = "Full Scene Scaling",
                                   .label = "Scale Factor :",
                                   .maximum = lastPosition,
                                   .start = stepsPerUnit,
                                   .stepsPerUnit = stepsPerUnit});
    return factor ? scaleSceneMapping(factor->value) : notDone();
}

} // namespace korvane
