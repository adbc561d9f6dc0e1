#include "editing/tools/posing.h"

#include <algorithm>
#include <string>
#include <utility>

#include "core/light.h"
#include "core/object_geometry.h"
#include "editing/edit_objects.h"
#include "editing/tools/pick_object.h"
#include "editing/undo.h"
#include "editor/editor_state.h"
#include "lighting/cell_boxes.h"
#include "lighting/light_slots.h"
#include "modelling/purify.h"
#include "platform/formatted.h"

namespace korvane {
namespace {

void refuseOtherPlaces() {
    showViewMessage(editor.addedObjectMode
                        ? "A click sets it only on a world object, and the red one is an added "
                          "object. \"Additionnal object edition mode.\" leads back."
                        : "A click sets it only on the current world object, the red one, and not "
                          "from behind. Tab goes to the next.");
}

// What was set down before is no obstacle, other world objects are.
std::optional<Vec3> pickGround() {
    const auto picked = pickAnyObjectUnderCursor({.added = false});
    if (picked && &picked->object() == currentObject()) return picked->point;
    refuseOtherPlaces();
    return std::nullopt;
}

template <class Add>
void pose(const char* label, const std::string& message, const Add& add) {
    const Result<void> done = runUndoable(label, [&]() -> Result<void> {
        if (const auto added = add(); !added) return added.refusal();
        return {};
    });
    if (done)
        showViewMessage(message);
    else
        showMessageDialog(done.reason());
}

int countLampsIn(const Object& object) {
    if (object.attribute != kindInterior) return 0;
    const Box box = boundingBox(object, &Vertex::worldPosition);
    return int(std::ranges::count_if(
        theScene.lights, [&](const Light& lamp) { return isInsideBox(lamp.position, box); }));
}

} // namespace

void poseLightAtPickedFace() {
    constexpr float offFace = 0.25f;
    const auto picked = pickFaceOfCurrentObject();
    if (!picked || picked->added) return refuseOtherPlaces();
    const Vec3 colour{theScene.lightColor[0], theScene.lightColor[1], theScene.lightColor[2]};
    const int before = countLampsIn(*currentObject());
    const std::string message =
        before < lightSlotCount
            ? "POSE LIGHT"
            : formatted("POSE LIGHT: this room has %d lamps now, and takes six lights. The "
                        "calculation tells which are left out.",
                        before + 1);
    pose("add light", message, [&] {
        return addLight({.position = picked->point + picked->normal * offFace,
                         .colour = colour,
                         .attenuation = 0.4f,
                         .range = 50});
    });
}

void poseVegetalUnderCursor() {
    const auto ground = pickGround();
    if (!ground || size_t(editor.poseVegetalIndex) >= theScene.vegetals.size()) return;
    Vegetal plant = theScene.vegetals[editor.poseVegetalIndex];
    plant.position = *ground;
    pose("add vegetal", "POSE VEGETAL", [&] { return addVegetal(std::move(plant)); });
}

void poseAddedUnderCursor() {
    const auto ground = pickGround();
    if (!ground || !editor.poseAddedObject) return;
    Object copy = duplicateWithTraits(*editor.poseAddedObject);
    copy.name = "WOA n\xb0" + std::to_string(theScene.addedObjectCount());
    copy.morphFrames.clear();
    copy.planeCount = 0; // only the level mirrors
    clearFaceTags(copy);

    // Down is +y.
    copy.position = {};
    computeObjectWorldGeometry(copy);
    copy.position = *ground - Vec3{0, boundingBox(copy, &Vertex::worldPosition).high.y, 0};
    pose("create added", "POSE ADDED",
         [&] { return appendToScene(theScene.addedObjects, std::move(copy)); });
}

} // namespace korvane
