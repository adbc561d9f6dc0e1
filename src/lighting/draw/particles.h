// Draws the particles that a script or a game keeps in `particleEmitters`. Most simply, a picture
// of the lit scene has them itself:
//
//     SceneImage image = prepareLitPicture(scene, eye, direction);
//     image.withParticles = true;
//     drawLitPicture(std::move(image));
#pragma once

#include <functional>
#include <vector>

#include "physics/particles.h"
#include "render/render_device.h"

namespace korvane {

// All, after what is opaque. Leaves blending off and the depth on.
void drawParticleEmitters(RenderDevice& device);

// The same in layers, between which others draw. What is cut out comes with the first, layer 0. The
// particles must stay as they are meanwhile.
class ParticleLayers {
public:
    ParticleLayers() = default; // without any
    explicit ParticleLayers(const std::function<size_t(Vec3 place)>& layerAt);

    void draw(RenderDevice& device, size_t layer) const;

private:
    struct Part {
        const ParticleEmitter* emitter;
        std::vector<const Particle*> particles{}; // none of a frozen emitter
    };
    Part& partIn(size_t layer, const ParticleEmitter& emitter);

    std::vector<std::vector<Part>> layers_;
};

} // namespace korvane
