// The space that one light does not reach. Every group of faces that turns away from the light has
// a tree of its own: a chain of planes, one through each edge of the group and the light, and last
// the cap, the plane of the group. What lies in front of them all is unlit.
//
// A set does not change once it is built; any number of threads may ask it.
#pragma once

#include <span>

#include "formats/compression/block_stream.h"
#include "modelling/extent_grid.h"
#include "modelling/occluders.h"
#include "modelling/solid_tree.h"

namespace korvane {

struct ShadowLight {
    bool isDirectional = true;
    Point3 place; // where it stands, or the direction in which it shines

    // Not of length 1.
    Point3 rayAt(Point3 p) const { return isDirectional ? place : p - place; }
};

using ShadowTree = std::span<const SolidBspNode>; // only their planes count

class ShadowBspSet {
public:
    ShadowBspSet() = default; // shadows nothing
    ShadowBspSet(ShadowLight light, std::span<const OccluderPolygonGroup* const> occluders);

    const ShadowLight& light() const { return light_; }
    uint32_t treeCount() const { return uint32_t(treeStarts_.size()) - 1; }
    ShadowTree tree(uint32_t number) const {
        return {nodes_.data() + treeStarts_[number], nodes_.data() + treeStarts_[number + 1]};
    }

    // In ascending order, all whose shadow may touch the convex polygon.
    std::vector<uint32_t> findTreesNear(std::span<const Point3> polygon) const;

    friend bool isPointLitByShadowBsp(const ShadowBspSet& set, Point3 point);

private:
    // The day light has one view, a point light one through each side of a cube around it.
    static constexpr int maxViews = 6;
    int viewCount() const { return light_.isDirectional ? 1 : maxViews; }
    Point3 inView(int view, Point3 p) const;
    ViewExtent extentIn(int view, std::span<const Point3> polygon) const;

    bool buildShadowBspTree(const OccluderPolygonGroup& group);

    ShadowLight light_;
    Point3 origin_;              // of the views
    std::array<Point3, 3> axes_; // of the day light's view
    std::vector<SolidBspNode> nodes_;
    std::vector<uint32_t> treeStarts_{0};
    std::array<ExtentGrid, maxViews> grids_;
};

// A point on the border of a shadow is unlit, which closes the cracks between two trees.
bool isPointLitByShadowBsp(const ShadowBspSet& set, Point3 point);

// The form in which a set travels to other machines. Refused are more trees than it can count.
Result<void> writeShadowBspSet(const ShadowBspSet& set, BlockStream& stream);

} // namespace korvane
