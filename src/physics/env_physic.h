// One physics world: the bodies that move in it, and the fixed meshes that they meet.
//
//   EnvPhysic env;
//   addInstanceToEnvPhysic(env, copyForCollision(level));
//   if (setUpProp(crate, propBox)) addPropToEnvPhysic(env, crate.prop);
//   createPropAnchorLink(env, crate.prop, hook, attach);
//   pushProp(crate.prop, force, point);
//   stepEnvPhysic(env);
//   crate.matrixMode = placedByProp; // from now on it is drawn where its body is
//
// A scene file keeps the object's `position` and `rotation`, not where its body has gone. To save
// that, give it `prop.position` and eulerDegreesOfMatrix4(getPropRotationMatrix(prop)), which is in
// animation/key_blend.h.
//
// A body must keep its address while it is in an environment. It may be destroyed or overwritten
// there, and so may the environment before its bodies.
#pragma once

#include "physics/body_setup.h"
#include "physics/collision_copy.h"
#include "physics/physic_body.h"
#include "physics/physic_instance.h"
#include "physics/prop_link.h"
#include "physics/step_work.h"
#include "physics/units.h"

namespace korvane {

constexpr float levelRestitution = 0.2f, levelFriction = 0.3f;

// The `restCountdown` that `wakeProp` gives.
constexpr int32_t subStepsOfWakeProp = 3;

struct EnvPhysic {
    EnvPhysic() = default;
    EnvPhysic(const EnvPhysic&) = delete; // its bodies know where it is
    EnvPhysic& operator=(const EnvPhysic&) = delete;
    ~EnvPhysic();

    float gravity = usualGravity; // along +y; it rests in the first sub-step of each step
    float stepLength = usualStepLength;
    uint32_t baseSubSteps = 10;    // a step starts with this many; at least 2
    uint8_t adaptiveSubSteps = 1;  // and takes more while a body moves too far in one,
    uint32_t subStepGrowth = 16;   // up to this many times as many
    uint8_t approximation = 0;     // bodies are pushed apart once more after each step
    uint32_t wakeCount = 3;        // steps for which a body must be calm before it sleeps
    float collisionMargin = 0.01f; // by which the contact tests enlarge the shapes

    // Changed only by the functions below.
    std::vector<PhysicInstance> instances;
    std::vector<PhysicBody> bodies;
    std::vector<LinkChain> chains;
    StepWork work;
};

// Takes a mesh that bodies meet from the side to which its faces look. Returns that mesh, which
// keeps its address: give it another position or rotation, and it sweeps there in the next step.
// The face tree is at least `depth` deep.
Object& addInstanceToEnvPhysic(EnvPhysic& env, Object mesh, float restitution = levelRestitution,
                               float friction = levelFriction, int depth = 8);

// Destroys the mesh, and wakes what lay on it. Does nothing when it is not one of the instances.
void removeInstanceFromEnvPhysic(EnvPhysic& env, const Object& mesh);

// The body leaves any other environment. Nothing happens when it is not set up, or already here. It
// rests, also in the air, until it is pushed or hit.
void addPropToEnvPhysic(EnvPhysic& env, Prop& prop);

// Its links go with it. The bodies that lay on it or were linked with it wake.
void removePropFromEnvPhysic(EnvPhysic& env, Prop& prop);

// The same for the bodies that have been destroyed. Adding, linking and stepping see to this.
void forgetVanishedProps(EnvPhysic& env);

EnvPhysic* environmentOf(const Prop& prop);
inline bool isPropInEnvPhysic(const EnvPhysic& env, const Prop& prop) {
    return environmentOf(prop) == &env;
}

// No instances, bodies or links; the settings stay.
void clearEnvPhysic(EnvPhysic& env);

// Advances by `stepLength`. The same scene gives the same bits in every run.
void stepEnvPhysic(EnvPhysic& env);

} // namespace korvane
