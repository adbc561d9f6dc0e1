#include "modelling/polygon_clipping.h"

namespace korvane {

std::vector<CsgPolygon> splitCsgPolygonsLocal(const SolidTree& tree,
                                              std::vector<CsgPolygon> polygons) {
    std::vector<CsgPolygon> inside;
    if (tree.empty()) return inside;
    std::vector<std::pair<CsgPolygon, int32_t>> open;
    for (CsgPolygon& polygon : polygons) {
        open.emplace_back(std::move(polygon), 0);
        while (!open.empty()) {
            auto [piece, node] = std::move(open.back());
            open.pop_back();
            if (piece.empty() || node == outsideLeaf) continue;
            if (node == insideLeaf) {
                inside.push_back(std::move(piece));
                continue;
            }
            auto [front, back] = splitPolygon(piece, tree[node]);
            open.emplace_back(std::move(front), tree[node].childA);
            open.emplace_back(std::move(back), tree[node].childB);
        }
    }
    return inside;
}

Result<SolidTree> buildContourQuadsTowardPoint(const Object& object, const FaceGroup& group,
                                               Vec3 light) {
    std::vector<SolidBspRegion> sides;
    for (const Outline& outline : group.outlines) {
        for (size_t k = 0; k < outline.size(); ++k) {
            const Vec3 from = object.vertices[outline[k]].worldPosition;
            const Vec3 to = object.vertices[outline[(k + 1) % outline.size()]].worldPosition;
            const Point3 normal =
                crossPoint3(toPoint3(to) - toPoint3(light), toPoint3(from) - toPoint3(light));
            sides.push_back({toVec3(normal), {{light, from, to}}});
        }
    }
    return buildSolidTreeNodes(sides);
}

} // namespace korvane
