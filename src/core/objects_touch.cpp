#include "core/objects_touch.h"

#include "core/point_grid.h"

namespace korvane {
namespace {

constexpr float reach = 0.1f;

bool areBoxesNear(const Object& a, const Object& b) {
    for (int axis = 0; axis < 3; ++axis) {
        const double lowA = a.worldBox[2 * axis], highA = a.worldBox[2 * axis + 1];
        const double lowB = b.worldBox[2 * axis], highB = b.worldBox[2 * axis + 1];
        if (!(lowB - highA < reach && lowA - highB < reach)) return false;
    }
    return true;
}

} // namespace

bool objectsTouch(const Object& a, const Object& b) {
    if (!areBoxesNear(a, b)) return false;
    std::vector<Vec3> positions;
    positions.reserve(a.vertices.size());
    for (const Vertex& vertex : a.vertices) positions.push_back(vertex.worldPosition);
    const PointGrid grid(positions, reach);
    const auto any = [](uint32_t) { return true; };
    return std::any_of(b.vertices.begin(), b.vertices.end(), [&](const Vertex& vertex) {
        return grid.lowest(vertex.worldPosition, a.vertexCount(), any) >= 0;
    });
}

} // namespace korvane
