// Lays a texture on a mesh by its shape. The selected faces are mapped, or all when none is, and
// nothing is selected afterwards. Where faces that share a vertex want different places of the
// texture, the vertex gets copies at the end of the list.
#pragma once

#include "core/object.h"

namespace korvane {

// Of the faces. Writing can be read from there, in a room as on a body.
enum class SeenSide { front, back };

// Once around the vertical axis; the height counts as an angle, or from the lowest to the highest
// vertex.
void applySphericalMapping(Object& object, SeenSide seen = SeenSide::front);
void applyCylindricalMapping(Object& object, SeenSide seen = SeenSide::front);

// Each face along the axis to which it is nearest, over the box of the mapped faces.
void applyBoundedPlanarMapping(Object& object);

// Front and back of a figure side by side in one texture, seen along its thinnest axis.
void applyCharacterMapping(Object& object);

// Each flat region fills the texture along one of its edges. A region that lies behind none of its
// edges, such as a star, keeps its coordinates.
void applyPlanarMapping(Object& object);

// The same, and the picture hangs upright on each wall as it stands in the world.
void applyPicturesToWalls(Object& object, SeenSide seen);

// Each flat patch of the whole object gets a square place of its own in one texture, larger patches
// a larger one. The same object gets the same places again, so that what was painted still fits.
void applyPaintingMapping(Object& object);

struct AutomaticMapping {
    float scale = 0.5f;         // textures a unit
    float levelFrom = 0.99f;    // a face whose normal has more y than this is mapped from above
    bool obeysSelection = true; // else all faces are mapped, and the selection stays
};

// Each face as seen from the front, so that the texture has one size everywhere. Floors go by their
// place in the world, and fit those of other objects.
void applyAutomaticMapping(Object& object, const AutomaticMapping& options);

void scaleVertexUVs(Object& object, float u, float v);

} // namespace korvane
