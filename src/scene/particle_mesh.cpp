#include "scene/particle_mesh.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "effects/builtin_scripts.h"
#include "render/container_effects.h"

namespace korvane {
namespace {

bool isImpostor(const Particle& particle) { return particle.kind == ParticleKind::impostor; }

bool areDrawnAlike(const Particle& a, const Particle& b) {
    return a.texture == b.texture && (a.kind == b.kind || (!isUpright(a) && !isUpright(b)));
}

// All four vertices lie on the particle. The effect moves each by its corner times its reach, to
// the left and up, while the texture begins at the upper left.
void writeQuad(VertexBufferContainer& mesh, int number, const Particle& particle) {
    constexpr Vec2 corners[]{{-1, -1}, {1, -1}, {1, 1}, {-1, 1}};
    const float w = particle.size[0];
    const bool upright = isUpright(particle);
    const float halfWidth = !upright ? w : isImpostor(particle) ? w / 2 : 2 * w / 3;
    const int v = 4 * number;
    for (int k = 0; k < 4; ++k) {
        const float reach = !upright ? -w : corners[k].y < 0 ? -2 * w : 0;
        setContainerVertexPosition(mesh, v + k, particle.position);
        setContainerVertexUV(mesh, v + k, corners[k]);
        setContainerVertexUV(mesh, v + k, {-halfWidth, reach}, 1);
        setContainerVertexColorRGBA(mesh, v + k, particle.colour.x, particle.colour.y,
                                    particle.colour.z, upright ? 1 : 0.3f);
    }
    for (int half = 0; half < 2; ++half)
        setContainerTriangle(mesh, 2 * number + half, v, v + half + 1, v + half + 2);
}

} // namespace

void buildStaticParticleMesh(ParticleEmitter& emitter) {
    std::vector<Particle>& particles = emitter.particles;
    if (particles.empty()) return;
    std::ranges::stable_sort(particles, std::greater(), [](const Particle& particle) {
        return std::pair(!isImpostor(particle), particle.texture);
    });
    emitter.hasImpostors = isImpostor(particles.back());

    auto mesh = std::make_shared<VertexBufferContainer>();
    const int count = int(particles.size());
    mesh->flags = 1 | withUv | withAlpha | withLightmapUv;
    createVertexBufferContainer(*mesh, 4 * count, 6 * count);
    mesh->drawnByParts = true;
    lockContainerVertices(*mesh);
    for (int i = 0; i < count; ++i) {
        writeQuad(*mesh, i, particles[i]);
        if (i == 0 || !areDrawnAlike(particles[i - 1], particles[i]))
            mesh->parts.push_back({.firstIndex = uint32_t(6 * i),
                                   .texture = particles[i].texture,
                                   .blendMode = emitter.drawGroup == 0 ? alphaPart : additivePart});
        mesh->parts.back().endIndex = uint32_t(6 * (i + 1));
    }
    unlockContainer(*mesh);
    emitter.staticMesh = std::move(mesh);
    emitter.effectHalf = &particleEffectHalf;
}

void freeParticleEmitters() {
    particleEmitters = {};
    particleEffect = particleEffectHalf = {};
}

bool createParticleEffects(RenderDevice& device) {
    for (const auto& [effect, script] : {std::pair{&particleEffect, &particleEffectScript()},
                                         {&particleEffectHalf, &halfParticleEffectScript()}}) {
        if (!loadContainerEffect(device, *effect, *script)) return false;
        effect->textureParamNames[textureRole] = "tex";
    }
    return true;
}

} // namespace korvane
