// Draws the particles that a script or a game keeps in `particleEmitters`. Most simply, a picture
// of the lit scene has them itself:
//
//     SceneImage image = prepareLitPicture(scene, eye, direction);
//     image.withParticles = true;
//     drawLitPicture(std::move(image));
#pragma once

#include <algorithm>
#include <cmath>

#include "physics/particles.h"
#include "render/render_device.h"

namespace korvane {

// After what is opaque. Only the particles between two distances from the eye, which by default are
// all. Leaves blending off and the depth on.
void drawParticleEmitters(RenderDevice& device, float nearest = 0, float farthest = HUGE_VALF);

// Beside panes that are drawn from far to near.
class ParticlesAmongPanes {
public:
    explicit ParticlesAmongPanes(RenderDevice& device) : device_(device) {}

    // Before the pane at this distance.
    void drawBeyond(float distance) {
        if (distance < farthest_) drawParticleEmitters(device_, distance, farthest_);
        farthest_ = std::min(distance, farthest_);
    }

    void drawRest() { drawBeyond(0); }

private:
    RenderDevice& device_;
    float farthest_ = HUGE_VALF;
};

} // namespace korvane
