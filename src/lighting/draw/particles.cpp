#include "lighting/draw/particles.h"

#include <algorithm>
#include <span>
#include <utility>

#include "core/matrix_builders.h"
#include "effects/builtin_scripts.h"
#include "lighting/draw/scene_image.h"
#include "render/container_effects.h"
#include "render/primitives.h"
#include "render/render_modes.h"
#include "render/screen_projection.h"
#include "render/textures.h"
#include "render/transforms.h"
#include "scene/particle_mesh.h"

namespace korvane {
namespace {

// Blades of grass are cut out and hide what is behind them, panes too. All else that is frozen is
// drawn at once.
size_t layerOfStaticMesh(const ParticleEmitter& emitter,
                         const std::function<size_t(Vec3)>& layerAt) {
    if (emitter.hasImpostors) return 0;
    Vec3 sum;
    for (const Particle& particle : emitter.particles) sum += particle.position;
    return layerAt(sum / float(emitter.particles.size()));
}

void drawStaticParticles(RenderDevice& device, const ParticleEmitter& emitter) {
    constexpr int leastOpacityOfGrass = 128;
    constexpr float scale = 0.625f;
    // The log tells the reason of a refusal.
    if (!loadContainerEffect(device, particleEffect, particleEffectScript())) return;
    particleEffect.textureParamNames[textureRole] = "tex";

    const Matrix4& view = device.viewMatrix;
    const Vec3 toCamera{-view(0, 2), -view(1, 2), -view(2, 2)};
    setContainerEffectVector3(particleEffect, "tangent", computeBasisAxis(toCamera, 1));
    setContainerEffectVector3(particleEffect, "binormal", computeBasisAxis(toCamera, 0));
    setContainerEffectWorld(particleEffect, "WORLD");
    setContainerEffectViewProj(particleEffect, "VIEWPROJ");
    setContainerEffectScalar(particleEffect, "scale", scale);

    setRenderMode(device, partsAll); // they come between panes
    // Blades of grass are cut out and hide each other; all else is seen through.
    setRenderMode(device, emitter.hasImpostors ? depthOn : depthReadOnly);
    setRenderMode(device, alphaTestReference(leastOpacityOfGrass));
    setRenderMode(device, alphaTestGreater);
    setRenderMode(device, emitter.hasImpostors ? alphaTestOn : alphaTestOff);
    const int textureBase = std::exchange(device.partTextureBase, 0);
    device.effectSourceOverride = &particleEffect;
    drawContainer(device, emitter.staticMesh.get());
    device.effectSourceOverride = nullptr;
    device.partTextureBase = textureBase;
    setRenderMode(device, alphaTestOff);
}

// Of a quad that stands a little before its particle, so that what it sits on does not cut it.
float depthBefore(const RenderDevice& device, float distance) {
    const float nearer = std::max(distance - 0.25f, device.nearPlane);
    const Vec4 projected = projectPointMatrix4({0, 0, nearer, 1}, device.projectionMatrix);
    return std::max(projected.z / projected.w, 0.0f);
}

// The first particle chooses for all: each with its own texture, or one texture that glows.
void drawMovingParticles(RenderDevice& device, const Particle& first,
                         std::span<const Particle* const> particles) {
    const bool glows = first.kind != ParticleKind::falling && first.kind != ParticleKind::impostor;
    const float unit = pixelsOfUnit(device);
    const ScreenProjection toScreen(device);
    setRenderMode(device, glows ? blendAdditive : blendAlpha);
    setRenderMode(device, quadBatchOpen);
    setTextureStage0(device, first.texture);
    for (const Particle* const each : particles) {
        const Particle& particle = *each;
        const auto at = toScreen(particle.position);
        if (!at || !(at->distance > device.nearPlane)) continue;
        if (!glows && particle.texture != device.stage0Texture)
            setTextureStage0(device, particle.texture);
        const float s = unit * particle.size[0] / at->distance;
        const bool stands = !glows && particle.kind == ParticleKind::impostor;
        const auto [red, green, blue] = particle.colour;
        drawScreenQuadUV(device, depthBefore(device, at->distance),
                         stands ? ScreenRect{at->x - s / 2, at->y - 2 * s, s, 2 * s}
                                : ScreenRect{at->x - s, at->y - s, 2 * s, 2 * s},
                         {red, green, blue, stands ? 1 : 0.3f});
    }
    flushQuadBatch(device);
    setRenderMode(device, quadBatchClosed);
}

} // namespace

ParticleLayers::ParticleLayers(const std::function<size_t(Vec3)>& layerAt) {
    for (const bool firstGroup : {true, false})
        for (const auto& emitter : particleEmitters) {
            if (!emitter || (emitter->drawGroup == 0) != firstGroup || emitter->particles.empty())
                continue;
            if (emitter->staticMesh)
                partIn(layerOfStaticMesh(*emitter, layerAt), *emitter);
            else
                for (const Particle& particle : emitter->particles)
                    partIn(layerAt(particle.position), *emitter).particles.push_back(&particle);
        }
}

ParticleLayers::Part& ParticleLayers::partIn(size_t layer, const ParticleEmitter& emitter) {
    if (layer >= layers_.size()) layers_.resize(layer + 1);
    std::vector<Part>& parts = layers_[layer];
    if (parts.empty() || parts.back().emitter != &emitter) parts.push_back({&emitter});
    return parts.back();
}

void ParticleLayers::draw(RenderDevice& device, size_t layer) const {
    if (layer >= layers_.size() || layers_[layer].empty()) return;
    setWorldMatrix(device, {});
    for (const auto& [emitter, particles] : layers_[layer]) {
        setRenderMode(device, cullCounterClockwise);
        setRenderMode(device, depthOn);
        if (emitter->drawGroup == 0) setRenderMode(device, depthReadOnly);
        if (emitter->staticMesh)
            drawStaticParticles(device, *emitter);
        else
            drawMovingParticles(device, emitter->particles.front(), particles);
    }
    setRenderMode(device, blendOff);
    setRenderMode(device, depthOn);
}

void drawParticleEmitters(RenderDevice& device) {
    ParticleLayers([](Vec3) { return 0; }).draw(device, 0);
}

} // namespace korvane
