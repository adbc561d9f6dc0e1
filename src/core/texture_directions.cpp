#include "core/texture_directions.h"

#include "core/point3.h"

namespace korvane {

TextureDirections textureDirections(const TriangleCorners& corners,
                                    const std::array<Vec2, 3>& uvs) {
    const Point3 a = toPoint3(corners[0]);
    const Point3 toB = toPoint3(corners[1]) - a, toC = toPoint3(corners[2]) - a;
    const Point3 normal = crossPoint3(toB, toC);
    const Point3 acrossB = crossPoint3(normal, toB), acrossC = crossPoint3(toC, normal);
    const auto growth = [&](float Vec2::*axis) {
        return toVec3(normalizePoint3(acrossC * (double(uvs[1].*axis) - uvs[0].*axis) +
                                      acrossB * (double(uvs[2].*axis) - uvs[0].*axis)));
    };
    TextureDirections ways{growth(&Vec2::x), growth(&Vec2::y)};
    const Vec3 front = toVec3(normalizePoint3(normal));
    const auto isMissing = [](Vec3 way) { return !(dotVec3(way, way) > 0); };
    if (isMissing(ways.u) && isMissing(ways.v)) {
        // Neighbours must agree, too, where the whole mesh has no mapping.
        const Vec3 axis = std::abs(front.x) < 0.999f ? Vec3{1, 0, 0} : Vec3{0, 1, 0};
        ways.u = normalizeVec3(axis - front * dotVec3(axis, front));
    }
    if (isMissing(ways.u)) ways.u = crossVec3(ways.v, front);
    if (isMissing(ways.v)) ways.v = crossVec3(front, ways.u);
    return ways;
}

TextureDirections textureDirections(const Object& object, const Face& face,
                                    Vec3 Vertex::*position) {
    return textureDirections(
        cornersOfFace(object, face, position),
        {object.corner(face, 0).uv, object.corner(face, 1).uv, object.corner(face, 2).uv});
}

} // namespace korvane
