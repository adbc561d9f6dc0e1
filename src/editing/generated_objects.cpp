#include "editing/generated_objects.h"

#include <algorithm>
#include <array>

#include "core/object_geometry.h"
#include "dialogs/modal_dialog.h"
#include "editing/edit_objects.h"
#include "editor/current_object.h"
#include "editor/editor_state.h"
#include "scene/scene.h"

namespace korvane {
namespace {

constexpr int apply = 1, forget = 2, restoreDefaults = 1045;
constexpr int askEachTimeBox = 1043;

struct NumberField {
    int control;
    int GeneratedObjectParams::*value;
};
constexpr NumberField numberFields[] = {
    {1046, &GeneratedObjectParams::number},     {1005, &GeneratedObjectParams::dimensionX},
    {1009, &GeneratedObjectParams::dimensionY}, {1047, &GeneratedObjectParams::dimensionZ},
    {1011, &GeneratedObjectParams::parameter},  {1012, &GeneratedObjectParams::demiQuarts},
};

// One box of each setting is marked.
struct ChoiceBox {
    int control;
    int GeneratedObjectParams::*setting;
    int choice;
};
constexpr ChoiceBox choiceBoxes[] = {
    {1040, &GeneratedObjectParams::style, 0},
    {1006, &GeneratedObjectParams::style, 1},
    {1008, &GeneratedObjectParams::application, placeAtCenter},
    {1041, &GeneratedObjectParams::application, placeOnGround},
    {1042, &GeneratedObjectParams::application, placeUp},
};

const DialogTemplate generatedParametersTemplate{
    .title = "Generated Parameters",
    .groups = {{.controls = {{CONTROL_NUMBER, 1046, "Number", 0, 20},
                             {CONTROL_NUMBER, 1005, "Dimension X", 0, 20},
                             {CONTROL_NUMBER, 1009, "Dimension Y", 0, 20},
                             {CONTROL_NUMBER, 1047, "Dimension Z", 0, 20},
                             {CONTROL_NUMBER, 1011, "Parameter", 0, 20},
                             {CONTROL_NUMBER, 1012, "Demi-quarts", 0, 40}}},
               {.caption = "Styles",
                .controls = {{CONTROL_CHECKBOX, 1040, "Style 1"},
                             {CONTROL_CHECKBOX, 1006, "Style 2"}},
                .columns = 2},
               {.caption = "Application",
                .controls = {{CONTROL_CHECKBOX, 1008, "Center"},
                             {CONTROL_CHECKBOX, 1041, "Ground"},
                             {CONTROL_CHECKBOX, 1042, "Up"}},
                .columns = 3},
               {.controls = {{CONTROL_CHECKBOX, askEachTimeBox, "Ask each times"}}}},
    .buttons = {{apply, "Apply"}, {forget, "Forget"}, {restoreDefaults, "Default"}}};

void showBoxes(Dialog& dialog, const GeneratedObjectParams& params) {
    for (const auto& [control, setting, choice] : choiceBoxes)
        dialog.setValue(control, params.*setting == choice);
    dialog.setValue(askEachTimeBox, params.askEachTime);
}

void showNumbers(Dialog& dialog, const GeneratedObjectParams& params) {
    for (const auto& [control, value] : numberFields) dialog.setValue(control, params.*value);
}

} // namespace

void showGeneratedParametersDialog() {
    GeneratedObjectParams edited = generatedObjectParams;
    showModalDialog(generatedParametersTemplate,
                    [&](Dialog& dialog, MessageId message, int control) {
                        if (message == WM_INITDIALOG) {
                            showNumbers(dialog, edited);
                            showBoxes(dialog, edited);
                        }
                        if (message != WM_COMMAND) return;
                        if (control == apply) {
                            for (const auto& [field, value] : numberFields)
                                edited.*value = std::max(0, dialog.value(field));
                            generatedObjectParams = edited;
                        }
                        if (control == apply || control == forget) return dialog.end(control);
                        if (control == restoreDefaults) {
                            edited = {};
                            showNumbers(dialog, edited);
                        }
                        if (control == askEachTimeBox) edited.askEachTime = !edited.askEachTime;
                        for (const auto& [box, setting, choice] : choiceBoxes)
                            if (control == box) edited.*setting = choice;
                        showBoxes(dialog, edited);
                    });
}

Vec3 askGeneratedObjectPlacement() {
    if (generatedObjectParams.askEachTime) showGeneratedParametersDialog();
    return newObjectPlacementPoint();
}

Vec3 newObjectPlacementPoint() {
    SceneObject* object = editor.addedObjectMode ? nullptr : currentObject();
    if (!object) return {};
    computeObjectWorldGeometry(*object);
    measureWorldBox(*object);

    // The y axis points down.
    const Vec3 position = object->position;
    const auto& box = object->worldBox;
    const float halfHeight = float(generatedObjectParams.dimensionY / 2);
    switch (generatedObjectParams.application) {
    case placeOnGround: return {position.x, box[3] - halfHeight, position.z};
    case placeUp: return {position.x, box[2] + halfHeight, position.z};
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
