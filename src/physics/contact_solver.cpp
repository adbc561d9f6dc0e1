#include "physics/contact_solver.h"

#include <algorithm>

namespace korvane {
namespace {

// By trial: with fewer rounds high piles slide apart, and more are not seen.
constexpr int usualRounds = 8;
// A body that lands flat leaves at once, and keeps as a spin whatever error the rounds have left.
constexpr int roundsOfFlatLanding = 40;
// A heavy body learns in each round only a part of what holds a light one below it. Left at the
// usual rounds, the two would glide over the floor for ever.
constexpr int roundsOfUnlikeBodies = 50;
constexpr float unlikeMasses = 4;
constexpr float leastBouncingSpeed = 0.5f;
constexpr float awakeFrictionFactor = 3;

// As it would move in the next sub-step if it touched nothing.
SolverBody startBody(const PhysicBody& body, float dt) {
    const Prop& prop = *body.prop;
    if (prop.resting) return {};
    return {prop.velocity + prop.subStepForce * (dt / prop.mass), prop.angularVelocity,
            1 / prop.mass, body.worldInverseInertia};
}

Vec3 anyDirectionAcross(Vec3 normal) {
    constexpr float halfway = 0.7f;
    return normalizeVec3(std::abs(normal.z) > halfway ? Vec3{0, -normal.z, normal.y}
                                                      : Vec3{-normal.y, normal.x, 0});
}

Vec3 velocityAt(const Prop& prop, Vec3 arm) {
    return prop.velocity + crossVec3(prop.angularVelocity, arm);
}

void computeMasses(SolverContact& contact, float inverseMass) {
    for (int i = 0; i < 3; ++i) {
        const SolverContact::Direction& pushed = contact.directions[i];
        for (int k = 0; k <= i; ++k) {
            const SolverContact::Direction& seen = contact.directions[k];
            contact.response[i][k] = contact.response[k][i] = dotVec3(pushed.spinA, seen.leverA) +
                                                              dotVec3(pushed.spinB, seen.leverB) +
                                                              (i == k ? inverseMass : 0);
        }
    }
    contact.normalMass = 1 / contact.response[0].x;
    const float first = contact.response[1].y, second = contact.response[2].z;
    const float across = contact.response[1].z;
    // Divided in two steps: for the smallest bodies the determinant is no float.
    const float reduced = 1 / (second - across * (across / first));
    contact.stickingMass = {second / first * reduced, reduced, -across / first * reduced};
    contact.slidingMass = 1 / (std::max(first, second) + std::abs(across));
}

void startContact(SolverContact& result, const EnvPhysic& env, const PhysicContact& contact) {
    const Prop& own = *env.bodies[contact.body].prop;
    const Vec3 armA = contact.point - own.position;
    Vec3 armB, approach = velocityAt(own, armA);
    float restitution = 0, levelSpeed = 0; // negative where the level gives way
    result.a = contact.body;
    result.b = uint32_t(env.bodies.size()); // stands for all that does not yield
    if (contact.kind == ContactKind::environment) {
        const PhysicInstance& level = env.instances[contact.other];
        restitution = level.restitution;
        result.friction = level.friction;
        levelSpeed = std::min(0.0f, dotVec3(contact.normal, wayOfPoint(level, contact.point)) /
                                        env.stepLength);
    } else {
        const Prop& other = *env.bodies[contact.other].prop;
        restitution = other.restitution;
        result.friction = other.friction;
        if (!other.resting) {
            result.b = contact.other;
            result.friction *= awakeFrictionFactor;
            armB = contact.point - other.position;
            approach -= velocityAt(other, armB);
        }
    }
    const float speed = levelSpeed - dotVec3(contact.normal, approach);
    result.bounces = speed > leastBouncingSpeed && restitution > 0;
    result.wantedSpeed = levelSpeed + (result.bounces ? restitution * speed : 0);
    result.impulse = {};

    const SolverBody &a = env.work.solverBodies[result.a], &b = env.work.solverBodies[result.b];
    const Vec3 across = anyDirectionAcross(contact.normal);
    const std::array directions{contact.normal, across, crossVec3(contact.normal, across)};
    for (int k = 0; k < 3; ++k) {
        const Vec3 leverA = crossVec3(armA, directions[k]), leverB = crossVec3(armB, directions[k]);
        result.directions[k] = {directions[k], leverA, leverB, a.inverseInertia * leverA,
                                b.inverseInertia * leverB};
    }
    computeMasses(result, a.inverseMass + b.inverseMass);
}

// The sum of the impulses across the normal: what stops the sliding if friction can give that,
// else as much as it can give, against the sliding.
Vec2 frictionImpulse(const SolverContact& contact, Vec2 sliding, float limit) {
    const auto squared = [](Vec2 v) { return v.x * v.x + v.y * v.y; };
    const Vec2 before{contact.impulse.y, contact.impulse.z};
    const auto [first, second, across] = contact.stickingMass;
    const Vec2 sticking = before - Vec2{first * sliding.x + across * sliding.y,
                                        across * sliding.x + second * sliding.y};
    if (squared(sticking) <= limit * limit) return sticking;
    const Vec2 braking = before - sliding * contact.slidingMass;
    return squared(braking) <= limit * limit ? braking : braking * (limit / lengthVec2(braking));
}

void improve(SolverContact& contact, SolverBody& a, SolverBody& b) {
    const Vec3 apart = a.velocity - b.velocity;
    const auto speedAlong = [&](const SolverContact::Direction& direction) {
        return dotVec3(direction.along, apart) + dotVec3(direction.leverA, a.angularVelocity) -
               dotVec3(direction.leverB, b.angularVelocity);
    };
    const auto& [normal, first, second] = contact.directions;
    const float pressure = std::max(
        0.0f, contact.impulse.x + (contact.wantedSpeed - speedAlong(normal)) * contact.normalMass);
    if (pressure == 0 && contact.impulse.x == 0) return;

    const float added = pressure - contact.impulse.x;
    const Vec2 sliding{speedAlong(first) + contact.response[0].y * added,
                       speedAlong(second) + contact.response[0].z * added};
    const Vec2 friction =
        frictionImpulse(contact, sliding, std::max(0.0f, contact.friction * pressure));
    const Vec3 sum{pressure, friction.x, friction.y}, change = sum - contact.impulse;
    contact.impulse = sum;

    const Vec3 push = normal.along * change.x + first.along * change.y + second.along * change.z;
    a.velocity += push * a.inverseMass;
    a.angularVelocity += normal.spinA * change.x + first.spinA * change.y + second.spinA * change.z;
    if (b.inverseMass == 0) return;
    b.velocity -= push * b.inverseMass;
    b.angularVelocity -= normal.spinB * change.x + first.spinB * change.y + second.spinB * change.z;
}

void goThrough(std::span<SolverContact> contacts, std::vector<SolverBody>& bodies, int rounds) {
    for (int round = 0; round < rounds; ++round)
        for (SolverContact& contact : contacts)
            improve(contact, bodies[contact.a], bodies[contact.b]);
}

void helpUnlikeBodies(std::span<SolverContact> contacts, std::vector<SolverBody>& bodies) {
    bool isNeeded = false;
    for (const SolverContact& contact : contacts) {
        SolverBody &a = bodies[contact.a], &b = bodies[contact.b];
        const auto [heavy, light] = std::minmax(a.inverseMass, b.inverseMass);
        if (heavy > 0 && light > unlikeMasses * heavy)
            isNeeded = a.meetsUnlike = b.meetsUnlike = true;
    }
    for (int round = 0; isNeeded && round < roundsOfUnlikeBodies; ++round)
        for (SolverContact& contact : contacts)
            if (SolverBody& a = bodies[contact.a], &b = bodies[contact.b];
                a.meetsUnlike || b.meetsUnlike)
                improve(contact, a, b);
}

// A ball touches in one point, about which it would spin for ever and keep its pile awake. This is
// the torque of a small patch around that point.
Vec3 twistingTorque(const Prop& ball, const SolverContact& contact, SolverBody& body, float dt) {
    constexpr float patchShare = 0.05f;
    const Vec3 normal = contact.directions[0].along;
    const float limit =
        std::max(0.0f, contact.friction * contact.impulse.x * patchShare * ball.radius);
    const float stopping = -dotVec3(normal, body.angularVelocity) / ball.inverseInertia.x;
    const Vec3 impulse = normal * std::clamp(stopping, -limit, limit);
    body.angularVelocity += impulse * ball.inverseInertia.x;
    return impulse / dt;
}

void applyAsForces(EnvPhysic& env, const SolverContact& contact, float dt) {
    const Vec3 strength = contact.impulse / dt;
    const auto sum = [&](Vec3 SolverContact::Direction::*member) {
        const auto& [normal, first, second] = contact.directions;
        return normal.*member * strength.x + first.*member * strength.y +
               second.*member * strength.z;
    };
    const Vec3 force = sum(&SolverContact::Direction::along);
    Prop& a = *env.bodies[contact.a].prop;
    a.subStepForce += force;
    a.subStepTorque += sum(&SolverContact::Direction::leverA);
    if (contact.b == env.bodies.size()) {
        if (a.shapeType == PropShapeType::sphere)
            a.subStepTorque += twistingTorque(a, contact, env.work.solverBodies[contact.a], dt);
        return;
    }
    Prop& b = *env.bodies[contact.b].prop;
    b.subStepForce -= force;
    b.subStepTorque -= sum(&SolverContact::Direction::leverB);
}

} // namespace

void solveContacts(EnvPhysic& env, float dt) {
    StepWork& work = env.work;
    if (work.contacts.empty()) return;
    work.solverBodies.clear();
    for (const PhysicBody& body : env.bodies) work.solverBodies.push_back(startBody(body, dt));
    work.solverBodies.emplace_back();
    work.solverContacts.resize(work.contacts.size());
    for (size_t i = 0; i < work.contacts.size(); ++i)
        startContact(work.solverContacts[i], env, work.contacts[i]);

    visitRuns(work.contacts, [&](std::span<const PhysicContact> run) {
        const auto patch = std::span(work.solverContacts)
                               .subspan(size_t(run.data() - work.contacts.data()), run.size());
        if (patch.size() > 2 && patch[0].bounces)
            goThrough(patch, work.solverBodies, roundsOfFlatLanding);
    });
    goThrough(work.solverContacts, work.solverBodies, usualRounds);
    helpUnlikeBodies(work.solverContacts, work.solverBodies);
    for (const SolverContact& contact : work.solverContacts) applyAsForces(env, contact, dt);
}

} // namespace korvane
