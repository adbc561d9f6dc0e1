// Moves bodies out of each other and out of the level. No velocity changes here.
#pragma once

#include "physics/env_physic.h"

namespace korvane {

// By the contacts of the sub-step: takes back the motion that ran into them, then pushes the
// bodies out by a share of what overlap is left.
void correctPositions(EnvPhysic& env, float dt);

// Lifts a resting body that stands slightly in the level. One that stands deep in it was put there.
void settleRestingBody(EnvPhysic& env, uint32_t body);

// The gentle pass of `approximation`, after a step, over the pairs that touched at its end.
void separatePropPairs(EnvPhysic& env);

} // namespace korvane
