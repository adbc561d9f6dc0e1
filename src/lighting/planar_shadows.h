// Throws textured polygons from a point of light onto the flat patches of a world object, and
// gathers what lands there as a mesh to be laid over it. Nothing shades them on their way.
#pragma once

#include <span>

#include "modelling/polygon_clipping.h"
#include "render/render_device.h"

namespace korvane {

// In the world.
struct PlanarCaster {
    Vec3 light{};
    std::vector<CsgPolygon> polygons{};
    int texture = 0;
};

enum class OverlayKind {
    // The texture of the caster, on all patches that look at the light.
    picture,
    // The texture of the patch, with that of the caster as the second. Not where light grazes.
    shadow,
};

// In the space of the receiver, with the faces towards its side that is seen. Null when nothing
// lands on it. Its `worldBox` must be up to date. Needs no 3D device.
std::unique_ptr<VertexBufferContainer> buildPlanarOverlay(const Object& receiver,
                                                          std::span<const PlanarCaster> casters,
                                                          OverlayKind kind,
                                                          Vec3 colour = {1, 1, 1});

} // namespace korvane
