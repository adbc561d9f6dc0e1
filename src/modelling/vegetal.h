// Plants: a trunk, branches and leaves that grow from a few numbers.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "core/object.h"
#include "platform/result.h"

namespace korvane {

constexpr int maxVegetalDepth = 9;

// As scene files keep them.
struct VegetalParams {
    int32_t depth = 3;      // the last level of branches; it has the leaves
    float height = 1;       // without effect on the shape
    float scale = 0.5f;     // length of a branch against the one that bears it; also how it tapers
    float strength = 0.05f; // thickness against length
    float leaf = 0.7f;      // 0.2 more gives one more child to each branch
    float leafSize = 1.5f;  // half the side of a leaf; 0 for a bare plant
    float lod = 12;         // sides of the branches; upper levels have fewer
    float distort = 50;     // degrees by which children leave the direction of their branch
    float noding = 0.6f;    // where on a branch the first child may sprout
    float size = 5;         // length of the trunk
    int32_t leafLevel = 3;  // from here on leaves take the place of branches
    float twirl = 0;        // without effect
    std::array<uint32_t, 6> reserved{};
    std::array<int32_t, 5> textures{}; // of levels 0 to 4; the levels beyond use the last
    std::array<int32_t, 5> bumps{};
};

struct VegetalBuffers; // see scene/draw_vegetal.cpp

// What a plant is drawn from, one mesh a level.
struct VegetalGeometry {
    std::vector<Object> levels; // grown from the origin along -y, which is up

    // Of the last level; inside out when that is empty.
    Vec3 boundsMin{10000, 10000, 10000}, boundsMax{-10000, -10000, -10000};

    // The first two bone weights of a vertex tell how far it stands still and how far it follows
    // the wind.
    bool isSwaying = false;

    // Made by the first drawing, and shared with the meshes.
    mutable std::shared_ptr<VegetalBuffers> buffers;
};

struct Vegetal {
    VegetalParams params;

    // Equal plants share them. Null when the plant is too large to be grown. The sparse form has
    // the same branches and stands for the plant at a distance.
    std::shared_ptr<const VegetalGeometry> full, sparse;

    Vec3 position;
    bool leavesOnly = false; // the branches have become objects of the scene
    Vec3 distortAngles;      // in degrees, how far the wind turns the top of a swaying plant

    // Of a lit scene: how much of the day light the plant covers, 0 to 255, in square rows.
    std::vector<uint8_t> shadowMap;
    int shadowMapSize = 0;
};

// Grows both forms from the parameters. Refused, before anything is grown, when the plant would be
// larger than a mesh may be. Another `startIndex` gives another plant of the same kind, which a
// scene file does not keep.
Result<void> buildVegetal(Vegetal& vegetal, bool isSwaying, size_t startIndex = 0);

// Whether two plants grow the same, whatever their textures.
bool vegetalParamsEqual(const VegetalParams& a, const VegetalParams& b);

} // namespace korvane
