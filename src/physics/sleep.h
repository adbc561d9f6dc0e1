// When bodies fall asleep, and what wakes them.
#pragma once

#include "physics/env_physic.h"

namespace korvane {

// For `wakeCount` steps at least.
void wakeFully(const EnvPhysic& env, Prop& prop);

// Counts a sub-step of an awake, free body. False when it has fallen asleep.
bool staysAwake(const EnvPhysic& env, PhysicBody& body);

// The same for a chain that has been moved: all its bodies are awake afterwards, or none.
void countChainSubStep(const EnvPhysic& env, const LinkChain& chain);

void wakeBodiesOnInstance(EnvPhysic& env, uint32_t instance);

// Those that an awake body hits, or that lie on one.
void wakeDisturbedBodies(EnvPhysic& env);

} // namespace korvane
