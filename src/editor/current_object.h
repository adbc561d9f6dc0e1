// The objects of the scene that the editor works on.
#pragma once

#include "scene/scene.h"

namespace korvane {

// The added objects in `addedObjectMode`, else the world objects.
ObjectList& editedObjects();

// Null when there is none, and while the numbers name plants.
SceneObject* currentObject();
SceneObject* secondObject();

// Of the objects or plants that are edited.
int selectableCount();

// Lowers both numbers to the last of them.
void clampObjectIndexes();

// --- For programs on the engine. The modeller calls none of these. ---

// Clears the marks of its vertices, and the tags and groups of its faces; transparent faces stay
// so. Null for a number that names no object of the edited list.
SceneObject* clearObjectVertexFaceMarks(int number);

} // namespace korvane
