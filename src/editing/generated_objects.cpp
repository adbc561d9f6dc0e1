#include "editing/generated_objects.h"

#include <algorithm>
#include <array>

#include "core/box.h"
#include "core/object_geometry.h"
#include "dialogs/modal_dialog.h"
#include "editing/edit_objects.h"
#include "editor/current_object.h"
#include "editor/editor_state.h"
#include "scene/scene.h"

namespace korvane {
namespace {

enum Control {
    apply = 1,
    forget = 2,
    numberEdit = 1046,
    dimensionXEdit = 1005,
    dimensionYEdit = 1009,
    dimensionZEdit = 1047,
    parameterEdit = 1011,
    demiQuartsEdit = 1012,
    style1Box = 1040,
    style2Box = 1006,
    centerBox = 1008,
    groundBox = 1041,
    upBox = 1042,
    askEachTimeBox = 1043,
    restoreDefaults = 1045,
};

struct NumberField {
    int control;
    int GeneratedObjectParams::*value;
};
constexpr NumberField numberFields[] = {
    {numberEdit, &GeneratedObjectParams::number},
    {dimensionXEdit, &GeneratedObjectParams::dimensionX},
    {dimensionYEdit, &GeneratedObjectParams::dimensionY},
    {dimensionZEdit, &GeneratedObjectParams::dimensionZ},
    {parameterEdit, &GeneratedObjectParams::parameter},
    {demiQuartsEdit, &GeneratedObjectParams::demiQuarts},
};

// One box of each setting is marked.
struct ChoiceBox {
    int control;
    int GeneratedObjectParams::*setting;
    int choice;
};
constexpr ChoiceBox choiceBoxes[] = {
    {style1Box, &GeneratedObjectParams::style, 0},
    {style2Box, &GeneratedObjectParams::style, 1},
    {centerBox, &GeneratedObjectParams::application, placeAtCenter},
    {groundBox, &GeneratedObjectParams::application, placeOnGround},
    {upBox, &GeneratedObjectParams::application, placeUp},
};

constexpr int largestNumber = 100'000; // of the arrows

DialogTemplate generatedParametersTemplate(const ShapeNumbers& shape) {
    const auto number = [](int control, const char* caption) -> DialogControl {
        return {CONTROL_NUMBER, control, caption, 0, largestNumber};
    };
    return {.title = "Generated Parameters",
            .groups = {{.controls = {number(numberEdit, "Number"),
                                     number(dimensionXEdit, shape.xIsRadius ? "Dimension X (radius)"
                                                                            : "Dimension X"),
                                     number(dimensionYEdit, "Dimension Y"),
                                     number(dimensionZEdit, "Dimension Z"),
                                     number(parameterEdit, "Parameter"),
                                     number(demiQuartsEdit, "Demi-quarts")}},
                       {.caption = "Styles",
                        .controls = {{CONTROL_CHECKBOX, style1Box, "Style 1"},
                                     {CONTROL_CHECKBOX, style2Box, "Style 2"}},
                        .columns = 2},
                       {.caption = "Application",
                        .controls = {{CONTROL_CHECKBOX, centerBox, "Center"},
                                     {CONTROL_CHECKBOX, groundBox, "Ground"},
                                     {CONTROL_CHECKBOX, upBox, "Up"}},
                        .columns = 3},
                       {.controls = {{CONTROL_TEXT, 0,
                                      "All numbers are whole. \"Scale\" makes smaller steps.\n"
                                      "Dimension X of a round shape is its radius.\n"
                                      "Stairs: twice X long, Y of headroom, Parameter / 2 high."},
                                     {CONTROL_CHECKBOX, askEachTimeBox, "Ask each times"}}}},
            .buttons = {{apply, "Apply"}, {forget, "Forget"}, {restoreDefaults, "Default"}}};
}

void showBoxes(Dialog& dialog, const GeneratedObjectParams& params) {
    for (const auto& [control, setting, choice] : choiceBoxes)
        dialog.setValue(control, params.*setting == choice);
    dialog.setValue(askEachTimeBox, params.askEachTime);
}

void showNumbers(Dialog& dialog, const GeneratedObjectParams& params) {
    for (const auto& [control, value] : numberFields) dialog.setValue(control, params.*value);
}

void greyUnused(Dialog& dialog, const GeneratedObjectParams& params, const ShapeNumbers& shape) {
    for (const auto& [control, value] : numberFields) {
        const bool places =
            control == dimensionYEdit && params.application != placeAtCenter && !shape.copied;
        dialog.setEnabled(control, places || std::ranges::count(shape.unused, value) == 0);
    }
    for (const auto& [control, setting, choice] : choiceBoxes)
        dialog.setEnabled(control, std::ranges::count(shape.unused, setting) == 0);
}

} // namespace

ShapeNumbers numbersOfCopies(const Object& copied) {
    ShapeNumbers numbers{.unused = {&GeneratedObjectParams::style}, .copied = &copied};
    for (const auto& [control, value] : numberFields) numbers.unused.push_back(value);
    return numbers;
}

bool showGeneratedParametersDialog(const ShapeNumbers& shape) {
    GeneratedObjectParams edited = generatedObjectParams;
    return showModalDialog(generatedParametersTemplate(shape),
                           [&](Dialog& dialog, MessageId message, int control) {
                               if (message == WM_INITDIALOG) {
                                   showNumbers(dialog, edited);
                                   showBoxes(dialog, edited);
                                   greyUnused(dialog, edited, shape);
                               }
                               if (message != WM_COMMAND) return;
                               if (control == apply) {
                                   for (const auto& [field, value] : numberFields)
                                       edited.*value = std::max(0, dialog.value(field));
                                   generatedObjectParams = edited;
                               }
                               if (control == apply || control == forget)
                                   return dialog.end(control);
                               if (control == restoreDefaults) {
                                   edited = {};
                                   showNumbers(dialog, edited);
                               }
                               if (control == askEachTimeBox)
                                   edited.askEachTime = !edited.askEachTime;
                               for (const auto& [box, setting, choice] : choiceBoxes)
                                   if (control == box) edited.*setting = choice;
                               showBoxes(dialog, edited);
                               greyUnused(dialog, edited, shape);
                           }) == apply;
}

std::optional<Vec3> askGeneratedObjectPlacement(const ShapeNumbers& shape) {
    if (generatedObjectParams.askEachTime && !showGeneratedParametersDialog(shape)) return {};
    return newObjectPlacementPoint(shape.copied);
}

Vec3 newObjectPlacementPoint(const Object* copied) {
    SceneObject* object = editor.addedObjectMode ? nullptr : currentObject();
    if (!object) return {};
    computeObjectWorldGeometry(*object);
    measureWorldBox(*object);

    // The y axis points down.
    const Vec3 position = object->position;
    const auto& box = object->worldBox;
    const float halfHeight = float(generatedObjectParams.dimensionY / 2);
    const Box made = copied ? boundingBox(*copied) : Box{{0, -halfHeight, 0}, {0, halfHeight, 0}};
    switch (generatedObjectParams.application) {
    case placeOnGround: return {position.x, box[3] - made.high.y, position.z};
    case placeUp: return {position.x, box[2] - made.low.y, position.z};
    default: return position;
    }
}

void showNewObject(const SceneObject& object) {
    makeCurrent(object);
    // All of it is to be seen, and never from within.
    editor.cameraPanOffset = {};
    editor.cameraDistance = std::max(10.0f, 2 * computeBoundingRadius(object));
}

} // namespace korvane
