#include "modelling/polygon_clipping.h"

namespace korvane {
namespace {

template <class Polygon>
std::vector<Polygon> splitPolygons(const SolidTree& tree, std::vector<Polygon> polygons,
                                   std::vector<Polygon>& outside) {
    std::vector<Polygon> inside;
    std::vector<std::pair<Polygon, int32_t>> open;
    for (Polygon& polygon : polygons) {
        open.emplace_back(std::move(polygon), tree.empty() ? outsideLeaf : 0);
        while (!open.empty()) {
            auto [piece, node] = std::move(open.back());
            open.pop_back();
            if (piece.empty()) continue;
            if (node < 0) {
                (node == insideLeaf ? inside : outside).push_back(std::move(piece));
                continue;
            }
            auto [front, back] = splitPolygon(piece, tree[node]);
            const bool isInPlane = front.empty() && back.empty();
            open.emplace_back(isInPlane ? std::move(piece) : std::move(front), tree[node].childA);
            open.emplace_back(std::move(back), tree[node].childB);
        }
    }
    return inside;
}

} // namespace

std::vector<CsgPolygon> splitCsgPolygonsLocal(const SolidTree& tree,
                                              std::vector<CsgPolygon> polygons) {
    std::vector<CsgPolygon> outside;
    return splitCsgPolygonsLocal(tree, std::move(polygons), outside);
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

std::vector<CsgPolygon> splitCsgPolygonsLocal(const SolidTree& tree,
                                              std::vector<CsgPolygon> polygons,
                                              std::vector<CsgPolygon>& outside) {
    return splitPolygons(tree, std::move(polygons), outside);
}

std::vector<CsgWorldPolygon> splitCsgPolygonsWorld(const SolidTree& tree,
                                                   std::vector<CsgWorldPolygon> polygons,
                                                   std::vector<CsgWorldPolygon>& outside) {
    return splitPolygons(tree, std::move(polygons), outside);
}

} // namespace korvane
