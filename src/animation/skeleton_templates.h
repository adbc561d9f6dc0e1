// The two ready-made skeletons. Both have the same 17 bones, so each can play the other's keys.
#pragma once

#include "animation/skeleton.h"
#include "core/object.h"

namespace korvane {

// Fitted into the box of the local mesh, and not yet bound to it.
Skeleton createBipedSkeleton(const Object& object);
Skeleton createQuadrupedSkeleton(const Object& object);

// A biped that is as deep as the box, and is not raised in it.
Skeleton createDefaultSkeleton(const Object& object);

} // namespace korvane
