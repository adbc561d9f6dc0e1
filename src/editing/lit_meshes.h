// What the lit view draws of an object, after an edit of its mesh. A world object is to be lit anew
// by the user, but must not jump meanwhile. An added object takes its light as it is drawn, so it
// shows its new mesh at once.
#pragma once

#include "scene/scene.h"

namespace korvane {

// After an edit that has moved the corners by this matrix, and the object the other way.
void letLightingFollowPivot(SceneObject& object, const Matrix4& change);

// With each edit of the mesh.
void forgetLitShape(SceneObject& object);

// Builds the buffers that a lit scene lacks.
void completeLitBuffers();

} // namespace korvane
