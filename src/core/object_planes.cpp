#include "core/object_planes.h"

#include "core/object_geometry.h"

namespace korvane {
namespace {

Vec3 normalOf(Vec4 plane) { return {plane.x, plane.y, plane.z}; }

} // namespace

Vec4 planeInWorld(const Object& object, Vec4 plane) {
    const Vec3 normal =
        transformDirectionMatrix4(normalOf(plane), composePlacement(object).normals);
    return {normal.x, normal.y, normal.z, plane.w - dotVec3(normal, object.position)};
}

Vec4 planeOnObject(const Object& object, Vec4 worldPlane) {
    const Vec3 normal = normalOf(worldPlane);
    const Vec3 turned =
        transformDirectionMatrix4(normal, setMatrix4Transposed(composePlacement(object).normals));
    return {turned.x, turned.y, turned.z, worldPlane.w + dotVec3(normal, object.position)};
}

} // namespace korvane
