// A fixed mesh that bodies collide with, and the preparation of all meshes that take part in
// collisions.
#pragma once

#include "modelling/face_kd_tree.h"

namespace korvane {

struct PhysicInstance {
    Object* object = nullptr;
    std::unique_ptr<Object> ownedObject; // the same, when an environment holds the instance
    PropTreeNode localBox;               // around it, in its own frame
    // The object's pose at the start and at the end of the present step, in between it moves.
    Vec3 previousPosition, previousRotation;
    Vec3 position, rotation;
    FaceKdTree faceTree;
    Matrix4 matrix; // places the object in the world
    float restitution = 0;
    float friction = 0;
};

// `depth` is that of the face tree. The lighting walks its meshes by flat groups of faces.
void initEnvInstance(PhysicInstance& instance, Object& object, int depth, float restitution,
                     float friction);
void initLightingInstance(PhysicInstance& instance, Object& object, float restitution,
                          float friction, int depth);

// After the object has moved.
void updateInstanceTransform(PhysicInstance& instance);

// Gives every face its `collisionRadius`, lists the edges of the mesh in `collisionEdges`, and
// notes in the `neighbours` of each face which edges it owns (1) and which another face does (0),
// so that a shared edge is tested once. Doubled vertices count as one.
void prepareCollisionMesh(Object& object);

} // namespace korvane
