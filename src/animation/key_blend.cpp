#include "animation/key_blend.h"

#include <algorithm>
#include <cmath>

namespace korvane {
namespace {

// In this form equal keys give exactly themselves, so what stands still does not tremble.
template <class Value>
Value between(Value from, Value to, float f) {
    return from + (to - from) * f;
}

} // namespace

PlacementKey blendKeys(const PlacementKey& from, const PlacementKey& to, float f) {
    return {between(from.position, to.position, f), between(from.rotation, to.rotation, f),
            from.orientation == to.orientation
                ? from.orientation
                : slerpQuaternion(from.orientation, to.orientation, f)};
}

CameraKey blendKeys(const CameraKey& from, const CameraKey& to, float f) {
    return {between(from.eye, to.eye, f), between(from.target, to.target, f),
            between(from.offset, to.offset, f), between(from.distance, to.distance, f)};
}

Placement placementOfKey(const PlacementKey& key) {
    Placement placement;
    rotateMatrix4EulerDegrees(placement.normals, key.rotation);
    rotateMatrix4ByQuaternion(placement.normals, key.orientation);
    placement.positions = placement.normals;
    translateMatrix4(placement.positions, key.position);
    return placement;
}

void placeByKey(Object& object, const PlacementKey& key) {
    object.position = key.position;
    object.rotation = key.rotation;
    const Placement placement = placementOfKey(key);
    object.worldMatrix = placement.positions;
    object.rotationMatrix = placement.normals;
    object.matrixMode = key.orientation == Quaternion() ? 0 : placedByWorldMatrix;
}

bool standsAt(const Object& object, const PlacementKey& key) {
    return object.position == key.position && object.rotation == key.rotation;
}

void turnByKey(Object& object, const std::vector<PlacementKey>& keys, size_t number) {
    object.matrixMode = 0;
    if (number < keys.size() && standsAt(object, keys[number])) placeByKey(object, keys[number]);
}

PlacementKey keyWithRotation(Vec3 position, Quaternion orientation, Vec3 rotation) {
    const auto [w, x, y, z] = eulerDegreesToQuaternion(rotation);
    return {position, rotation, multiplyQuaternion(orientation, {w, -x, -y, -z})};
}

// Each candidate is the result times four times one of its components; the longest is most exact.
Quaternion quaternionOfMatrix4(const Matrix4& m) {
    const float wx = m(1, 2) - m(2, 1), wy = m(2, 0) - m(0, 2), wz = m(0, 1) - m(1, 0);
    const float xy = m(0, 1) + m(1, 0), xz = m(0, 2) + m(2, 0), yz = m(1, 2) + m(2, 1);
    const Quaternion candidates[]{{1 + m(0, 0) + m(1, 1) + m(2, 2), wx, wy, wz},
                                  {wx, 1 + m(0, 0) - m(1, 1) - m(2, 2), xy, xz},
                                  {wy, xy, 1 - m(0, 0) + m(1, 1) - m(2, 2), yz},
                                  {wz, xz, yz, 1 - m(0, 0) - m(1, 1) + m(2, 2)}};
    const Quaternion longest = std::ranges::max(candidates, {}, lengthQuaternion);
    return 1 / lengthQuaternion(longest) * longest;
}

// Turned by 90 degrees about y, an object has the same axis for x and z: z takes what x leaves.
Vec3 eulerDegreesOfMatrix4(const Matrix4& m) {
    constexpr float degrees = 57.29578f;
    const float x = std::atan2(-m(1, 2), m(2, 2)), sine = std::sin(x), cosine = std::cos(x);
    return Vec3{x, std::atan2(m(0, 2), std::hypot(m(0, 0), m(0, 1))),
                std::atan2(cosine * m(1, 0) + sine * m(2, 0), cosine * m(1, 1) + sine * m(2, 1))} *
           degrees;
}

Vec3 anglesBeside(Vec3 others, const Matrix4& turn) {
    const auto unwound = [others](Vec3 angles) {
        for (int axis = 0; axis < 3; ++axis)
            angles[axis] += 360 * std::round((others[axis] - angles[axis]) / 360);
        return angles;
    };
    const Vec3 angles = eulerDegreesOfMatrix4(turn);
    const Vec3 near = unwound(angles);
    const Vec3 flipped = unwound({angles.x + 180, 180 - angles.y, angles.z + 180});
    return lengthVec3(flipped - others) < lengthVec3(near - others) ? flipped : near;
}

bool keysRestAt(const ObjectKeys& keys, Vec3 position, Vec3 rotation) {
    return std::ranges::all_of(keys.keys, [&](const PlacementKey& key) {
        return key.position == position && key.rotation == rotation &&
               key.orientation == Quaternion();
    });
}

} // namespace korvane
