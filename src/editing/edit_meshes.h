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
std::vector<SceneObject*> objectsOfBothLists();

// Refusals are those of `editEach`. A mesh without faces is refused too: nobody could see or click
// that object again.
Result<void> replaceMeshes(const std::vector<SceneObject*>& objects,
                           const std::function<Result<Object>(const Object&)>& make);

// In place. Not done without objects.
Result<void> changeMeshes(const std::vector<SceneObject*>& objects,
                          const std::function<void(Object&)>& change);

// For the two that follow, the solid of an object takes its new shape, or else the user is told.

// As `replaceMeshes`, for new shapes. One that is only bevelled still fits its neighbours.
Result<void> reshapeMeshes(const std::vector<SceneObject*>& objects,
                           const std::function<Result<Object>(const Object&)>& make,
                           bool isBevel = false);

// In place, by a change that only gives vertices other places.
void moveVertices(SceneObject& object, const std::function<void(Object&)>& move);

} // namespace korvane
