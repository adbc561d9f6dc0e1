#include "physics/env_physic.h"

#include <algorithm>
#include <bit>
#include <unordered_set>

#include "physics/level_contacts.h"
#include "physics/pair_contacts.h"
#include "physics/sleep.h"

namespace korvane {
namespace {

// Taken beforehand, so that steps need no new memory. A scene that outgrows a table enlarges it
// once.
constexpr size_t usualFacesNearBody = 32, usualPairsOfBody = 16, usualContactsOfBody = 16;
constexpr size_t usualContactsOfTest = 256; // before they are thinned out

void forgetNearFaces(EnvPhysic& env) {
    for (PhysicBody& body : env.bodies) body.knowsNearFaces = body.isSettled = false;
}

void makeRoomForFaces(StepWork& work, uint32_t faces) {
    work.sortedFaces.reserve(faces);
    for (uint32_t face = 0; face < faces; ++face) work.foundFaces.add(face);
}

void makeRoomForBody(EnvPhysic& env, const Prop& prop) {
    const size_t bodies = env.bodies.capacity();
    StepWork& work = env.work;
    work.sweep.reserve(bodies);
    work.solverBodies.reserve(bodies + 1);
    work.nearPairs.reserve(usualPairsOfBody * bodies);
    work.contacts.reserve(usualContactsOfBody * bodies + usualContactsOfTest);
    work.trial.reserve(usualContactsOfTest);
    if (prop.meshObject) work.positions.reserve(prop.meshObject->positions.size());
    work.solverContacts.reserve(usualContactsOfBody * bodies);
}

// The largest of the free bodies that it touches.
Prop* findSupport(EnvPhysic& env, const PhysicBody& body) {
    Prop* best = nullptr;
    for (const PhysicBody& other : env.bodies) {
        if (other.prop->linked || (best && other.prop->radius <= best->radius)) continue;
        env.work.trial.clear();
        if (testPropPair(body, other, env.collisionMargin, env.work.trial)) best = other.prop;
    }
    return best;
}

} // namespace

EnvPhysic::~EnvPhysic() { clearEnvPhysic(*this); }

Object& addInstanceToEnvPhysic(EnvPhysic& env, Object mesh, float restitution, float friction,
                               int depth) {
    PhysicInstance& instance = env.instances.emplace_back();
    instance.ownedObject = std::make_unique<Object>(std::move(mesh));
    Object& object = *instance.ownedObject;
    // A flat floor wastes every third split.
    const int depthForFaces = int(std::bit_width(object.faces.size())) + 2;
    initEnvInstance(instance, object, std::max(depth, depthForFaces), restitution, friction);
    instance.position = instance.previousPosition = object.position;
    instance.rotation = instance.previousRotation = object.rotation;
    makeRoomForFaces(env.work, object.faceCount());
    forgetNearFaces(env);
    return object;
}

void removeInstanceFromEnvPhysic(EnvPhysic& env, const Object& mesh) {
    const auto instance = std::ranges::find(env.instances, &mesh, &PhysicInstance::object);
    if (instance == env.instances.end()) return;
    forgetVanishedProps(env);
    wakeBodiesOnInstance(env, uint32_t(instance - env.instances.begin()));
    env.instances.erase(instance);
    forgetNearFaces(env);
}

void addPropToEnvPhysic(EnvPhysic& env, Prop& prop) {
    if (!prop.boundingTree || isPropInEnvPhysic(env, prop)) return;
    if (EnvPhysic* former = environmentOf(prop)) removePropFromEnvPhysic(*former, prop);
    forgetVanishedProps(env);
    prop.membership = std::make_shared<PropMembership>(PropMembership{&env});
    PhysicBody body;
    body.prop = &prop;
    body.membership = prop.membership;
    body.nearFaces.reserve(usualFacesNearBody);
    placeBody(body, env.collisionMargin);
    prop.linked = 0;
    prop.support = findSupport(env, body);
    env.bodies.push_back(std::move(body));
    makeRoomForBody(env, prop);
}

void removePropFromEnvPhysic(EnvPhysic& env, Prop& prop) {
    if (!isPropInEnvPhysic(env, prop)) return;
    prop.membership.reset();
    prop.linked = 0;
    prop.support = nullptr;
    forgetVanishedProps(env);
}

void forgetVanishedProps(EnvPhysic& env) {
    const auto isGone = [](const PhysicBody& body) { return body.membership.expired(); };
    if (std::ranges::none_of(env.bodies, isGone)) return;
    std::unordered_set<const Prop*> gone;
    for (size_t i = env.bodies.size(); i-- > 0;) {
        PhysicBody& body = env.bodies[i];
        if (!isGone(body)) continue;
        gone.insert(body.prop);
        for (const PhysicBody& other : env.bodies)
            if (!isGone(other) && other.bounds.touches(body.bounds) &&
                other.bounds.high.y < body.bounds.high.y - leastHalfExtent(other.box) / 2)
                wakeFully(env, *other.prop);
        std::swap(body, env.bodies.back());
        env.bodies.pop_back();
    }
    for (const PhysicBody& body : env.bodies)
        if (gone.contains(body.prop->support)) body.prop->support = nullptr;
    removeLinksOf(env, gone);
}

EnvPhysic* environmentOf(const Prop& prop) {
    return prop.membership ? prop.membership->environment : nullptr;
}

void clearEnvPhysic(EnvPhysic& env) {
    for (const PhysicBody& body : env.bodies)
        if (const auto membership = body.membership.lock()) membership->environment = nullptr;
    env.instances.clear();
    env.bodies.clear();
    env.chains.clear();
}

} // namespace korvane
