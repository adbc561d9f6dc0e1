#include "lighting/dark_faces.h"

#include <algorithm>
#include <span>

#include "core/light.h"
#include "core/object_kinds.h"
#include "core/triangle.h"
#include "lighting/light_slots.h"
#include "lighting/lightmaps.h"

namespace korvane {
namespace {

constexpr float noticeable = 0.05f, bright = 0.25f; // 1 is white
constexpr float spread = 1;                         // of the places that are asked on a face
constexpr float lift = 1e-3f;

// Where the lamp lights it most, and as much around that as fits on the face.
std::array<Vec3, 3> placesNear(const TriangleCorners& corners, Vec3 lamp) {
    CornerWeights weights = weightsInTriangle(corners, lamp);
    for (float& weight : weights) weight = std::max(weight, 0.05f);
    const Vec3 middle = mixCorners(weights, corners) / (weights[0] + weights[1] + weights[2]);
    std::array<Vec3, 3> places;
    for (int k = 0; k < 3; ++k) {
        const Vec3 way = corners[k] - middle;
        places[k] = middle + way * std::min(0.9f, spread / std::max(lengthVec3(way), lift));
    }
    return places;
}

} // namespace

bool isDarkBesideLamp(const Scene& scene, const SceneShadows& shadows, const Object& object,
                      int lamp) {
    const bool isRoom = object.attribute == kindInterior;
    const auto isLitBy = [&](int light, Vec3 place, Vec3 normal, float least, float height) {
        const Incidence incidence = incidenceOf(scene, light, toPoint3(place));
        return brightnessOf(incidence.colour) * dotVec3(incidence.way, normal) > least &&
               isPointLitByShadowBsp(shadows.of(light), toPoint3(place + normal * height));
    };
    return std::ranges::any_of(object.faces, [&](const Face& face) {
        const TriangleCorners corners = cornersOfFace(object, face);
        const Vec3 front = crossVec3(corners[2] - corners[0], corners[1] - corners[0]);
        const Vec3 normal = normalizeVec3(isRoom ? front : -front);
        return std::ranges::all_of(
            placesNear(corners, scene.lights[lamp].position), [&](Vec3 place) {
                // Under the surface of a body, so that what lies flat on it hides it.
                return isLitBy(lamp, place, normal, bright, isRoom ? lift : -lift) &&
                       std::ranges::none_of(
                           std::span(object.lightIndices).first(lightSlotCount), [&](int light) {
                               return light != noLight &&
                                      isLitBy(light, place, normal, noticeable, lift);
                           });
            });
    });
}

} // namespace korvane
