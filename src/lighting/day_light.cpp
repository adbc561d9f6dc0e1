#include "lighting/day_light.h"

#include <algorithm>
#include <cmath>

#include "core/box.h"
#include "core/matrix_builders.h"
#include "core/object_geometry.h"
#include "lighting/light_volumes.h"

namespace korvane {
namespace {

constexpr uint8_t halfCovered = 128;

// What the sun sees: the crown, and for the whole plant also its foot.
Box boxOfVegetal(const Scene& scene, const Vegetal& plant) {
    Box box{plant.full->boundsMin, plant.full->boundsMax};
    if (scene.treeShadows) {
        const float radius = 2 * plant.params.size * plant.params.strength;
        box.include({-radius, 0, -radius});
        box.include({radius, 0, radius});
    }
    return box;
}

bool isPointInVegetalShadow(const Scene& scene, const Vegetal& plant, Vec3 point) {
    const int side = plant.shadowMapSize;
    if (side == 0 || !plant.full) return false;
    const auto [low, high] = boxOfVegetal(scene, plant);
    const Vec3 way = point - plant.position - (low + high) / 2;
    const Vec3 aside = crossVec3(way, normalizeVec3(scene.dayLightDirection));
    if (4 * dotVec3(aside, aside) > dotVec3(high - low, high - low)) return false;

    const auto [x, y, z] =
        transformPointMatrix4(point - plant.position, toVegetalShadowMap(scene, plant));
    return x >= 0 && x < 1 && y >= 0 && y < 1 && z > 0 &&
           plant.shadowMap[int(y * float(side)) * side + int(x * float(side))] > halfCovered;
}

} // namespace

Matrix4 toVegetalShadowMap(const Scene& scene, const Vegetal& plant) {
    Matrix4 toMap = buildViewMatrix4({}, scene.dayLightDirection, 0);
    const Box box = boxOfVegetal(scene, plant);
    const Vec3 middle = transformPointMatrix4((box.low + box.high) / 2, toMap);
    Vec3 half;
    for (int axis = 0; axis < 3; ++axis)
        for (int k = 0; k < 3; ++k)
            half[k] += std::abs(toMap(axis, k)) * (box.high[axis] - box.low[axis]) / 2;
    translateMatrix4(toMap, half - middle);
    scaleMatrix4(toMap, {0.5f / half.x, 0.5f / half.y, 1});
    return toMap;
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
