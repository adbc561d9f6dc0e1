#include "core/object_planes.h"

#include "core/object_geometry.h"
#include "core/point3.h"

namespace korvane {
namespace {

// In double: far from the origin a mirror would leave its face.
float shifted(float distance, Vec3 normal, Vec3 by) {
    return float(distance + dotPoint3(toPoint3(normal), toPoint3(by)));
}

} // namespace

Vec4 planeInWorld(const Object& object, Vec4 plane) {
    const Vec3 normal =
        transformDirectionMatrix4(normalOf(plane), composePlacement(object).normals);
    return {normal.x, normal.y, normal.z, shifted(plane.w, normal, -object.position)};
}

Vec4 planeOnObject(const Object& object, Vec4 worldPlane) {
    const Vec3 normal = normalOf(worldPlane);
    const Vec3 turned =
        transformDirectionMatrix4(normal, setMatrix4Transposed(composePlacement(object).normals));
    return {turned.x, turned.y, turned.z, shifted(worldPlane.w, normal, object.position)};
}

} // namespace korvane
