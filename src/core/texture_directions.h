// How a texture lies on a face, and the one frame of all relief.
//
// A bump map holds heights, and white is highest. Its slopes count along the ways in which u and v
// of the texture grow on the face, whatever the mapping, and whichever side of the face is seen.
// With these ways and the normal towards the eye, the surface at a texel looks to
//
//     normal - u * (rise along u) - v * (rise along v)
//
// and all that shades a bump asks here for them: lightmaps, lamps, carried lights, the shift of
// displacement mapping and the ray caster. Normal maps and the maps of the way to the light keep x
// and y with the other sign, both of them.
#pragma once

#include "core/triangle.h"

namespace korvane {

struct TextureDirections {
    Vec3 u, v; // unit vectors in the plane of the face
};

// Where a coordinate stays the same over the whole face, its way stands across the other.
TextureDirections textureDirections(const TriangleCorners& corners, const std::array<Vec2, 3>& uvs);
TextureDirections textureDirections(const Object& object, const Face& face,
                                    Vec3 Vertex::*position = &Vertex::localPosition);

} // namespace korvane
