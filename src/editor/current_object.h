// The objects of the scene that the editor works on.
#pragma once

#include "scene/scene.h"

namespace korvane {

// The added objects in `addedObjectMode`, else the world objects.
ObjectList& editedObjects();

// Null when there is none, and while the numbers name plants.
SceneObject* currentObject();
SceneObject* secondObject();

// Lowers both numbers to the last of the objects or plants that are edited.
void clampObjectIndexes();

} // namespace korvane
