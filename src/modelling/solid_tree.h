// Partitions space by the planes of a surface, so that a point is found to lie inside or outside it
// in a few steps.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "core/object.h"

namespace korvane {

// Children below 0 are leaves.
constexpr int32_t outsideLeaf = -1;
constexpr int32_t insideLeaf = -2;

struct SolidBspNode {
    std::array<double, 4> plane;  // a, b, c, d; in front of it a·x + b·y + c·z + d is positive
    int32_t childA = outsideLeaf; // in front of the plane
    int32_t childB = insideLeaf;  // behind it
};

// The first node is the root. A tree without nodes has nothing inside.
using SolidTree = std::vector<SolidBspNode>;

// The faces that lie in one plane. The side to which `normal` points is in front.
struct SolidBspRegion {
    Vec3 normal;
    std::vector<std::array<Vec3, 3>> triangles;
};

SolidTree buildSolidTreeNodes(const std::vector<SolidBspRegion>& regions);

// Of the world positions. With -1 as `normalScale` the solid is turned inside out. An open mesh
// gives the half-spaces behind its faces.
SolidTree buildSolidTreeForObject(const Object& object, float normalScale = 1);

// A point on the surface is outside.
bool isPointInsideSolidTree(const SolidTree& tree, Vec3 point);

} // namespace korvane
