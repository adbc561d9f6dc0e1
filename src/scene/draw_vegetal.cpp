#include "scene/draw_vegetal.h"

#include <algorithm>

#include "effects/builtin_scripts.h"
#include "render/container_effects.h"
#include "render/draw_container.h"
#include "render/object_containers.h"
#include "render/render_modes.h"
#include "render/shared_effects.h"
#include "scene/vegetals.h"

namespace korvane {

struct VegetalBuffers {
    std::vector<VertexBufferContainer> levels; // one without vertices for an empty level
};

namespace {

constexpr int leastOpacity = 150; // of a leaf, up to 255

enum VegetalEffect { branchEffect, leafEffect, swayingEffects };

const VertexBufferContainer& findVegetalEffect(Scene& scene, int number) {
    VertexBufferContainer& found = scene.vegetalEffects[number];
    // The log tells the reason, and plants are drawn plainly.
    static_cast<void>(
        loadContainerEffect(*scene.renderDevice, found, vegetalEffectScripts()[number]));
    return found;
}

std::shared_ptr<VegetalBuffers> buildBuffers(Scene& scene, const VegetalGeometry& form,
                                             int leaves) {
    auto buffers = std::make_shared<VegetalBuffers>();
    buffers->levels.resize(form.levels.size());
    for (int level = 0; level < int(form.levels.size()); ++level) {
        if (form.levels[level].faces.empty()) continue;
        VertexBufferContainer& container = buffers->levels[level];
        const uint32_t weights = form.isSwaying ? uint32_t(skinned) : 0;
        buildContainerFromObject(container, 1 | withUv | withNormal | uvFromVertices | weights,
                                 form.levels[level]);
        const int effect = level < leaves ? branchEffect : leafEffect;
        borrowSharedEffect(
            container, findVegetalEffect(scene, form.isSwaying ? swayingEffects + effect : effect));
    }
    return buffers;
}

} // namespace

void setVegetalEffectParams(Scene& scene, const Vegetal& vegetal, const VegetalGeometry& form,
                            Vec3 camera, Vec3 light, Vec3 ambient, Vec3 colour) {
    RenderDevice& device = *scene.renderDevice;
    const VegetalParams& params = vegetal.params;
    const int leaves = firstLeafLevel(vegetal);
    if (!form.buffers) form.buffers = buildBuffers(scene, form, leaves);
    const int depth = int(form.levels.size()) - 1;
    Matrix4 distorted;
    rotateMatrix4EulerDegrees(distorted, vegetal.distortAngles);
    distorted = distorted * Matrix4{device.d3dDevice->transform(TS_WORLD)};

    // Should the effect be refused, plants are plain, not clad in what was drawn before.
    setRenderMode(device, stageUntextured);
    setRenderMode(device, blendAlpha);
    setRenderMode(device, alphaTestReference(leastOpacity));
    setRenderMode(device, alphaTestGreater);
    for (int level = firstOwnLevel(vegetal); level <= depth; ++level) {
        VertexBufferContainer& container = form.buffers->levels[level];
        if (container.vertexCount == 0) continue;
        setRenderMode(device, level < leaves ? alphaTestOff : alphaTestOn);
        const size_t textures = std::min<size_t>(level, params.textures.size() - 1);
        const int relief = params.bumps[textures] + textureSlots::bumpMaps;
        setContainerEffectTexture(container, "Bump", reliefOrFlat(device, relief));
        setContainerEffectTexture(container, "Tex", params.textures[textures]);
        setContainerEffectVector3(container, "Camera", camera);
        setContainerEffectVector3(container, "Light", light);
        setContainerEffectVector3(container, "Color", colour);
        setContainerEffectVector3(container, "Ambient", ambient);
        setContainerEffectViewProj(container, "VIEWPROJ");
        setContainerEffectWorld(container, "WORLD");
        setContainerEffectMatrix(container, "DISTORT", distorted);
        device.currentContainer = &container;
        drawCurrentContainer(device);
    }
    setRenderMode(device, alphaTestOff);
}

void setVegetalEffectDefaults(Scene& scene, const Vegetal& vegetal, const VegetalGeometry& form,
                              Vec3 camera, Vec3 light) {
    setVegetalEffectParams(scene, vegetal, form, camera, light, {0.2f, 0.2f, 0.2f}, {1, 1, 1});
}

void freeVegetalLevels(Scene& scene, Vegetal& vegetal) {
    for (auto* form : {&vegetal.full, &vegetal.sparse}) {
        if (!*form) continue;
        const VegetalGeometry& old = **form;
        if (!old.buffers) old.buffers = buildBuffers(scene, old, firstLeafLevel(vegetal));
        auto rest = std::make_shared<VegetalGeometry>();
        rest->levels.resize(old.levels.size());
        rest->boundsMin = old.boundsMin;
        rest->boundsMax = old.boundsMax;
        rest->isSwaying = old.isSwaying;
        rest->buffers = old.buffers;
        *form = std::move(rest);
    }
}

} // namespace korvane
