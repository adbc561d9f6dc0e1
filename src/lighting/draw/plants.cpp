#include "lighting/draw/plants.h"

#include "core/light.h"
#include "core/matrix_builders.h"
#include "lighting/light_slots.h"
#include "render/render_modes.h"
#include "render/transforms.h"
#include "scene/draw_vegetal.h"

namespace korvane {
namespace {

// The effects of plants take one light: the sun, or a lamp that is brighter there.
PlantLight brightestLight(const Scene& scene, Vec3 place) {
    constexpr float farAway = 1000;
    const auto brightness = [](Vec3 colour) { return std::max({colour.x, colour.y, colour.z}); };
    PlantLight best{place - normalizeVec3(scene.dayLightDirection) * farAway,
                    rgbOf(scene.dayLightColor), rgbOf(scene.ambientColor)};
    for (const Light& light : scene.lights) {
        const Vec3 colour = computeLightFalloff(light, place, light.position - place);
        if (brightness(colour) > brightness(best.colour))
            best.from = light.position, best.colour = colour;
    }
    return best;
}

} // namespace

void drawPlant(Scene& scene, const Vegetal& plant, Vec3 eye, const PlantLight& light) {
    constexpr float farAway = 15;
    const bool isFar = lengthVec3(eye - plant.position) >= farAway;
    const auto& form = isFar ? plant.sparse : plant.full;
    if (!form) return;
    Matrix4 placement;
    translateMatrix4(placement, plant.position);
    setWorldMatrix(*scene.renderDevice, placement);
    setVegetalEffectParams(scene, plant, *form, eye, light.from, light.ambient, light.colour);
    setRenderMode(*scene.renderDevice, blendOff);
}

void placePlants(SceneImage& image) {
    for (const Vegetal& plant : image.scene.vegetals)
        image.figures.push_back({plant.position, [&plant](const SceneImage& shown) {
                                     if (shown.drawingReflection) return;
                                     drawPlant(shown.scene, plant, shown.eye,
                                               brightestLight(shown.scene, plant.position));
                                     setBaseState(shown);
                                 }});
}

} // namespace korvane
