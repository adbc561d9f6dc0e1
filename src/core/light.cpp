#include "core/light.h"

#include <algorithm>

namespace korvane {

Vec3 computeLightFalloff(const Light& light, Vec3 point, Vec3 normal) {
    normal = normalizeVec3(normal);
    const Vec3 way = light.position - point;
    const float distance = lengthVec3(way);
    if (distance > light.range) return {};

    // A point in the light itself is lit from straight above.
    const float facing = distance > 0 ? dotVec3(way / distance, normal) : dotVec3(normal, normal);
    if (facing < 0) return {};
    return light.colour * (facing / std::max(distance * light.attenuation, 0.00001f));
}

Vec3 computeHighlight(const Light& light, Vec3 reflected, Vec3 sight) {
    const float gleam = std::max(0.0f, -dotVec3(sight, reflected));
    const float square = gleam * gleam, fourth = square * square;
    return light.colour * (fourth * fourth);
}

} // namespace korvane
