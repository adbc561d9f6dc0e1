// Mesh work on many objects, on all cores. The functions that are handed in see nothing but their
// object, and may run on any thread.
#pragma once

#include <functional>
#include <vector>

#include "editing/edit_objects.h"

namespace korvane {

// For commands that pass over a multiple selection. Empty without a current object.
std::vector<SceneObject*> currentObjectAlone();

std::vector<SceneObject*> allObjectsOf(const ObjectList& list);

// Refusals are those of `editEach`. A mesh without faces is refused too: nobody could see or click
// that object again.
Result<void> replaceMeshes(const std::vector<SceneObject*>& objects,
                           const std::function<Result<Object>(const Object&)>& make);

// In place. Not done without objects.
Result<void> changeMeshes(const std::vector<SceneObject*>& objects,
                          const std::function<void(Object&)>& change);

// In place, by a change that only gives vertices other places. The solid of the object follows, or
// is forgotten.
void moveVertices(SceneObject& object, const std::function<void(Object&)>& move);

// For a mesh that has got another shape than a solid can follow to. The user is told.
void forgetSolid(SceneObject& object);

} // namespace korvane
