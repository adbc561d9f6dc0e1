#include <algorithm>

#include "core/object_kinds.h"
#include "editing/edit_objects.h"
#include "editing/object_attributes.h"
#include "editing/object_kind_commands.h"
#include "editor/command_ids.h"
#include "editor/current_object.h"
#include "editor/editor_state.h"
#include "scene/scene.h"
#include "view/panels/builtin_panels.h"
#include "view/panels/panel_rows.h"

namespace korvane {
namespace {

// With several objects selected all get the kind. The word for it takes only the current object.
// Nobody could see through glass that mirrors what is around it.
Result<void> chooseKind(uint32_t kind) {
    const bool endsMirroring = editor.addedObjectMode && kind == kindGlass;
    if (!editor.multipleSelectionMode) {
        const bool isNew = currentObject() && currentObject()->attribute != kind;
        const Result<void> done = setCurrentObjectAttribute(kind);
        if (done && endsMirroring) return setCurrentObjectEnvironment(0);
        if (done && isNew) tellWhenInsideOut({currentObject()});
        return done;
    }
    std::vector<const SceneObject*> changed;
    for (SceneObject* object : objectsToEdit())
        if (checkKindFits(*object, kind)) {
            if (object->attribute != kind) changed.push_back(object);
            changeMesh(*object).attribute = kind;
            if (endsMirroring) object->envMapping = 0;
        }
    tellWhenInsideOut(changed);
    return {};
}

// The shape is that of the current object alone.
Result<void> chooseShape(uint8_t shape) {
    if (!currentObject()) return notDone();
    setShape(*currentObject(), shape);
    return {};
}

using Kinds = std::initializer_list<uint32_t>;
constexpr Kinds worldKinds{kindInterior, kindPlain, kindExterior};
constexpr Kinds addedKinds{kindDynamic, kindUnbreakable, kindFixed, kindGlass, kindAnimated};
constexpr Kinds shapes{propBox, propMesh, propFullMesh};

// An object that is none of those offered leaves the marks as they are.
std::optional<bool> isChosen(uint32_t own, uint32_t value, Kinds offered) {
    if (std::ranges::find(offered, own) == offered.end()) return {};
    return own == value;
}

PanelCheck kindCheck(const char* caption, uint32_t kind, bool ofAddedObjects) {
    return {caption, edits("set kind", [=] { return chooseKind(kind); }),
            [=]() -> std::optional<bool> {
                const SceneObject* current = currentObject();
                if (!current || editor.addedObjectMode != ofAddedObjects) return {};
                return isChosen(current->attribute, kind, ofAddedObjects ? addedKinds : worldKinds);
            }};
}

PanelCheck worldKind(const char* caption, uint32_t kind) { return kindCheck(caption, kind, false); }
PanelCheck addedKind(const char* caption, uint32_t kind) { return kindCheck(caption, kind, true); }

PanelCheck shape(const char* caption, uint8_t kind) {
    return {caption, edits("set shape", [=] { return chooseShape(kind); }),
            [=]() -> std::optional<bool> {
                if (!currentObject() || !editor.addedObjectMode) return {};
                return isChosen(currentObject()->propKind, kind, shapes);
            }};
}

} // namespace

PanelRowList attribsRows() {
    using Id = CommandId;
    return {
        heading("Store Position"),
        buttons(PANEL_ADDED, {{"Position 1", Id::storePosition1, "one.png"},
                              {"Position 2", Id::storePosition2, "two.png"}}),
        buttons(PANEL_ADDED, {{"Position 3", Id::storePosition3, "three.png"},
                              {"Position 4", Id::storePosition4, "four.png"}}),
        heading("Read Position"),
        buttons(PANEL_ADDED, {{"Position 1", Id::readPosition1, "one.png"},
                              {"Position 2", Id::readPosition2, "two.png"}}),
        buttons(PANEL_ADDED, {{"Position 3", Id::readPosition3, "three.png"},
                              {"Position 4", Id::readPosition4, "four.png"}}),
        heading("Physic Links"),
        buttons(PANEL_ADDED, {{"Static", Id::staticPhysicLink}, {"Dynamic", Id::physicLink}}),
        buttons(PANEL_ADDED,
                {{"Deformable", Id::deformable}, {"Deformable Wind", Id::deformableWind}}),
        heading("World Objects Attribs"),
        checkButtons(PANEL_WORLD, {worldKind("Empty", kindInterior), worldKind("Plain", kindPlain),
                                   worldKind("Exterior", kindExterior)}),
        heading("World Objects Additionnal Attribs"),
        checkButtons(PANEL_ADDED,
                     {addedKind("Dynamic", kindDynamic), addedKind("Unbreakable", kindUnbreakable),
                      addedKind("Fixed", kindFixed)}),
        checkButtons(PANEL_ADDED, {addedKind("Glass", kindGlass), addedKind("Anim", kindAnimated)}),
        checkButtons(PANEL_ADDED, {shape("Cube", propBox), shape("Mesh", propMesh),
                                   shape("Full Mesh", propFullMesh)}),
    };
}

} // namespace korvane
