#include "editing/tools/mapping_drags.h"

#include <numbers>
#include <utility>

#include "editing/undo.h"
#include "editing/uv_commands.h"
#include "editor/current_object.h"
#include "editor/edit_modes.h"

namespace korvane {
namespace {

constexpr float pixelsPerTexture = 50, radiansPerPixel = std::numbers::pi_v<float> / 200;

UndoableCommand step;
bool anchored = false; // over a panel the pointer was measured from another corner

bool start(const char* label) {
    if (!currentObject()) return false;
    endDrags();
    step = beginUndoableCommand(label);
    anchored = editor.cursorArea == areaView;
    return true;
}

Result<void> moveMapping(Vec2 pixels) {
    return movePoints(UvPoints::ofSelectedFaces, [&](Vec2 uv) {
        return editor.rotationMappingMode ? turnAbout({0.5f, 0.5f}, -pixels.x * radiansPerPixel, uv)
                                          : uv + pixels / pixelsPerTexture;
    });
}

} // namespace

void startMappingTranslation() {
    if (!start("move mapping")) return;
    editor.translationMappingMode = translatesInPicture;
    showViewMessage("The mouse moves the texture, until you click.");
}

void startMappingRotation() {
    if (!start("rotate mapping")) return;
    editor.rotationMappingMode = true;
    showViewMessage("The mouse turns the texture, until you click.");
}

bool isMappingDragged() {
    return editor.translationMappingMode == translatesInPicture || editor.rotationMappingMode;
}

void runMappingDrag(const PointerTurn& pointer) {
    if (pointer.hasMoved() && std::exchange(anchored, true))
        static_cast<void>(step.run([&] {
            return moveMapping({float(pointer.moved.x), float(pointer.moved.y)});
        }));
    if (isHeld(pointer.left) || isHeld(pointer.right)) endDrags();
}

} // namespace korvane
