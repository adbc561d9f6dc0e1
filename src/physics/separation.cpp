#include "physics/separation.h"

#include <algorithm>
#include <span>

#include "core/precision.h"
#include "physics/level_contacts.h"
#include "physics/pair_contacts.h"

namespace korvane {
namespace {

// The shares and speeds of this file were found by trial: more makes piles tremble, less lets
// bodies sink.
constexpr float levelDepthShare = 0.33f, bodyDepthShare = 0.1f;

PhysicBody* awakePartner(EnvPhysic& env, const PhysicContact& contact) {
    if (contact.kind != ContactKind::body) return nullptr;
    PhysicBody& other = env.bodies[contact.other];
    return other.prop->resting ? nullptr : &other;
}

// The centre of a body that tips over an edge may sink: the edge does not.
void stopMotionInto(PhysicBody& body, Vec3 point, Vec3 normal, float dt) {
    const Vec3 byTurn = crossVec3(body.prop->angularVelocity * dt, point - body.prop->position);
    const float into =
        dotVec3(normal, body.subStepDisplacement) + std::max(0.0f, dotVec3(normal, byTurn));
    if (into < 0) body.subStepDisplacement -= normal * into;
}

// A slow body keeps a part of its free motion, which lets it sink into its place.
void takeKeptMotion(PhysicBody& body, float dt) {
    constexpr float smoothingSpeed = 0.6f, smoothingWeight = 3;
    Prop& prop = *body.prop;
    if (const float speed = lengthVec3(prop.velocity); speed < smoothingSpeed) {
        const float weight = (1 - speed) * (1 - speed);
        const Vec3 freeMotion = body.predictedPosition - body.savedPosition;
        const Vec3 kept = freeMotion * (weight / (weight + smoothingWeight));
        body.subStepDisplacement =
            (body.subStepDisplacement * smoothingWeight + freeMotion * weight) /
            (weight + smoothingWeight);
        // Far from the origin that part is rounded away, and the body would hover for ever.
        for (int k = 0; k < 3; ++k)
            if (body.savedPosition[k] + kept[k] == body.savedPosition[k])
                body.subStepDisplacement[k] = freeMotion[k];
    }
    prop.position = body.savedPosition + body.subStepDisplacement;
    if (!prop.linked) prop.orientation = turnedBy(body.savedOrientation, prop.angularVelocity * dt);
}

// The contacts were found where the free motion had ended.
float depthGained(const PhysicBody& body, Vec3 normal) {
    return dotVec3(normal, body.predictedPosition - body.savedPosition - body.subStepDisplacement);
}

void pushApart(EnvPhysic& env, const PhysicContact& contact) {
    PhysicBody &body = env.bodies[contact.body], *other = awakePartner(env, contact);
    float depth = contact.depth + depthGained(body, contact.normal);
    if (other) depth -= depthGained(*other, contact.normal);
    if (!(depth > 0)) return;
    const Vec3 push = contact.normal * (bodyDepthShare * depth);
    body.prop->position += push / float(body.bodyContactCount);
    if (other) other->prop->position -= push / float(other->bodyContactCount);
}

// A ceiling pushes only a body that runs into it: nothing is pressed through the floor.
void pushOutOfLevel(const PhysicBody& body, std::span<const PhysicContact> contacts,
                    float deepest) {
    constexpr float ceiling = 0.5f;
    for (const PhysicContact& contact : contacts) {
        const float depth = contact.depth + depthGained(body, contact.normal);
        if (!(depth > precisionEpsilons.weldEpsilon && depth < deepest)) continue;
        if (contact.normal.y < ceiling || dotVec3(contact.normal, body.subStepDisplacement) < 0)
            body.prop->position +=
                contact.normal * (levelDepthShare * depth / float(contacts.size()));
    }
}

void separateSpheres(Prop& a, Prop& b) {
    constexpr float trigger = 0.99f, share = 1.0f / 256;
    const Vec3 apart = a.position - b.position;
    const float distance = lengthVec3(apart), touching = a.radius + b.radius;
    if (!(distance < trigger * touching)) return;
    const Vec3 move = normalizeVec3(apart) * ((touching - distance) * share);
    a.position += move;
    b.position -= move;
}

void separatePropPair(EnvPhysic& env, const PhysicBody& bodyA, const PhysicBody& bodyB) {
    constexpr float slopShare = 0.00333f;
    constexpr float sphereShare = 1.0f / 256, boxShare = 1.0f / 64, meshShare = 4.0f / 64;
    Prop &a = *bodyA.prop, &b = *bodyB.prop;
    const bool isSphereA = a.shapeType == PropShapeType::sphere;
    const bool isSphereB = b.shapeType == PropShapeType::sphere;
    if (isSphereA && isSphereB) return separateSpheres(a, b);

    const bool areMeshes = a.meshObject && b.meshObject;
    PhysicContacts& contacts = env.work.trial;
    contacts.clear();
    if (areMeshes)
        testFullMeshPair(bodyA, bodyB, env.collisionMargin, contacts);
    else
        testPropPair(bodyA, bodyB, env.collisionMargin, contacts);
    if (contacts.empty()) return;
    const PhysicContact deepest = std::ranges::max(contacts, {}, &PhysicContact::depth);
    const float depth = deepest.depth + (areMeshes ? 0 : 2 * env.collisionMargin) -
                        slopShare * std::min(a.radius, b.radius);
    if (!(depth > 0)) return;

    const Vec3 centreLine = normalizeVec3(a.position - b.position);
    const Vec3 direction = normalizeVec3(deepest.normal * dotVec3(centreLine, deepest.normal));
    if (isSphereA || isSphereB) {
        a.position += (isSphereA ? centreLine : direction) * (depth * sphereShare);
        b.position -= (isSphereB ? centreLine : direction) * (depth * sphereShare);
        return;
    }
    const Vec3 move = direction * (depth * (areMeshes ? meshShare : boxShare));
    if (!a.resting) a.position += move;
    if (!b.resting) b.position -= move;
}

} // namespace

void correctPositions(EnvPhysic& env, float dt) {
    for (const PhysicContact& contact : env.work.contacts) {
        stopMotionInto(env.bodies[contact.body], contact.point, contact.normal, dt);
        if (PhysicBody* other = awakePartner(env, contact))
            stopMotionInto(*other, contact.point, -contact.normal, dt);
    }
    for (PhysicBody& body : env.bodies)
        if (body.contactFlags) takeKeptMotion(body, dt);
    visitRuns(env.work.contacts, [&](std::span<const PhysicContact> run) {
        if (run[0].kind == ContactKind::environment)
            return pushOutOfLevel(env.bodies[run[0].body], run, Box3::far);
        for (const PhysicContact& contact : run) pushApart(env, contact);
    });
}

void settleRestingBody(EnvPhysic& env, uint32_t number) {
    constexpr float slightShare = 0.1f;
    PhysicBody& body = env.bodies[number];
    const Vec3 before = body.prop->position;
    placeBody(body, env.collisionMargin);
    env.work.trial.clear();
    findLevelContacts(env, number, env.work.trial);
    visitRuns(env.work.trial, [&](std::span<const PhysicContact> run) {
        pushOutOfLevel(body, run, slightShare * extentAlong(body.box, run[0].normal));
    });
    body.isSettled = lengthVec3(body.prop->position - before) < precisionEpsilons.weldEpsilon;
}

void separatePropPairs(EnvPhysic& env) {
    // From the top down.
    const auto height = [&](uint32_t body) {
        return std::pair(env.bodies[body].prop->position.y + env.bodies[body].prop->radius, body);
    };
    for (NearPair& pair : env.work.nearPairs)
        if (height(pair.b) < height(pair.a)) std::swap(pair.a, pair.b);
    std::ranges::sort(env.work.nearPairs, {},
                      [&](NearPair pair) { return std::pair(height(pair.a), height(pair.b)); });

    for (const auto [first, second] : env.work.nearPairs) {
        PhysicBody &a = env.bodies[first], &b = env.bodies[second];
        if (a.prop->linked || b.prop->linked || !((a.contactFlags | b.contactFlags) & touchedBody))
            continue;
        separatePropPair(env, a, b);
        a.isSettled = b.isSettled = false;
    }
}

} // namespace korvane
