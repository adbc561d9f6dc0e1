// Which world object a place belongs to. Lights, added objects and the eye each have a rule of
// their own. All need `buildWorldObjectLinks` to be up to date, and answer `noCell` when there is
// none.
#pragma once

#include "scene/scene.h"

namespace korvane {

constexpr int noCell = -1;

// The first room that holds the light, else an exterior that holds it and borders on a room, else
// the object whose position is nearest.
int findLightCellFirstFit(const Scene& scene, Vec3 light);

// Not only in its box, which reaches beyond the walls of a turned room.
bool isLightInRoom(const Scene& scene, const Object& cell, Vec3 light);

// The first cell that holds the position, else the nearest.
int findAddedObjectCell(const Scene& scene, Vec3 position);

// Rooms first, then the exteriors with some air above them, then what lies over the point.
int findCellAtPoint(const Scene& scene, Vec3 point);

// The room whose walls surround the point, else the one under it, unless a roof lies between, else
// an exterior. Never an object with a skeleton.
int findCameraCell(const Scene& scene, Vec3 viewpoint);

// --- For programs on the engine. The modeller calls none of these. ---

// The smallest room that holds the light, else the nearest object. Without need of the links.
int findLightCell(const Scene& scene, Vec3 light);

} // namespace korvane
