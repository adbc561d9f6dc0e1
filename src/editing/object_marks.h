// Takes from a mesh what selections and earlier operations have left on it.
#pragma once

#include "scene/scene.h"

namespace korvane {

// Tags and groups, and also the mark that makes a face transparent.
void clearFaceMarks(Object& object);

// Of an object of the edited list; transparent faces stay so. Null for a number that names none.
SceneObject* clearObjectVertexFaceMarks(int number);

} // namespace korvane
