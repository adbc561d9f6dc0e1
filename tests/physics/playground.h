// An environment with what the tests put into it. The floor is at y = 0, and up is -y.
#pragma once

#include <gtest/gtest.h>

#include <deque>
#include <numbers>

#include "core/flip.h"
#include "core/object_geometry.h"
#include "modelling/primitives.h"
#include "physics/body_setup.h"
#include "physics/env_physic.h"
#include "platform/random.h"

namespace korvane {

constexpr float fallingGravity = 0.9f * 9.81f, stepTime = 0.035f;
constexpr float degree = std::numbers::pi_v<float> / 180;

struct Shape {
    const char* name;
    PropKind kind;
    Vec3 size;

    Object mesh() const {
        if (kind == propSphere) return *buildSphereZMesh(size.x / 2, 4);
        if (kind == propCylinderY) return *buildCylinderMesh(size.y, size.x / 2, 12);
        return buildBoxMesh(size.x, size.y, size.z);
    }
};

constexpr Shape cube{"cube", propBox, {1, 1, 1}};
constexpr Shape ball{"ball", propSphere, {1, 1, 1}};
constexpr Shape plank{"plank", propBox, {3, 0.2f, 1}};
constexpr Shape barrel{"barrel", propCylinderY, {1, 1.4f, 1}};
constexpr Shape meshCube{"mesh cube", propMesh, {1, 1, 1}};
constexpr Shape fullMeshCube{"full mesh cube", propFullMesh, {1, 1, 1}};

inline Object placed(Object mesh, Vec3 position, Vec3 rotation = {}) {
    mesh.position = position;
    mesh.rotation = rotation;
    return mesh;
}

struct Dice {
    RandomNumbers numbers;

    float between(float low, float high) {
        return low + (high - low) * float(numbers.next()) / 32767;
    }
    float within(float most) { return between(-most, most); }
    Vec3 anyRotation() { return {within(180), within(180), within(180)}; }
};

struct Playground {
    EnvPhysic env;
    std::deque<Object> objects;

    Object& addBlock(Vec3 size, Vec3 position) {
        return addInstanceToEnvPhysic(env, placed(buildBoxMesh(size.x, size.y, size.z), position));
    }
    Object& addFloor(float restitution = levelRestitution, float friction = levelFriction) {
        return addInstanceToEnvPhysic(env, placed(buildBoxMesh(200, 2, 200), {0, 1, 0}),
                                      restitution, friction);
    }
    void addTiledFloor() {
        Object grid = *buildGridMesh(12, 12, 12);
        if (grid.faces[0].normal.y > 0) flipObjectFaces(grid, true);
        addInstanceToEnvPhysic(env, std::move(grid));
    }
    void addRoom(float side) {
        addInstanceToEnvPhysic(env, placed(buildTexturedBoxMesh(side, 40, side), {0, -20, 0}));
    }

    Prop& add(Object mesh, PropKind kind) {
        Object& object = objects.emplace_back(std::move(mesh));
        EXPECT_TRUE(setUpProp(object, kind).ok());
        addPropToEnvPhysic(env, object.prop);
        return object.prop;
    }
    Prop& add(const Shape& shape, Vec3 position, Vec3 rotation = {}) {
        return add(placed(shape.mesh(), position, rotation), shape.kind);
    }

    void run(int steps) {
        for (int i = 0; i < steps; ++i) stepEnvPhysic(env);
    }
    bool allSleep() const {
        return std::ranges::all_of(objects,
                                   [](const Object& object) { return object.prop.resting; });
    }
    bool fallsAsleepWithin(int steps) {
        for (int i = 0; i < steps && !allSleep(); ++i) stepEnvPhysic(env);
        return allSleep();
    }
};

inline Prop& shoot(Prop& prop, Vec3 velocity) {
    wakeProp(prop);
    pushProp(prop, velocity * prop.mass, prop.position);
    return prop;
}

// Just fast enough not to count as calm.
inline Prop& letGo(Prop& prop) { return shoot(prop, {0, 0.11f, 0}); }

// As scripts start a body.
inline Prop& throwDown(Prop& prop) { return shoot(prop, {0, 9.81f, 0}); }

inline float lowestPoint(const Object& object) {
    if (object.prop.shapeType == PropShapeType::sphere)
        return object.prop.position.y + object.prop.radius;
    const Matrix4 matrix = getPropWorldMatrix(object.prop);
    float lowest = -Box3::far;
    for (const Vertex& vertex : object.vertices)
        lowest = std::max(lowest, transformPointMatrix4(vertex.localPosition, matrix).y);
    return lowest;
}

} // namespace korvane
