#include "ray_caster/shading.h"

#include <algorithm>

#include "core/light.h"
#include "core/precision.h"
#include "core/selection.h"
#include "lighting/light_slots.h"
#include "scene/environment_maps.h"

namespace korvane {
namespace {

constexpr float mirrorRayLength = 10, dayLightRayLength = 50;
constexpr float highlightStrength = 0.1f;

Vec3 reflected(Vec3 direction, Vec3 normal) {
    return normalizeVec3(direction - 2 * dotVec3(normal, direction) * normal);
}

// As the dome of a play has it: the zenith lies at +z of the cross.
TracedColour colourOfSky(const PixelImage* sky, Vec3 direction) {
    if (!sky) return {};
    const auto [r, g, b] = lookupEnvironmentCross(*sky, {-direction.x, -direction.z, -direction.y});
    return {r, g, b};
}

struct LightSum {
    Vec3 diffuse{}, highlight{};
};

Vec3 dayLightOn(const Scene& scene, Vec3 normal) {
    return rgbOf(scene.dayLightColor) * std::max(0.0f, -dotVec3(normal, scene.dayLightDirection));
}

LightSum sumLights(const RayCastScene& prepared, const LightsOfObjects& lights, const SceneHit& hit,
                   Vec3 normal, Vec3 sight) {
    const Scene& scene = *prepared.scene;
    LightSum sum{rgbOf(scene.ambientColor)};
    if (!lights[hit.object]) return {sum.diffuse + dayLightOn(scene, normal)};

    // Far from the origin, rounding puts the wall of the next room a little before the one that was
    // hit.
    const float clearance = precision.weldEpsilon + lengthVec3(hit.point) * 4e-6f;
    const auto addUnlessShaded = [&](LightSum share, Vec3 toLight, Vec3 end) {
        if (share.diffuse == Vec3{} && share.highlight == Vec3{}) return;
        if (isSegmentOccluded(prepared, hit.point + toLight * clearance, end, hit)) return;
        sum.diffuse += share.diffuse;
        sum.highlight += share.highlight;
    };
    for (const int32_t number : *lights[hit.object]) {
        if (number == dayLight) {
            const Vec3 toSun = normalizeVec3(-scene.dayLightDirection);
            addUnlessShaded({dayLightOn(scene, normal)}, toSun,
                            hit.point + toSun * dayLightRayLength);
        } else if (number >= 0) {
            const Light& light = scene.lights[number];
            const Vec3 toLight = normalizeVec3(light.position - hit.point);
            addUnlessShaded({computeLightFalloff(light, hit.point, normal),
                             computeHighlight(light, reflected(-toLight, normal), sight)},
                            toLight, light.position);
        }
    }
    return sum;
}

// `viewer` is where the ray began; highlights go by the `sight` of the camera, also in a mirror.
TracedColour shade(const RayCastScene& scene, const LightsOfObjects& lights, const SceneHit& hit,
                   Vec3 viewer, Vec3 sight, RayKind kind) {
    const HitSurface surface = surfaceOfHit(scene, hit);
    const TextureSample texel = sampleTexture(*scene.scene, surface.texture, surface.uv);
    const TracedColour shine = sampleEnvironmentTexture(scene, hit, surface, viewer);
    const LightSum sum = sumLights(scene, lights, hit, bumpedNormal(*scene.scene, surface), sight);

    TracedColour colour;
    for (int k = 0; k < 3; ++k) {
        const int own = std::min(texel.colour[k] + shine[k], 255);
        const float light = std::max(0.0f, std::min(1.0f, sum.diffuse[k]));
        colour[k] =
            int(float(own) * light) + int(float(own + 255) * sum.highlight[k] * highlightStrength);
    }

    // A mirror shows as far as its texture is clear.
    const bool mirrors = surface.object.hasMirrors && isTransparent(surface.face);
    if (kind == RayKind::mirror || !mirrors || texel.alpha == 255) return colour;
    const Vec3 end = hit.point + reflected(sight, surface.normal) * mirrorRayLength;
    TracedColour image{};
    if (const auto next = intersectRayWithScene(scene, hit.point, end, RayKind::mirror))
        image = shade(scene, lights, *next, hit.point, sight, RayKind::mirror);
    for (int k = 0; k < 3; ++k)
        colour[k] = (colour[k] * texel.alpha + image[k] * (255 - texel.alpha)) / 255;
    return colour;
}

} // namespace

TracedColour traceRay(const RayCastScene& scene, const LightsOfObjects& lights,
                      const PixelImage* sky, Vec3 eye, Vec3 direction) {
    const auto hit =
        intersectRayWithScene(scene, eye, eye + direction * cameraRayLength, RayKind::camera);
    if (!hit) return colourOfSky(sky, direction);
    return shade(scene, lights, *hit, eye, direction, RayKind::camera);
}

TracedColour traceColorRay(const RayCastScene& scene, const PixelImage* sky, Vec3 eye,
                           Vec3 direction) {
    const auto hit =
        intersectRayWithScene(scene, eye, eye + direction * cameraRayLength, RayKind::camera);
    if (!hit) return colourOfSky(sky, direction);
    const HitSurface surface = surfaceOfHit(scene, *hit);
    return sampleTexture(*scene.scene, surface.texture, surface.uv).colour;
}

} // namespace korvane
