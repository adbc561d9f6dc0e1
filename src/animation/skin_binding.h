// Finds for each vertex of a mesh the bones that move it.
#pragma once

#include "animation/bone_poses.h"
#include "core/object.h"

namespace korvane {

// By nearness to the bones as the palette poses them, in the object's local space.
void bindSkin(Object& object, const Skeleton& skeleton, const BonePalette& palette);

// Makes the skeleton's own rotation and its pose the shape in which the mesh is at rest, and binds.
void poseSkeletonOnObject(Skeleton& skeleton, Object& object);

} // namespace korvane
