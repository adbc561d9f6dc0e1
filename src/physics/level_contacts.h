// Bodies against the instances of their environment.
#pragma once

#include "physics/env_physic.h"

namespace korvane {

// Appends the contacts of a body with all instances.
void findLevelContacts(EnvPhysic& env, uint32_t body, PhysicContacts& contacts);

bool testPropAgainstInstance(EnvPhysic& env, uint32_t body, uint32_t instance);

} // namespace korvane
