// Bodies that fall, slide and swing: where they come to rest, and whether they do.
#include <algorithm>
#include <deque>

#include "../must.h"
#include "core/flip.h"
#include "modelling/primitives.h"
#include "parts.h"
#include "physics/body_setup.h"
#include "physics/env_physic.h"
#include "random_scene.h"

namespace korvane {
namespace {

// The ground is at y = 0, and up is -y.
class Playground {
public:
    explicit Playground(float bounce, float slope = 0) {
        Object ground = boxOf({200, 2, 200}, 1, true);
        ground.position = {0, 1, 0};
        ground.rotation.z = slope;
        addInstanceToEnvPhysic(env_, std::move(ground), bounce);
    }

    // As scripts start one.
    Prop& drop(Object mesh, PropKind kind, Vec3 position, Vec3 rotation = {}) {
        Object& thing = things_.emplace_back(std::move(mesh));
        thing.position = position;
        thing.rotation = rotation;
        must(setUpProp(thing, kind));
        addPropToEnvPhysic(env_, thing.prop);
        wakeProp(thing.prop);
        pushProp(thing.prop, {0, thing.prop.mass, 0}, position);
        return thing.prop;
    }

    void run(int steps) {
        for (int i = 0; i < steps; ++i) stepEnvPhysic(env_);
    }

    EnvPhysic& env() { return env_; }
    const std::deque<Object>& things() const { return things_; }

private:
    EnvPhysic env_;
    std::deque<Object> things_;
};

float lowestPoint(const Object& thing) {
    if (thing.prop.shapeType == PropShapeType::sphere)
        return thing.prop.position.y + thing.prop.radius;
    const Matrix4 placement = getPropWorldMatrix(thing.prop);
    float lowest = -1e9f;
    for (const Vertex& vertex : thing.vertices)
        lowest = std::max(lowest, transformPointMatrix4(vertex.localPosition, placement).y);
    return lowest;
}

struct Thing {
    const char* name;
    PropKind kind;
    Object (*mesh)();
};

Object ring() {
    Object mesh = must(buildTorusMesh(1, 0.25f, 8));
    flipObjectFaces(mesh, true);
    return mesh;
}

constexpr Thing things[] = {
    {"small ball", propSphere, [] { return prismOf(8, 0.08f, 0.12f, true); }},
    {"ball", propSphere, [] { return prismOf(8, 0.4f, 0.6f, true); }},
    {"crate", propBox,
     [] {
         return boxOf({1, 1, 1}, 1, true);
     }},
    {"plank", propBox,
     [] {
         return boxOf({3, 0.2f, 1}, 1, true);
     }},
    {"barrel", propMesh, [] { return prismOf(10, 0.5f, 1.4f, true); }},
    {"ring", propFullMesh, ring},
};

Vec3 anyTurn(Dice& dice) {
    return {float(dice.between(0, 359)), float(dice.between(0, 359)), float(dice.between(0, 359))};
}

void compareDrops(Findings& findings, const Thing& thing, float bounce) {
    constexpr int drops = 6, steps = 3000;
    const std::string where =
        std::string(thing.name) + ", bounce " + std::to_string(bounce).substr(0, 4);
    if (!findings.begin(where)) return;
    Dice dice = diceFor(where, 0);
    std::vector<double> hanging, asleep;
    for (int i = 0; i < drops; ++i) {
        Playground ground(bounce);
        ground.drop(thing.mesh(), thing.kind, {0, -1 - 0.3f * float(dice.between(1, 9)), 0},
                    anyTurn(dice));
        ground.run(steps);
        const Object& dropped = ground.things()[0];
        asleep.push_back(dropped.prop.resting);
        hanging.push_back(dropped.prop.resting ? -lowestPoint(dropped) : 0);
    }
    findings.numbers(where + ", asleep in the end", asleep);
    findings.numbers(where + ", asleep above the ground", hanging);
}

void compareSlides(Findings& findings, const Thing& thing) {
    const std::string where = std::string(thing.name) + ", on slopes";
    if (!findings.begin(where)) return;
    std::vector<double> ways;
    for (const float slope : {5.0f, 15.0f, 25.0f, 40.0f}) {
        Playground ground(levelRestitution, slope);
        const Prop& body = ground.drop(thing.mesh(), thing.kind, {0, -2, 0}, {0, 0, slope});
        ground.run(200);
        ways.push_back(body.position.x);
    }
    findings.numbers(where, ways);
}

// Piles are chaotic, so only their height and rest are told.
void comparePiles(Findings& findings, const Thing& thing) {
    const std::string where = std::string(thing.name) + ", awake in a pile of three";
    if (!findings.begin(where)) return;
    Playground ground(levelRestitution);
    for (int i = 0; i < 3; ++i)
        ground.drop(thing.mesh(), thing.kind, {0, -1 - 1.6f * float(i), 0},
                    {0, 22.5f * float(i), 0});
    ground.run(2000);
    const auto& pile = ground.things();
    findings.number(where, double(std::ranges::count(pile, 0, [](const Object& each) {
                        return int(each.prop.resting);
                    })));
}

void compareChain(Findings& findings, const Thing& thing) {
    const std::string where = std::string(thing.name) + ", chain";
    if (!findings.begin(where)) return;
    constexpr int links = 5;
    constexpr float length = 1.2f;
    Playground ground(levelRestitution);
    const Vec3 hook{0, -12, 0}, half{0.5f * length, 0, 0};
    Prop* last = nullptr;
    for (int i = 0; i < links; ++i) {
        Prop& body = ground.drop(thing.mesh(), thing.kind, hook + half + 2 * float(i) * half);
        body.linkFriction = 0.1f;
        const bool linked = last ? createPropPairLink(ground.env(), *last, half, body, -half)
                                 : createPropAnchorLink(ground.env(), body, hook, -half);
        if (!linked) findings.text(where, "refused");
        last = &body;
    }
    for (const int steps : {20, 1500}) {
        ground.run(steps);
        std::vector<double> places;
        for (const Object& each : ground.things())
            places.insert(places.end(),
                          {each.prop.position.x, each.prop.position.y, each.prop.position.z});
        findings.numbers(where + " after " + std::to_string(steps) + " steps", places);
    }
}

} // namespace

void compareBodies(Findings& findings, int slice) {
    const Thing& thing = things[slice];
    for (const float bounce : {0.1f, 0.5f, 0.8f, 0.9f, 0.95f})
        compareDrops(findings, thing, bounce);
    compareSlides(findings, thing);
    comparePiles(findings, thing);
    compareChain(findings, thing);
}

} // namespace korvane
