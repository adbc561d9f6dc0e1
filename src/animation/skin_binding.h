// Finds for each vertex of a mesh the bones that move it.
#pragma once

#include "animation/bone_poses.h"
#include "core/object.h"

namespace korvane {

// By nearness to the bones as the palette poses them, in the object's local space.
void bindSkin(Object& object, const Skeleton& skeleton, const BonePalette& palette);

// Makes the skeleton's own rotation and its pose the shape in which the mesh is at rest, and binds.
void poseSkeletonOnObject(Skeleton& skeleton, Object& object);

// --- For programs on the engine. The modeller calls none of these. ---

// How far the skin of a bone reaches.
struct BoneEnvelope {
    Vec3 axis;                    // towards the joint of an only child, else downwards
    float length = 0;             // along the axis
    std::array<float, 4> radii{}; // across it; x and z, twice, where there is no only child
};

// One for each bone, of the vertices that take it as their first or second. `placement` leads from
// the palette to the positions of the object; `scale` widens the bones with an only child.
std::vector<BoneEnvelope> computeBoneEnvelopes(const Skeleton& skeleton, const BonePalette& palette,
                                               const Object& object, const Matrix4& placement = {},
                                               float scale = 1);

} // namespace korvane
