#include "view/selection_box.h"

#include "core/box.h"
#include "editing/tools/pick_object.h"
#include "render/primitives.h"
#include "render/render_modes.h"

namespace korvane {
namespace {

constexpr float margin = 1.05f; // times the distance from the item's place

// The longest side has the longest brackets.
void drawBrackets(RenderDevice& device, const Box& box) {
    setRenderMode(device, textureStage0Mode, stageUntextured);
    const Vec3 lengths = normalizeVec3(box.high - box.low);
    for (int corner = 0; corner < 8; ++corner) {
        Vec3 from;
        for (int axis = 0; axis < 3; ++axis)
            from[axis] = corner >> axis & 1 ? box.high[axis] : box.low[axis];
        for (int axis = 0; axis < 3; ++axis) {
            Vec3 to = from;
            to[axis] += corner >> axis & 1 ? -lengths[axis] : lengths[axis];
            drawLine3D(device, from, to, {1, 1, 0});
        }
    }
    setRenderMode(device, textureStage0Mode, stageTextured);
}

} // namespace

void drawSelectionBox(RenderDevice& device, const Object& object) {
    if (object.vertices.empty()) return;
    const auto& [minX, maxX, minY, maxY, minZ, maxZ] = object.worldBox;
    const auto outwards = [&](Vec3 corner) {
        return object.position + (corner - object.position) * margin;
    };
    drawBrackets(device, {outwards({minX, minY, minZ}), outwards({maxX, maxY, maxZ})});
}

void drawVegetalSelection(RenderDevice& device, const Vegetal& vegetal) {
    drawBrackets(device, vegetalPickVolume(vegetal));
}

} // namespace korvane
