// The colour that is seen along a ray of the camera. Directions have length 1. `sky` is the cross
// of the environment, or null for black.
#pragma once

#include "formats/images/pixel_image.h"
#include "ray_caster/cell_lights.h"
#include "ray_caster/surface.h"

namespace korvane {

constexpr float cameraRayLength = 100;

// With lights, shadows, highlights and one reflection.
TracedColour traceRay(const RayCastScene& scene, const LightsOfObjects& lights,
                      const PixelImage* sky, Vec3 eye, Vec3 direction);

// The bare texture.
TracedColour traceColorRay(const RayCastScene& scene, const PixelImage* sky, Vec3 eye,
                           Vec3 direction);

} // namespace korvane
