#include "modelling/shadow_bsp.h"

#include <algorithm>

namespace korvane {
namespace {

// Extents reach this far beyond their faces, for the tolerance of the planes and the rounding.
constexpr double extentMargin = 1e-4, extentRounding = 2.4e-7;

// Nearer to a point light than this, nothing has a place in its views.
constexpr double nearestDepth = 1e-6;

// Of the day light: the sine below which it only grazes a face.
constexpr double grazingAngle = 1e-6;

SolidBspNode planeThrough(Point3 point, Point3 normal) {
    return {.normal = normal, .distance = -dotPoint3(normal, point)};
}

// Any two across the direction, then the direction itself.
std::array<Point3, 3> axesAlong(Point3 direction) {
    const Point3 other = std::abs(direction.y) < 0.9 ? Point3{0, 1, 0} : Point3{1, 0, 0};
    const Point3 across = normalizePoint3(crossPoint3(direction, other));
    return {across, crossPoint3(direction, across), direction};
}

void include(ViewExtent& extent, Point3 p) {
    const auto slack = [](double x) { return extentMargin + std::abs(x) * extentRounding; };
    for (int axis = 0; axis < 2; ++axis) {
        extent.low[axis] = std::min(extent.low[axis], float(p[axis] - slack(p[axis])));
        extent.high[axis] = std::max(extent.high[axis], float(p[axis] + slack(p[axis])));
    }
    extent.nearest = std::min(extent.nearest, float(p.z - slack(p.z)));
}

Point3 inPerspective(Point3 p) {
    const double scale = 1 / p.z;
    return {p.x * scale, p.y * scale, p.z};
}

// The view of a point light in which a direction lies.
int viewOf(Point3 d) {
    const double x = std::abs(d.x), y = std::abs(d.y), z = std::abs(d.z);
    const int axis = x >= y && x >= z ? 0 : y >= z ? 1 : 2;
    return 2 * axis + (d[axis] < 0);
}

} // namespace

ShadowBspSet::ShadowBspSet(ShadowLight light,
                           std::span<const OccluderPolygonGroup* const> occluders)
    : light_(light), origin_(light.place) {
    if (light_.isDirectional) {
        light_.place = normalizePoint3(light_.place);
        axes_ = axesAlong(light_.place);
        origin_ = occluders.empty() ? Point3{} : occluders[0]->corners[0];
    }
    std::array<std::vector<ViewExtent>, maxViews> extents;
    for (const OccluderPolygonGroup* group : occluders) {
        if (!buildShadowBspTree(*group)) continue;
        for (int view = 0; view < viewCount(); ++view) {
            ViewExtent extent = extentIn(view, group->corners);
            extent.item = treeCount() - 1;
            if (!extent.isEmpty()) extents[view].push_back(extent);
        }
    }
    for (int view = 0; view < viewCount(); ++view) grids_[view] = ExtentGrid(extents[view]);
}

bool ShadowBspSet::buildShadowBspTree(const OccluderPolygonGroup& group) {
    const std::vector<Point3>& corners = group.corners;
    const double turnedAway = dotPoint3(light_.rayAt(corners[0]), group.normal);
    if (!(turnedAway > (light_.isDirectional ? grazingAngle : planeTolerance))) return false;
    Point3 from = corners.back();
    for (const Point3& to : corners) {
        const Point3 inwards = crossPoint3(to - from, light_.rayAt(from));
        nodes_.push_back(planeThrough(from, normalizePoint3(inwards)));
        from = to;
    }
    nodes_.push_back(planeThrough(corners[0], group.normal));
    treeStarts_.push_back(uint32_t(nodes_.size()));
    return true;
}

Point3 ShadowBspSet::inView(int view, Point3 p) const {
    const Point3 d = p - origin_;
    if (light_.isDirectional)
        return {dotPoint3(d, axes_[0]), dotPoint3(d, axes_[1]), dotPoint3(d, axes_[2])};
    const double along[]{d.x, d.y, d.z, d.x, d.y};
    const int axis = view / 2;
    return {along[axis + 1], along[axis + 2], view % 2 ? -along[axis] : along[axis]};
}

ViewExtent ShadowBspSet::extentIn(int view, std::span<const Point3> polygon) const {
    ViewExtent extent;
    if (light_.isDirectional) {
        for (const Point3& corner : polygon) include(extent, inView(view, corner));
        return extent;
    }
    Point3 last = inView(view, polygon.back());
    for (const Point3& corner : polygon) {
        const Point3 p = inView(view, corner);
        if ((last.z > nearestDepth) != (p.z > nearestDepth)) {
            const Point3 cut = mixPoint3(last, p, (nearestDepth - last.z) / (p.z - last.z));
            include(extent, inPerspective({cut.x, cut.y, nearestDepth}));
        }
        if (p.z > nearestDepth) include(extent, inPerspective(p));
        last = p;
    }
    for (int axis = 0; axis < 2; ++axis) {
        extent.low[axis] = std::max(extent.low[axis], float(-1 - extentMargin));
        extent.high[axis] = std::min(extent.high[axis], float(1 + extentMargin));
    }
    return extent;
}

std::vector<uint32_t> ShadowBspSet::findTreesNear(std::span<const Point3> polygon) const {
    std::vector<uint32_t> trees;
    for (int view = 0; view < viewCount(); ++view)
        grids_[view].findOverlapping(extentIn(view, polygon), trees);
    std::sort(trees.begin(), trees.end());
    trees.erase(std::unique(trees.begin(), trees.end()), trees.end());
    return trees;
}

bool isPointLitByShadowBsp(const ShadowBspSet& set, Point3 point) {
    const bool isDirectional = set.light_.isDirectional;
    const int view = isDirectional ? 0 : viewOf(point - set.origin_);
    Point3 seen = set.inView(view, point);
    if (!isDirectional) {
        if (!(seen.z > nearestDepth)) return true;
        seen = inPerspective(seen);
    }
    const ViewPoint place{float(seen.x), float(seen.y), float(seen.z)};
    for (const ViewExtent& extent : set.grids_[view].near(place)) {
        if (!extent.covers(place)) continue;
        double lowest = 0;
        for (const SolidBspNode& node : set.tree(extent.item))
            lowest = std::min(lowest, node.heightOf(point));
        if (lowest > -planeTolerance) return false;
    }
    return true;
}

// In preorder: the chain, its unlit leaf, then the lit leaves from the cap back to the root.
Result<void> writeShadowBspSet(const ShadowBspSet& set, BlockStream& stream) {
    constexpr uint16_t noChild = 0xFFFF;
    constexpr uint8_t unlitLeaf = 0, litLeaf = 1, splitNode = 0xFF;
    if (set.treeCount() > UINT16_MAX) return refused("The light has too many shadows to be sent.");
    const auto writeNode = [&](uint8_t kind, bool isSide, size_t front, size_t back) {
        writeBlockStreamU8(stream, kind);
        writeBlockStreamU8(stream, isSide);
        writeBlockStreamU16(stream, uint16_t(front));
        writeBlockStreamU16(stream, uint16_t(back));
    };
    writeBlockStreamU16(stream, uint16_t(set.treeCount()));
    for (uint32_t number = 0; number < set.treeCount(); ++number) {
        const ShadowTree tree = set.tree(number);
        const size_t planes = tree.size();
        writeBlockStreamU16(stream, uint16_t(2 * planes + 1));
        for (size_t i = 0; i < planes; ++i) {
            writeNode(splitNode, i + 1 < planes, i + 1, 2 * planes - i);
            const Point3 normal = tree[i].normal;
            for (const double value : {normal.x, normal.y, normal.z, tree[i].distance})
                writeBlockStreamF32(stream, float(value));
        }
        for (size_t i = 0; i <= planes; ++i)
            writeNode(i == 0 ? unlitLeaf : litLeaf, false, noChild, noChild);
    }
    return {};
}

} // namespace korvane
