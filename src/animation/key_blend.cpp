#include "animation/key_blend.h"

#include <algorithm>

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

PlacementKey keyWithRotation(Vec3 position, Quaternion orientation, Vec3 rotation) {
    const auto [w, x, y, z] = eulerDegreesToQuaternion(rotation);
    return {position, rotation, multiplyQuaternion(orientation, {w, -x, -y, -z})};
}

bool keysRestAt(const ObjectKeys& keys, Vec3 position, Vec3 rotation) {
    return std::ranges::all_of(keys.keys, [&](const PlacementKey& key) {
        return key.position == position && key.rotation == rotation &&
               key.orientation == Quaternion();
    });
}

} // namespace korvane
