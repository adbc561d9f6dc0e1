// What all commands share that meet an object with a skeleton or with pivot nodes.
#pragma once

#include "core/object_geometry.h"
#include "scene/scene.h"

namespace korvane {

// Null while added objects or plants are edited. The second also without a skeleton.
SceneObject* currentWorldObject();
SceneObject* currentFigure();

// Like `changeObject`, for a change of bones alone: the buffers of the mesh stay.
SceneObject& changeBones(SceneObject& object);

// Like `changeMesh`, before `transformMeshAndBones`.
SceneObject& changeMeshAndBones(SceneObject& object);

// Notes nothing for undo, so it may run on any thread.
void transformMeshAndBones(SceneObject& object, const Placement& change);
void transformObjectBones(SceneObject& object, const Matrix4& change);

// From the local space of one object to that of another.
Matrix4 matrixBetween(const Object& from, const Object& to);

// For a mesh that is about to replace that of the object: the bones stay where they are in the
// world, and vertices without weights take those of the nearest old one.
void carryBonesOver(SceneObject& object, Object& mesh);

// In place of the one it had; pivots stay. An object with bones is an exterior one.
void attachSkeleton(SceneObject& object, Skeleton skeleton);

} // namespace korvane
