#include "view/panels/object_kinds.h"

#include <algorithm>
#include <vector>

#include "core/object_kinds.h"
#include "editing/edit_objects.h"
#include "editing/object_attributes.h"
#include "editing/object_kind_commands.h"
#include "editor/current_object.h"
#include "editor/editor_state.h"
#include "scene/scene.h"
#include "view/panels/builtin_panels.h"
#include "view/panels/panel_layout.h"

namespace korvane {
namespace {

struct KindButton {
    int row, button;
    uint32_t value;
};

// Each group has one checked button.
const std::vector<KindButton> worldKinds{
    {10, 0, kindInterior}, {10, 1, kindPlain}, {10, 2, kindExterior}};
const std::vector<KindButton> addedKinds{{12, 0, kindDynamic},
                                         {12, 1, kindUnbreakable},
                                         {12, 2, kindFixed},
                                         {13, 0, kindGlass},
                                         {13, 1, kindAnimated}};
const std::vector<KindButton> shapes{{14, 0, propBox}, {14, 1, propMesh}, {14, 2, propFullMesh}};

const std::vector<KindButton>& attributesOfMode() {
    return editor.addedObjectMode ? addedKinds : worldKinds;
}

// An object of another kind leaves the buttons as they are.
void checkButton(Panel& panel, const std::vector<KindButton>& group, uint32_t value) {
    const auto isChosen = [&](const KindButton& kind) { return kind.value == value; };
    if (std::none_of(group.begin(), group.end(), isChosen)) return;
    for (const KindButton& kind : group)
        showCheck(panelButtonState(*panel.items.at(kind.row), kind.button), isChosen(kind));
}

} // namespace

void showObjectKind() {
    Panel* panel = findPanelByName("Events/Animations/Attribs");
    const SceneObject* current = currentObject();
    if (!panel || !current) return;
    checkButton(*panel, attributesOfMode(), current->attribute);
    if (editor.addedObjectMode) checkButton(*panel, shapes, current->propKind);
}

// The word for it takes only the current object.
Result<void> chooseObjectKind(uint32_t kind) {
    if (!editor.multipleSelectionMode) return setCurrentObjectAttribute(kind);
    for (SceneObject* object : objectsToEdit())
        if (checkKindFits(*object, kind)) changeMesh(*object).attribute = kind;
    return {};
}

Result<void> chooseObjectShape(uint8_t shape) {
    if (!currentObject()) return notDone();
    changeObject(*currentObject()).propKind = shape;
    return {};
}

} // namespace korvane
