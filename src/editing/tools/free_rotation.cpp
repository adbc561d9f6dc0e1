#include "editing/tools/free_rotation.h"

#include <optional>
#include <utility>

#include "editing/edit_objects.h"
#include "editing/undo.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "editor/tool_state.h"

namespace korvane {
namespace {

constexpr float degreesPerPixel = 0.25f;

struct FreeRotation {
    std::optional<UndoableCommand> step;
    bool anchored = false; // the first move is the way that the pointer went through the menu
};
ToolState<FreeRotation> rotation;

} // namespace

Result<void> startFreeRotation() {
    if (!currentObject()) return notDone();
    *rotation = {beginUndoableCommand("free rotation")};
    showViewMessage("The mouse turns the object, until you click.");
    return {};
}

bool isFreeRotationActive() { return rotation->step.has_value(); }

void runFreeRotation(const PointerTurn& pointer) {
    SceneObject* object = currentObject();
    if (object && pointer.hasMoved() && std::exchange(rotation->anchored, true))
        static_cast<void>(rotation->step->run([&] {
            changePlacement(*object).rotation +=
                Vec3{float(pointer.moved.x), float(pointer.moved.y), 0} * degreesPerPixel;
            return Result<void>();
        }));
    if (!object || isHeld(pointer.left) || isHeld(pointer.right)) endDrags();
}

} // namespace korvane
