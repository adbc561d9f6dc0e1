// Draws the particles that a script or a game keeps in `particleEmitters`. Most simply, a picture
// of the lit scene has them itself:
//
//     SceneImage image = prepareLitPicture(scene, eye, direction);
//     image.withParticles = true;
//     drawLitPicture(std::move(image));
#pragma once

#include <functional>

#include "physics/particles.h"
#include "render/render_device.h"

namespace korvane {

// All, after what is opaque. Leaves blending off and the depth on.
void drawParticleEmitters(RenderDevice& device);

// Those that are at least as far away as `nearest`, and not as far as `farthest`. What is cut out
// comes with the farthest of all, which are drawn up to HUGE_VALF.
void drawParticlesBetween(RenderDevice& device, float nearest, float farthest,
                          const std::function<float(Vec3 place)>& distanceTo);

} // namespace korvane
