#include "lighting/day_light.h"

#include <algorithm>

#include "core/matrix_builders.h"
#include "core/object_geometry.h"
#include "lighting/light_volumes.h"

namespace korvane {
namespace {

// For a plant of the usual size.
constexpr float usualPlantSize = 5;
constexpr float lightDistance = 20, shadowLength = 20;
constexpr float halfSideOfCrown = 3, halfSideOfPlant = 3.5f;

constexpr uint8_t halfCovered = 128;

bool isPointInVegetalShadow(const Scene& scene, const Vegetal& plant, Vec3 point) {
    const int side = plant.shadowMapSize;
    const float reach = shadowLength * std::max(1.0f, plant.params.size / usualPlantSize);
    if (side == 0 || !(lengthVec3(point - plant.position) < reach)) return false;

    const auto [light, corner, alongU, alongV] = findVegetalShadowQuad(scene, plant);
    const Vec3 normal = crossVec3(alongU, alongV);
    const float share = dotVec3(corner - light, normal) / dotVec3(point - light, normal);
    if (!(share > 0 && share < 1)) return false;
    const Vec3 crossing = light - corner + (point - light) * share;
    const float column = side * dotVec3(crossing, alongU) / dotVec3(alongU, alongU);
    const float row = side * dotVec3(crossing, alongV) / dotVec3(alongV, alongV);
    return column >= 0 && column < side && row >= 0 && row < side &&
           plant.shadowMap[int(row) * side + int(column)] > halfCovered;
}

} // namespace

VegetalShadowQuad findVegetalShadowQuad(const Scene& scene, const Vegetal& plant) {
    const bool isWholePlant = scene.treeShadows;
    const float scale = plant.params.size / usualPlantSize;
    const float halfSide = scale * (isWholePlant ? halfSideOfPlant : halfSideOfCrown);
    const Vec3 direction = normalizeVec3(scene.dayLightDirection);
    const Vec3 up = computeBasisAxis(direction, 0) * halfSide;
    const Vec3 across = computeBasisAxis(direction, 1) * halfSide;
    Vec3 centre = plant.position;
    if (!isWholePlant && plant.full)
        centre.y += (plant.full->boundsMin.y + plant.full->boundsMax.y) / 2;
    return {.light = centre - direction * (lightDistance * scale),
            .corner = isWholePlant ? centre - across : centre - across - up,
            .alongU = up * 2,
            .alongV = across * 2};
}

bool isPointLit(Scene& scene, Vec3 point) {
    if (scene.worldObjects.empty()) return true;
    if (!scene.dayLightState) {
        for (const auto& object : scene.worldObjects) {
            computeObjectWorldGeometry(*object);
            measureWorldBox(*object);
        }
        scene.dayLightState = std::make_shared<ShadowBspSet>(
            buildDaylightVolume(scene, collectWorldOccluders(scene)));
    }
    return isPointLitByShadowBsp(*scene.dayLightState, toPoint3(point)) &&
           std::none_of(scene.vegetals.begin(), scene.vegetals.end(), [&](const Vegetal& plant) {
               return isPointInVegetalShadow(scene, plant, point);
           });
}

} // namespace korvane
