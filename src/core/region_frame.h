// The rectangle in which a flat region of a mesh gets its texture or lightmap coordinates. It lies
// along an edge of the region's outline.
#pragma once

#include <span>

#include "core/edge_map.h"
#include "core/object.h"

namespace korvane {

struct FlatRegion {
    std::vector<Triangle> triangles;
    Vec3 normal; // of the last face that has a direction
};

FlatRegion gatherRegion(const Object& object, std::span<const uint32_t> faces);

struct RegionFrame {
    Vec3 origin;
    Vec3 u, v; // unit axes
    float width = 0, height = 0;

    // 0 to 1 inside the rectangle; 0 along an axis on which it has no extent.
    Vec2 coordinatesOf(Vec3 position) const;
};

// An edge of an outline and the end of the edge that follows it.
struct OutlineCorner {
    uint32_t a = 0, b = 0, c = 0;
};

class RegionOutline {
public:
    // `edges` are the open edges of the region as `findBoundary` gives them, `normal` its normal.
    RegionOutline(const Object& object, std::span<const EdgeEntry> edges, Vec3 normal);

    const std::vector<OutlineCorner>& corners() const { return corners_; }

    // Whether the whole outline lies behind the edge a-b, or no farther in front of it than
    // `weldEpsilon`; c is not asked.
    bool isSupportedBy(const OutlineCorner& corner);

    // The rectangle along a-b that holds the outline.
    RegionFrame frameAlong(const OutlineCorner& corner) const;

private:
    Vec3 positionOf(uint32_t vertex) const { return object_.vertices[vertex].localPosition; }

    const Object& object_;
    Vec3 normal_;
    std::vector<OutlineCorner> corners_;
    std::vector<uint32_t> vertices_; // of the outline, first the one that last lay in front
    double tolerance_;
};

} // namespace korvane
