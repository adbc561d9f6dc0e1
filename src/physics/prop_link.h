// Joints between the bodies of an environment, or between a body and the world. Bodies that are
// joined, directly or through others, form one chain, which moves and sleeps as a whole. Two
// linked bodies never collide.
#pragma once

#include <unordered_set>
#include <vector>

#include "physics/link_solver.h"

namespace korvane {

struct EnvPhysic;

// An attachment is the joint's place in the frame of a body; `anchorPoint` is in the world.
// False, and no link, for a body outside the environment, for a link of a body to itself, and for
// points that are no numbers. Making the same link twice gives one. Set the bodies' `linkFriction`.
bool createPropPairLink(EnvPhysic& env, Prop& bodyA, Vec3 attachA, Prop& bodyB, Vec3 attachB);
bool createPropAnchorLink(EnvPhysic& env, Prop& body, Vec3 anchorPoint, Vec3 attach);

// For bodies that have left; they are not followed. What remains of their chains wakes.
void removeLinksOf(EnvPhysic& env, const std::unordered_set<const Prop*>& gone);

} // namespace korvane
