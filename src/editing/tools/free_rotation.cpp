#include "editing/tools/free_rotation.h"

#include <utility>

#include "editing/edit_objects.h"
#include "editing/undo.h"
#include "editor/edit_modes.h"

namespace korvane {
namespace {

constexpr float degreesPerPixel = 0.25f;

UndoableCommand step;
bool anchored = false; // the first move is the way that the pointer went through the menu

} // namespace

Result<void> startFreeRotation() {
    if (!currentObject()) return notDone();
    editor.freeRotationActive = true;
    step = beginUndoableCommand("free rotation");
    anchored = false;
    return {};
}

void runFreeRotation(const PointerTurn& pointer) {
    SceneObject* object = currentObject();
    if (object && pointer.hasMoved() && std::exchange(anchored, true))
        static_cast<void>(step.run([&] {
            changePlacement(*object).rotation +=
                Vec3{float(pointer.moved.x), float(pointer.moved.y), 0} * degreesPerPixel;
            return Result<void>();
        }));
    if (!object || isHeld(pointer.left) || isHeld(pointer.right)) endDrags();
}

} // namespace korvane
