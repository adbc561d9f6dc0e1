#include "view/selection_box.h"

#include <algorithm>

#include "core/box.h"
#include "editing/tools/pick_object.h"
#include "render/primitives.h"
#include "render/render_modes.h"

namespace korvane {
namespace {

constexpr float margin = 1.05f; // times the distance from the item's place

// The longest side has the longest brackets. None is longer than its side.
void drawBrackets(RenderDevice& device, const Box& box) {
    setRenderMode(device, stageUntextured);
    const Vec3 sides = box.high - box.low;
    Vec3 lengths = normalizeVec3(sides);
    for (int axis = 0; axis < 3; ++axis) lengths[axis] = std::min(lengths[axis], sides[axis]);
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
    setRenderMode(device, stageTextured);
}

} // namespace

void drawSelectionBox(RenderDevice& device, const Object& object, const Matrix4& placement) {
    if (object.vertices.empty()) return;
    const auto outside = [&](const Vertex& vertex) {
        return transformPointMatrix4(vertex.localPosition * margin, placement);
    };
    Box box{outside(object.vertices[0]), outside(object.vertices[0])};
    for (const Vertex& vertex : object.vertices) box.include(outside(vertex));
    drawBrackets(device, box);
}

void drawVegetalSelection(RenderDevice& device, const Vegetal& vegetal) {
    drawBrackets(device, vegetalPickVolume(vegetal));
}

} // namespace korvane
