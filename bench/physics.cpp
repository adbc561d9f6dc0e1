// Tumbled cubes fall into a room, beside Bullet. A row is the first 100 steps, on one core.
#include "compare.h"

#include <btBulletDynamicsCommon.h>

#include <chrono>
#include <cstdio>
#include <deque>

#include "core/flip.h"
#include "core/object_geometry.h"
#include "core/triangle.h"
#include "modelling/primitives.h"
#include "physics/body_setup.h"
#include "physics/env_physic.h"
#include "platform/random.h"

using namespace korvane;
using namespace korvane::bench;

namespace {

constexpr int steps = 100;
constexpr float stepLength = 0.035f, startSpeed = 9.81f;

struct Drop {
    float side = 0; // of the room
    std::vector<Object> level;
    std::vector<Object> cubes;

    bool holds(float x, float y, float z) const {
        return std::abs(x) < side / 2 && std::abs(z) < side / 2 && y < 0;
    }
};

// With `floorCells`, a floor of twice their square in faces covers that of the room.
Drop makeDrop(int cubes, int perRow, int floorCells) {
    constexpr float spacing = 2, height = 60;
    Drop drop;
    drop.side = spacing * float(perRow) + 1;
    drop.level.push_back(buildTexturedBoxMesh(drop.side, height, drop.side));
    drop.level.back().position.y = -height / 2 + (floorCells ? 1 : 0);
    if (floorCells) {
        drop.level.push_back(*buildGridMesh(float(floorCells), float(floorCells), floorCells));
        if (drop.level.back().faces[0].normal.y > 0) flipObjectFaces(drop.level.back(), true);
    }
    for (Object& mesh : drop.level) computeObjectWorldGeometry(mesh);
    RandomNumbers random;
    const auto angle = [&] { return float(random.next() % 360); };
    const auto place = [&](int i) { return spacing * (float(i % perRow) - float(perRow - 1) / 2); };
    for (int i = 0; i < cubes; ++i) {
        Object& cube = drop.cubes.emplace_back(buildBoxMesh(1, 1, 1));
        cube.position = {place(i), -spacing * float(1 + i / (perRow * perRow)), place(i / perRow)};
        cube.rotation = {angle(), angle(), angle()};
    }
    return drop;
}

// Both worlds are built once; `play` puts the cubes back and counts those that leave the room.
struct OurWorld {
    explicit OurWorld(Drop& scene) : drop(scene) {
        for (const Object& mesh : drop.level) addInstanceToEnvPhysic(env, duplicateObject(mesh));
        for (Object& cube : drop.cubes)
            if (setUpProp(cube, propBox)) addPropToEnvPhysic(env, cube.prop);
    }

    int play() {
        for (Object& cube : drop.cubes) {
            Prop& prop = cube.prop;
            resetPropMotion(prop);
            prop.position = cube.position;
            prop.orientation = eulerDegreesToQuaternion(cube.rotation);
            pushProp(prop, {0, startSpeed * prop.mass, 0}, prop.position);
        }
        for (PhysicBody& body : env.bodies) placeBody(body, env.collisionMargin);
        for (int i = 0; i < steps; ++i) stepEnvPhysic(env);
        int lost = 0;
        for (const Object& cube : drop.cubes)
            lost += !drop.holds(cube.prop.position.x, cube.prop.position.y, cube.prop.position.z);
        return lost;
    }

    Drop& drop;
    EnvPhysic env;
};

btVector3 toBullet(Vec3 v) { return {v.x, v.y, v.z}; }

struct BulletWorld {
    explicit BulletWorld(const Drop& scene) : drop(scene) {
        for (const Object& mesh : drop.level) {
            for (const Face& face : mesh.faces) {
                const auto [a, b, c] = cornersOfFace(mesh, face);
                triangles.addTriangle(toBullet(a), toBullet(b), toBullet(c));
            }
        }
        levelShape = std::make_unique<btBvhTriangleMeshShape>(&triangles, true);
        world.setGravity({0, 0.9f * 9.81f, 0});
        add(0, *levelShape);
        for (size_t i = 0; i < drop.cubes.size(); ++i) add(10, cubeShape);
    }

    // It multiplies the coefficients of both parties.
    void add(float mass, btCollisionShape& shape) {
        btVector3 inertia(0, 0, 0);
        if (mass > 0) shape.calculateLocalInertia(mass, inertia);
        btRigidBody& body = bodies.emplace_back(mass, nullptr, &shape, inertia);
        body.setFriction(mass > 0 ? 0.95f : 0.32f);
        body.setRestitution(mass > 0 ? 0.5f : 0.4f);
        world.addRigidBody(&body);
    }

    int play(int subSteps) {
        for (size_t i = 0; i < drop.cubes.size(); ++i) {
            const Quaternion q = eulerDegreesToQuaternion(drop.cubes[i].rotation);
            btRigidBody& body = bodies[i + 1];
            body.setCenterOfMassTransform(
                btTransform({q.x, q.y, q.z, q.w}, toBullet(drop.cubes[i].position)));
            body.setLinearVelocity({0, startSpeed, 0});
            body.setAngularVelocity({0, 0, 0});
            body.activate();
        }
        for (int i = 0; i < steps * subSteps; ++i)
            world.stepSimulation(stepLength / float(subSteps), 0);
        int lost = 0;
        for (const btRigidBody& body : bodies) {
            const btVector3 at = body.getCenterOfMassPosition();
            lost += !body.isStaticObject() && !drop.holds(at.x(), at.y(), at.z());
        }
        return lost;
    }

    const Drop& drop;
    btTriangleMesh triangles;
    std::unique_ptr<btBvhTriangleMeshShape> levelShape;
    btBoxShape cubeShape{{0.5f, 0.5f, 0.5f}};
    std::deque<btRigidBody> bodies;
    btDefaultCollisionConfiguration configuration;
    btCollisionDispatcher dispatcher{&configuration};
    btDbvtBroadphase broadPhase;
    btSequentialImpulseConstraintSolver solver;
    btDiscreteDynamicsWorld world{&dispatcher, &broadPhase, &solver, &configuration};
};

void compareDrop(const std::string& what, Drop drop) {
    OurWorld ours(drop);
    BulletWorld theirs(drop);
    const auto start = std::chrono::steady_clock::now();
    const int lostByBullet = theirs.play(2);
    const std::chrono::duration<double, std::milli> usual =
        std::chrono::steady_clock::now() - start;
    char note[160];
    std::snprintf(note, sizeof note,
                  "10 sub-steps each, we lose %d cubes; Bullet at its usual 2: %.0f ms, loses %d",
                  ours.play(), usual.count(), lostByBullet);
    compare(
        what + ", 100 steps", "Bullet", [&] { keep(ours.play()); }, [&] { keep(theirs.play(10)); },
        note);
}

void measureSleep() {
    Drop drop = makeDrop(64, 3, 0);
    OurWorld ours(drop);
    ours.play();
    for (int i = 0; i < 10 * steps; ++i) stepEnvPhysic(ours.env);
    measure("64 sleeping cubes, 100 steps", [&] {
        for (int i = 0; i < steps; ++i) stepEnvPhysic(ours.env);
    });
}

const Group physics("physics", [] {
    compareDrop("64 cubes", makeDrop(64, 3, 0));
    compareDrop("64 cubes on 20,000 faces", makeDrop(64, 3, 100));
    compareDrop("1,000 cubes", makeDrop(1000, 10, 0));
    measureSleep();
});

} // namespace
