// The objects of the scene that the editor works on.
#pragma once

#include "scene/scene.h"

namespace korvane {

// The added objects in `addedObjectMode`, else the world objects.
ObjectList& editedObjects();

// Null when there is none.
SceneObject* currentObject();
SceneObject* secondObject();

} // namespace korvane
