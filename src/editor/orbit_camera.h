// The camera of the 3D view circles what is being worked on.
#pragma once

#include "core/vector.h"

namespace korvane {

constexpr float nearestCamera = 1.5f; // for the user's hand

// Writes `editor.cameraEye` and `editor.cameraTarget` from the angles, the distance, the current
// item and the pan offset. An object number that names none becomes that of the first object.
void updateOrbitCamera();

// By the camera as it was updated last, whatever stands before the point.
bool isInPicture(Vec3 point);

} // namespace korvane
