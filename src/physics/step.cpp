// The phases of a step. Forces act one sub-step late, and those of the last sub-step not at all:
// with ten sub-steps a body falls with nine tenths of `gravity`. Baked keys depend on that. When a
// fast body asks for more sub-steps, all others move as they do without it.
#include <algorithm>
#include <numbers>
#include <span>

#include "physics/broad_phase.h"
#include "physics/contact_solver.h"
#include "physics/env_physic.h"
#include "physics/level_contacts.h"
#include "physics/pair_contacts.h"
#include "physics/separation.h"
#include "physics/sleep.h"

namespace korvane {
namespace {

bool isMoving(const PhysicInstance& instance) {
    return instance.position != instance.previousPosition ||
           instance.rotation != instance.previousRotation;
}

// Each instance heads for where its object stands now.
void aimInstances(EnvPhysic& env) {
    for (uint32_t number = 0; number < env.instances.size(); ++number) {
        PhysicInstance& instance = env.instances[number];
        const Object& object = *instance.object;
        if (!hasFiniteLength(object.position) || !hasFiniteLength(object.rotation)) continue;
        instance.position = object.position;
        instance.rotation = object.rotation;
        // Now, for it may drop away from under them.
        if (isMoving(instance)) wakeBodiesOnInstance(env, number);
    }
}

// In this step, each angle the short way.
Vec3 turnOf(const PhysicInstance& instance) {
    constexpr float fullTurn = 360;
    Vec3 turn = instance.rotation - instance.previousRotation;
    for (int k = 0; k < 3; ++k) turn[k] = std::remainder(turn[k], fullTurn);
    return turn;
}

// `left` is the share of its way that an instance has still to go.
void poseInstances(EnvPhysic& env, float left) {
    for (uint32_t number = 0; number < env.instances.size(); ++number) {
        PhysicInstance& instance = env.instances[number];
        if (!isMoving(instance)) continue;
        const Box before = instance.bounds;
        Matrix4 matrix;
        rotateMatrix4EulerDegrees(matrix, instance.rotation - turnOf(instance) * left);
        translateMatrix4(matrix, instance.position -
                                     (instance.position - instance.previousPosition) * left);
        placeInstance(instance, matrix);
        const Box& after = instance.bounds;
        for (PhysicBody& body : env.bodies)
            if (body.faceReach.touches(before) || body.faceReach.touches(after))
                body.knowsNearFaces = false;
        wakeBodiesOnInstance(env, number);
    }
}

bool hasAnythingToDo(const EnvPhysic& env) {
    return std::ranges::any_of(env.instances, isMoving) ||
           std::ranges::any_of(env.bodies, [](const PhysicBody& body) {
               return !body.prop->resting || !body.isSettled;
           });
}

// On a longer way its centre could pass a face. What holds a flat mesh are its edges, not its box.
float safeWayOf(const Prop& prop) {
    if (prop.shapeType == PropShapeType::sphere) return prop.radius;
    const float half = leastHalfExtent(*prop.boundingTree);
    return prop.meshObject ? std::min(half, prop.meshObject->leastHalfExtent) : half;
}

bool testPropSweep(const Prop& prop, float distance) {
    return prop.shapeType != PropShapeType::none && distance > safeWayOf(prop);
}

// About how far the instances that can reach the body move, where it is, in this step.
float travelOfLevelAt(const EnvPhysic& env, const PhysicBody& body) {
    constexpr float degree = std::numbers::pi_v<float> / 180;
    float longest = 0;
    for (const PhysicInstance& instance : env.instances) {
        if (!isMoving(instance)) continue;
        const float arm = lengthVec3(body.prop->position - instance.previousPosition);
        const float travel = lengthVec3(instance.position - instance.previousPosition) +
                             lengthVec3(turnOf(instance)) * degree * arm;
        if (body.bounds.grown(travel).touches(instance.bounds)) longest = std::max(longest, travel);
    }
    return longest;
}

uint32_t usualSubSteps(const EnvPhysic& env) { return std::max(env.baseSubSteps, 1u); }

uint32_t chooseSubSteps(const EnvPhysic& env) {
    // A face that comes on pushes a body out by a share of the depth only, so it gets several
    // times its own way into it.
    constexpr float levelLead = 4;
    constexpr uint32_t growth = 2;
    uint32_t count = usualSubSteps(env);
    if (!env.adaptiveSubSteps) return count;
    const uint32_t limit = env.subStepGrowth * count;
    for (const PhysicBody& body : env.bodies) {
        const Prop& prop = *body.prop;
        const float speed = lengthVec3(prop.velocity + prop.force / prop.mass) +
                            levelLead * travelOfLevelAt(env, body) / env.stepLength;
        while (count < limit && testPropSweep(prop, speed * (env.stepLength / float(count))))
            count += growth;
    }
    return count;
}

// Countdowns are in sub-steps and stand for a time. Were they left as they are, one fast body
// would let the others freeze at the top of their flight.
void setSubSteps(EnvPhysic& env, uint32_t count) {
    const int64_t before = std::max(env.work.subSteps, usualSubSteps(env));
    for (const PhysicBody& body : env.bodies)
        if (int32_t& countdown = body.prop->restCountdown; countdown > subStepsOfWakeProp)
            countdown = int32_t(countdown * int64_t(count) / before);
    env.work.subSteps = count;
}

void dropUnusableForces(const EnvPhysic& env) {
    for (const PhysicBody& body : env.bodies) {
        Prop& prop = *body.prop;
        if (!hasFiniteLength(prop.force / prop.mass) || !hasFiniteLength(prop.forcePoint) ||
            prop.resting)
            prop.force = prop.forcePoint = {};
    }
}

void startWithPushes(const EnvPhysic& env, float dt) {
    for (const PhysicBody& body : env.bodies) {
        Prop& prop = *body.prop;
        prop.subStepForce = prop.force / dt;
        prop.subStepTorque = crossVec3(prop.forcePoint - prop.position, prop.force) / dt;
    }
}

// A body whose numbers have run over stops where it was when the sub-step began.
void stopIfLost(const PhysicBody& body) {
    Prop& prop = *body.prop;
    constexpr float half = 0.5f;
    if (hasFiniteLength(prop.position) && hasFiniteLength(prop.velocity) &&
        hasFiniteLength(prop.angularVelocity) && lengthQuaternion(prop.orientation) > half)
        return;
    prop.position = body.savedPosition;
    prop.orientation = body.savedOrientation;
    resetPropMotion(prop);
}

void integrate(const PhysicBody& body, float dt) {
    Prop& prop = *body.prop;
    prop.position += prop.velocity * dt;
    prop.velocity += prop.subStepForce * (dt / prop.mass);
    prop.orientation = turnedBy(prop.orientation, prop.angularVelocity * dt);
    prop.angularVelocity += body.worldInverseInertia * prop.subStepTorque * dt;
}

// A hit, or the chain that it hangs in, may take a body further than the sub-steps are for. Where
// it touches something, it could pass a face that it heads for.
void keepWaySafe(const PhysicBody& body) {
    Prop& prop = *body.prop;
    const Vec3 way = prop.position - body.savedPosition;
    if (!body.contactFlags || !testPropSweep(prop, lengthVec3(way))) return;
    float approach = 0;
    for (const LevelFace& face : body.nearFaces)
        approach = std::max(approach, -dotVec3(face.normal, way));
    if (testPropSweep(prop, approach))
        prop.position = body.savedPosition + way * (safeWayOf(prop) / approach);
}

void moveBodies(EnvPhysic& env, float dt, float timeLeft) {
    for (PhysicBody& body : env.bodies) {
        const Prop& prop = *body.prop;
        body.savedPosition = prop.position;
        body.savedOrientation = prop.orientation;
        if (!prop.resting && !prop.linked && staysAwake(env, body)) integrate(body, dt);
    }
    for (LinkChain& chain : env.chains) {
        if (std::ranges::all_of(chain.chainProps, &Prop::resting)) continue;
        stepLinkChain(chain, dt, float(usualSubSteps(env)) / float(env.work.subSteps));
        countChainSubStep(env, chain);
    }
    for (uint32_t i = 0; i < env.bodies.size(); ++i) {
        PhysicBody& body = env.bodies[i];
        if (!body.prop->resting) body.isSettled = false;
        if (!body.isSettled) {
            stopIfLost(body);
            keepWaySafe(body);
            placeBody(body, env.collisionMargin);
            extendNearPairs(env, i, timeLeft);
        }
        body.predictedPosition = body.prop->position;
        body.subStepDisplacement = body.prop->position - body.savedPosition;
    }
}

// Of each sub-step, so that a step gives the same speed with any number of them.
float gravityOf(const EnvPhysic& env) {
    const float usual = float(usualSubSteps(env)), count = float(env.work.subSteps);
    if (count == usual) return env.gravity;
    return env.gravity * ((usual - 1) * count / (usual * (count - 1)));
}

void resetForcesToGravity(const EnvPhysic& env) {
    const float gravity = gravityOf(env);
    for (const PhysicBody& body : env.bodies) {
        Prop& prop = *body.prop;
        prop.force = prop.subStepTorque = {};
        prop.subStepForce = {0, prop.resting ? 0 : gravity * prop.mass, 0};
    }
}

void noteTouch(PhysicBody& body, const PhysicBody& other, size_t contacts) {
    if (body.prop->resting) return;
    body.contactFlags |= other.prop->resting ? touchedBody | touchedSleeper : touchedBody;
    body.bodyContactCount += uint32_t(contacts);
    body.prop->support = other.prop;
}

// Those of awake bodies. Each pair is tested once.
void findContacts(EnvPhysic& env) {
    PhysicContacts& contacts = env.work.contacts;
    contacts.clear();
    for (uint32_t i = 0; i < env.bodies.size(); ++i) {
        PhysicBody& body = env.bodies[i];
        body.contactFlags = body.bodyContactCount = 0;
        if (body.prop->resting) continue;
        const size_t first = contacts.size();
        findLevelContacts(env, i, contacts);
        if (contacts.size() == first) continue;
        body.contactFlags = touchedLevel;
        body.prop->support = nullptr;
    }
    for (auto [a, b] : env.work.nearPairs) {
        if (env.bodies[a].prop->resting) std::swap(a, b);
        PhysicBody &own = env.bodies[a], &other = env.bodies[b];
        const size_t first = contacts.size();
        if (own.prop->resting || !testPropPair(own, other, env.collisionMargin, contacts)) continue;
        for (PhysicContact& contact : std::span(contacts).subspan(first)) {
            contact.kind = ContactKind::body;
            contact.body = a;
            contact.other = b;
        }
        noteTouch(own, other, contacts.size() - first);
        noteTouch(other, own, contacts.size() - first);
    }
}

// `left` is the share of the step that remains after this sub-step.
void runSubStep(EnvPhysic& env, float dt, float left) {
    moveBodies(env, dt, left * env.stepLength);
    poseInstances(env, left);
    wakeDisturbedBodies(env);
    resetForcesToGravity(env);
    findContacts(env);
    if (left > 0) solveContacts(env, dt);
    correctPositions(env, dt);
    for (uint32_t i = 0; i < env.bodies.size(); ++i) {
        const PhysicBody& body = env.bodies[i];
        if (body.contactFlags) stopIfLost(body);
        if (body.prop->resting && !body.isSettled) settleRestingBody(env, i);
    }
}

} // namespace

void stepEnvPhysic(EnvPhysic& env) {
    if (!(env.stepLength > 0 && std::isfinite(env.stepLength) && std::isfinite(env.gravity)))
        return;
    forgetVanishedProps(env);
    aimInstances(env);
    dropUnusableForces(env);
    if (!hasAnythingToDo(env)) return;

    const uint32_t count = chooseSubSteps(env);
    const float dt = env.stepLength / float(count);
    setSubSteps(env, count);
    findNearPairs(env);
    startWithPushes(env, dt);
    for (uint32_t left = count; left-- > 0;) runSubStep(env, dt, float(left) / float(count));

    if (env.approximation) separatePropPairs(env);
    for (PhysicInstance& instance : env.instances) {
        instance.previousPosition = instance.position;
        instance.previousRotation = instance.rotation;
    }
}

} // namespace korvane
