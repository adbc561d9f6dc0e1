#include "app/dialogs/mesh_questions.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "dialogs/modal_dialog.h"
#include "dialogs/questions.h"

namespace korvane {
namespace {

std::optional<float> askValue(const SliderQuestion& question) {
    const auto answer = askSlider(question);
    return answer ? std::optional(answer->value) : std::nullopt;
}

constexpr int preserveAddedBox = 1006, preserveVegetalsBox = 1007;

const DialogTemplate sceneScalingTemplate{
    .title = "Full scene scaling parameters",
    .groups = {{.caption = "When scaling,",
                .controls = {{CONTROL_CHECKBOX, preserveAddedBox,
                              "preserve World Objects Added size"},
                             {CONTROL_CHECKBOX, preserveVegetalsBox, "preserve Vegetals size"}}}},
    .buttons = {{IDOK, "Do"}, {IDCANCEL, "Forget"}}};

struct GridBox {
    int control;
    uint32_t side;
};
constexpr GridBox gridBoxes[] = {{1099, 8}, {1098, 16}, {1097, 32}, {1096, 64}, {1095, 128}};
constexpr int cutText = 1109, cutSlider = 1023;

DialogTemplate heightFieldTemplate() {
    DialogGroup sizes{.caption = "Rendering", .controls = {}, .columns = int(std::size(gridBoxes))};
    for (const auto& [control, side] : gridBoxes)
        sizes.controls.push_back(
            {CONTROL_CHECKBOX, control, std::to_string(side) + 'x' + std::to_string(side)});
    return {.title = "Parameters for dumping bump to object",
            .groups = {sizes,
                       {.controls = {{CONTROL_LABEL, cutText, "Cut level:"},
                                     {CONTROL_SLIDER, cutSlider, "", 0, 255}}}},
            .buttons = {{IDOK, "Create Object"}, {IDCANCEL, "Forget"}}};
}

} // namespace

std::optional<float> askRounding() {
    const auto percent = askValue({.title = "Parameters",
                                   .group = "Scaling",
                                   .maximum = 2000,
                                   .start = 1000,
                                   .zero = 1000,
                                   .stepsPerUnit = 20,
                                   .note = "To the left a world object swells, to the right an "
                                           "added one, and a mesh of metaballs."});
    return percent ? std::optional(*percent / 100) : std::nullopt;
}

std::optional<float> askFlattenDistance() {
    return askValue(
        {.title = "Parameters", .group = "Distance", .start = 500, .stepsPerUnit = 1000});
}

std::optional<float> askMergeDistance() {
    return askValue({.title = "Merging Vertices",
                     .label = "Distance :",
                     .maximum = 2000,
                     .start = 300,
                     .stepsPerUnit = 500,
                     .okCaption = "Apply"});
}

std::optional<BankDetailsChoice> askBankDetails() {
    const auto answer = askSlider({.title = "Procedural Mesh",
                                   .group = "Scaling",
                                   .start = 550,
                                   .zero = 500,
                                   .stepsPerUnit = 50,
                                   .boxGroup = "Mapping Coordinates",
                                   .box = "Keep actual mapping"});
    if (!answer) return std::nullopt;
    return BankDetailsChoice{answer->position, answer->ticked};
}

std::optional<SceneScalingChoice> askSceneScalingParameters() {
    std::optional<SceneScalingChoice> choice;
    showModalDialog(sceneScalingTemplate, [&](Dialog& dialog, MessageId message, int control) {
        if (message == WM_COMMAND && control == IDOK)
            choice = {dialog.value(preserveAddedBox) != 0, dialog.value(preserveVegetalsBox) != 0};
        endByButton(dialog, message, control);
    });
    return choice;
}

std::optional<HeightFieldShape> askHeightFieldShape() {
    HeightFieldShape shape{.side = 32, .yPerLevel = -1.0f / 64};
    const auto procedure = [&](Dialog& dialog, MessageId message, int control) {
        if (message == WM_TIMER) return;
        const auto clicked = std::ranges::find(gridBoxes, control, &GridBox::control);
        if (message == WM_COMMAND && clicked != std::end(gridBoxes)) shape.side = clicked->side;
        for (const auto& [box, side] : gridBoxes) dialog.setValue(box, side == shape.side);
        shape.cutLevel = dialog.value(cutSlider);
        dialog.setText(cutText, "Cut:" + std::to_string(shape.cutLevel));
        endByButton(dialog, message, control);
    };
    if (showModalDialog(heightFieldTemplate(), procedure) != IDOK) return std::nullopt;
    return shape;
}

bool askToCompileMetaballs() {
    const DialogTemplate question{
        .title = "Metaballs compilation ?",
        .buttons = {{IDOK, "Sure, Compile Balls to an Object."}, {IDCANCEL, "Forget"}}};
    return showModalDialog(question, endByButton) == IDOK;
}

bool askToCompileMorph() {
    constexpr int note = 1109;
    const DialogTemplate question{
        .title = "Morph compilation ?",
        .groups =
            {{.controls = {{CONTROL_TEXT, note,
                            "All objects become the keys of a single one. Their places, turns, "
                            "textures and paint go, and no Undo brings them back."}}}},
        .buttons = {{IDOK, "Sure, Compile all Objects to one."}, {IDCANCEL, "Forget"}}};
    return showModalDialog(question, endByButton) == IDOK;
}

} // namespace korvane
