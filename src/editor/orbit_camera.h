// The camera of the 3D view circles what is being worked on.
#pragma once

#include "core/vector.h"

namespace korvane {

// How near the user's hand brings the camera to the current item: nearer to a small object.
float nearestCamera();

// What is drawn at the same size before all objects shrinks by this in front of a small one. 1 from
// as far as the camera stands before the others, and in a play.
float closeUpScale();

// Writes `editor.cameraEye` and `editor.cameraTarget` from the angles, the distance, the current
// item and the pan offset. An object number that names none becomes that of the first object.
void updateOrbitCamera();

// Turns the camera so that it looks back along this way from its target. Seen from straight above
// or below, the scene stays turned as it was.
void turnOrbitCamera(Vec3 toEye);

// After a way over the top, a drag upwards would lead down. The camera stays where it is.
void endOrbitOverTheTop();

// Another object is current now, but the view stands still until the multiple selection ends.
void keepViewForPicks();

// It stands there, and goes on circling the current item from that place.
void moveOrbitCamera(Vec3 eye, Vec3 target);

// For the next picture, also of a play: where the keys lead the camera, it stays on their way. The
// added objects on which a script has set it come last.
void placeCamera();

// By the camera as it was updated last, whatever stands before the point.
bool isInPicture(Vec3 point);

} // namespace korvane
