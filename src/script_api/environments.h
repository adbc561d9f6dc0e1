// The physics worlds of a play. Each belongs to a world object, with which its level moves.
#pragma once

#include <map>
#include <optional>
#include <utility>

#include "core/vertex_face_pool.h"
#include "physics/env_physic.h"
#include "scene/scene.h"

namespace korvane {

struct Environment {
    EnvPhysic physics;
    Object* mesh = nullptr; // the level, one of the instances; a void environment has none

    // The world object whose moves the level takes over, and where that was seen last. With
    // `followsKeys` the steps move the object along its keys, so that both stay together.
    int followedObject = -1;
    std::pair<Vec3, Vec3> followedPose;
    bool followsKeys = false;
    float keyTime = 0;

    float timeAccumulator = 0; // not yet stepped, in sixtieths of a second

    // Further instances, by the numbers of world objects and of clones. The first follow theirs.
    std::map<int, Object*> objectCopies, cloneCopies;
};

// For a unit of mass, and six times as strong as gravity. What is pushed harder is a kick.
constexpr float strongestDrive = 2;

struct Environments {
    ~Environments(); // takes the bodies from the added objects

    std::map<int, Environment> envPhysics;
    VertexFacePool fixedObjectPool; // in world coordinates
    bool approximationFlag = false;
};

// From now on the level stands where that world object does.
void followObject(Environment& environment, int worldObject);

// One step for each whole sixtieth of a second. Then the added objects that `objectPropIndex` gives
// to world object `owner` stand where their bodies are.
void advanceEnvironment(Environment& environment, int owner, float time);

// By the lines SLINK(vertices) and DLINK[object](vertices) of an added object's text. False when a
// line was skipped, for a vertex or a body that is not there.
bool linkAddedObject(Environment& environment, SceneObject& object, float friction);

} // namespace korvane
