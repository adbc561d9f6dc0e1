// A fixed mesh that bodies collide with, and the preparation of all meshes that take part in
// collisions.
#pragma once

#include "core/box.h"
#include "core/edge_set.h"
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
    Box bounds;     // there
    float restitution = 0;
    float friction = 0;
};

// `depth` is that of the face tree.
void initEnvInstance(PhysicInstance& instance, Object& object, int depth, float restitution,
                     float friction);

// How far the present step takes a point that is fixed to it, and is here now.
Vec3 wayOfPoint(const PhysicInstance& instance, Vec3 point);

void placeInstance(PhysicInstance& instance, const Matrix4& matrix);

// After the object has moved.
void updateInstanceTransform(PhysicInstance& instance);

// Each edge of the mesh, but not the reverse of an earlier one, so that an edge between two faces
// is tested once. Doubled vertices count as one.
std::vector<EdgeEntry> prepareCollisionMesh(const Object& object);

// --- For programs on the engine. The modeller calls none of these. ---

// As initEnvInstance, with a tree whose groups know their outlines, for shadows.
void initLightingInstance(PhysicInstance& instance, Object& object, int depth, float restitution,
                          float friction);

} // namespace korvane
