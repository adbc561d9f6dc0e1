#include "physics/sleep.h"

#include <algorithm>

#include "core/precision.h"
#include "physics/level_contacts.h"
#include "physics/pair_contacts.h"

namespace korvane {
namespace {

constexpr float restSpeed = 0.1f;
constexpr float wakingSpeed = restSpeed / 0.3f;
constexpr float steadySpeed = 0.01f;
// A swing is slow at its turning points, so chains must be much calmer.
constexpr float chainRestSpeed = 0.01f, pendulumRestSpeed = 0.001f;

// Meshes that touch with many edges may tremble for ever. Who gets nowhere for so many steps rests
// where it lies, and after half of them no longer wakes others: else they would take turns.
constexpr float trembling = 0.05f;
constexpr uint32_t stepsOfTrembling = 60;

int32_t fullCountdown(const EnvPhysic& env) {
    return int32_t(env.wakeCount * std::max(env.work.subSteps, env.baseSubSteps));
}

// The squares of the lowest and highest speed among the middles of three faces of the box.
std::pair<float, float> squaredSpeeds(const Prop& prop, const PropTreeNode& box) {
    const auto at = [&](int k) {
        const Vec3 velocity =
            prop.velocity + crossVec3(prop.angularVelocity, box.axes[k] * box.halfExtents[k]);
        return dotVec3(velocity, velocity);
    };
    return std::minmax({at(0), at(1), at(2)});
}

bool isPushed(const Prop& prop) {
    constexpr float least = precisionEpsilons.weldEpsilon;
    return dotVec3(prop.force, prop.force) >= least * least;
}

bool isCalm(const Prop& prop, const PropTreeNode& box, float speed) {
    return squaredSpeeds(prop, box).second <= speed * speed && !isPushed(prop);
}

bool isFast(const PhysicBody& body) {
    return squaredSpeeds(*body.prop, body.box).first >= wakingSpeed * wakingSpeed ||
           isPushed(*body.prop);
}

// A greater y is lower.
bool liesAbove(const Prop& prop, const Prop& other) {
    return prop.radius <= other.radius
               ? other.position.y + other.radius > prop.position.y + prop.radius
               : other.position.y - other.radius > prop.position.y;
}

bool hasLeftItsPose(const PhysicBody& body) {
    const Prop& prop = *body.prop;
    const Quaternion &now = prop.orientation, &held = body.heldOrientation;
    const float cosine =
        std::abs(now.x * held.x + now.y * held.y + now.z * held.z + now.w * held.w);
    const float turn = 2 * std::sqrt(std::max(0.0f, 2 - 2 * cosine));
    return lengthVec3(prop.position - body.heldPosition) + turn * prop.radius > trembling;
}

bool hasTrembledFor(const EnvPhysic& env, const PhysicBody& body, uint32_t steps) {
    return body.heldSubSteps > steps * std::max(env.work.subSteps, env.baseSubSteps);
}

// To be asked in every sub-step of a body that is awake. Small bounces are no reason to stop in the
// air.
bool onlyTrembles(const EnvPhysic& env, PhysicBody& body) {
    if (isPushed(*body.prop) || hasLeftItsPose(body)) {
        body.heldPosition = body.prop->position;
        body.heldOrientation = body.prop->orientation;
        body.heldSubSteps = 0;
    }
    ++body.heldSubSteps;
    return hasTrembledFor(env, body, stepsOfTrembling) &&
           body.contactFlags & (touchedLevel | touchedSleeper);
}

// Of a ball that touches something: it has rolled up a slope and is about to come back. Other
// bodies are held by their friction, and one that was only woken stays. To be asked in every
// sub-step, too.
bool isTurningBack(PhysicBody& body) {
    const Prop& prop = *body.prop;
    const bool rolls = body.contactFlags && prop.shapeType == PropShapeType::sphere &&
                       prop.restCountdown > subStepsOfWakeProp;
    const bool isSteady = lengthVec3(prop.velocity - body.heldVelocity) <= steadySpeed;
    if (!rolls || !isSteady) body.heldVelocity = prop.velocity;
    return rolls && !isSteady;
}

void fallAsleep(Prop& prop) {
    prop.resting = 1;
    resetPropMotion(prop);
}

// A calm body hands on only the time that it has left itself. Otherwise two that each count as
// the lower one would wake each other for ever.
void noteDisturbance(EnvPhysic& env, const PhysicBody& awake, PhysicBody& sleeper) {
    if (!awake.prop->linked && hasTrembledFor(env, awake, stepsOfTrembling / 2)) return;
    const int32_t countdown = awake.prop->restCountdown;
    if (countdown <= sleeper.wake || !awake.bounds.touches(sleeper.bounds)) return;
    if (!liesAbove(*sleeper.prop, *awake.prop) && !isFast(awake) && !isFast(sleeper)) return;
    env.work.trial.clear();
    if (testPropPair(awake, sleeper, env.collisionMargin, env.work.trial)) sleeper.wake = countdown;
}

} // namespace

void wakeFully(const EnvPhysic& env, Prop& prop) {
    prop.resting = 0;
    prop.restCountdown = fullCountdown(env);
}

bool staysAwake(const EnvPhysic& env, PhysicBody& body) {
    Prop& prop = *body.prop;
    const bool turnsBack = isTurningBack(body);
    if (onlyTrembles(env, body))
        fallAsleep(prop);
    else if (turnsBack || !isCalm(prop, body.box, restSpeed))
        prop.restCountdown = std::max(prop.restCountdown, fullCountdown(env));
    else if (prop.restCountdown > 0)
        --prop.restCountdown;
    else
        fallAsleep(prop);
    if (prop.resting) body.heldSubSteps = 0;
    return !prop.resting;
}

void countChainSubStep(const EnvPhysic& env, const LinkChain& chain) {
    const bool isPendulum = chain.links.size() == 1 && !chain.links[0].bodyB;
    const float speed = isPendulum ? pendulumRestSpeed : chainRestSpeed;
    int32_t countdown = -1;
    for (const Prop* prop : chain.chainProps) {
        const PropTreeNode box = placedBox(*prop->boundingTree, getPropRotationMatrix(*prop));
        countdown = std::max(countdown, isCalm(*prop, box, speed) ? prop->restCountdown - 1
                                                                  : fullCountdown(env));
    }
    for (Prop* prop : chain.chainProps) {
        prop->resting = 0;
        prop->restCountdown = std::max(countdown, 0);
        if (countdown < 0) fallAsleep(*prop);
    }
}

void wakeBodiesOnInstance(EnvPhysic& env, uint32_t instance) {
    const Box bounds = env.instances[instance].bounds;
    for (uint32_t i = 0; i < env.bodies.size(); ++i) {
        PhysicBody& body = env.bodies[i];
        if (!body.bounds.touches(bounds) || !testPropAgainstInstance(env, i, instance)) continue;
        wakeFully(env, *body.prop);
        body.heldSubSteps = 0; // a slow lift would leave it in the air
    }
}

void wakeDisturbedBodies(EnvPhysic& env) {
    for (PhysicBody& body : env.bodies) {
        const Prop &prop = *body.prop, *support = prop.support;
        const bool isCarried = support && !support->resting && !support->linked && !prop.linked &&
                               liesAbove(prop, *support);
        body.wake = isCarried ? support->restCountdown : 0;
    }
    for (const auto [first, second] : env.work.nearPairs) {
        PhysicBody &a = env.bodies[first], &b = env.bodies[second];
        if (a.prop->resting == b.prop->resting) continue;
        noteDisturbance(env, a.prop->resting ? b : a, a.prop->resting ? a : b);
    }
    for (const PhysicBody& body : env.bodies) {
        if (body.wake <= 0) continue;
        body.prop->resting = 0;
        body.prop->restCountdown = std::max(body.prop->restCountdown, body.wake);
    }
}

} // namespace korvane
