// Turns the contacts of a sub-step into forces and torques for the next one, by sequential impulses
// (projected Gauss-Seidel), each within its cone of friction.
#pragma once

#include "physics/env_physic.h"

namespace korvane {

// Adds to `subStepForce` and `subStepTorque`, which hold the other forces by then. A contact
// takes its bounce and friction from the other party.
void solveContacts(EnvPhysic& env, float dt);

} // namespace korvane
