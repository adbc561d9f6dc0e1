// The faces of an object as they throw shadows: gathered into small flat convex groups, which do
// not depend on the light.
#pragma once

#include "core/object.h"
#include "core/point3.h"

namespace korvane {

struct OccluderPolygonGroup {
    std::vector<Point3> corners; // in the world, wound like a face of this normal
    Point3 normal;               // of the side that is seen
};

// With `isInsideOut` the side that is seen is the back of the stored faces. Faces without an area
// are left out.
std::vector<OccluderPolygonGroup>
collectObjectFacesForLight(const Object& object, const Matrix4& placement, bool isInsideOut);

// Occluders and receivers must be placed alike, or a face would shade its own edge far from the
// origin.
constexpr Point3 transformPoint3(Point3 p, const Matrix4& m) {
    return {p.x * m(0, 0) + p.y * m(1, 0) + p.z * m(2, 0) + m(3, 0),
            p.x * m(0, 1) + p.y * m(1, 1) + p.z * m(2, 1) + m(3, 1),
            p.x * m(0, 2) + p.y * m(1, 2) + p.z * m(2, 2) + m(3, 2)};
}

} // namespace korvane
