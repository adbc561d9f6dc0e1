// The blended faces of a room or an exterior that has a plane are a mirror. They are marked in the
// stencil, the mark is emptied, and what lies before the plane is drawn into it, turned over.
// Without a stencil they are blended faces like any other.
#pragma once

#include "core/object_kinds.h"
#include "lighting/draw/scene_image.h"

namespace korvane {

inline bool hasMirror(const Object& cell) {
    return cell.planeCount > 0 &&
           (cell.attribute == kindInterior || cell.attribute == kindExterior);
}

// Of rooms, after their opaque faces: each shows the rooms and plain objects near it and the halos
// of the lights, with its own faces over them.
void drawRoomMirrors(const SceneImage& image);

// Of exteriors, before all else. All show the plane of the first one in view. When the first gives
// true, `baseMatrix` is that mirror and the picture begins behind it: draw the scene, and end with
// the second.
bool renderReflectionPass(const SceneImage& image);
void renderReflectiveSurfaces(const SceneImage& image);

} // namespace korvane
