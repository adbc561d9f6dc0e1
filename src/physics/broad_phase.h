// Finds the pairs of bodies that may touch in a step, `nearPairs`.
#pragma once

#include "physics/env_physic.h"

namespace korvane {

// At the start of a step, by where each body is heading.
void findNearPairs(EnvPhysic& env);

// After a body has moved: a hit may have sent it further than was foreseen.
void extendNearPairs(EnvPhysic& env, uint32_t body, float timeLeft);

} // namespace korvane
