#include "core/enclosure.h"

#include "core/point3.h"

namespace korvane {

// The areas of a closed mesh cancel each other; what is left is that of its openings.
bool enclosesSpace(const Object& object) {
    constexpr float largestOpenShare = 0.25f; // a cube without its lid has 0.2
    Vec3 open;
    float total = 0;
    for (const Face& face : object.faces) {
        const auto corner = [&](int k) { return object.corner(face, k).localPosition; };
        const Vec3 area = crossVec3(corner(1) - corner(0), corner(2) - corner(0));
        open += area;
        total += lengthVec3(area);
    }
    return lengthVec3(open) < largestOpenShare * total;
}

bool facesLookInwards(const Object& object) {
    if (object.faces.empty()) return false;
    const Point3 origin = toPoint3(object.corner(object.faces[0], 0).localPosition);
    double volume = 0;
    for (const Face& face : object.faces) {
        const auto corner = [&](int k) {
            return toPoint3(object.corner(face, k).localPosition) - origin;
        };
        volume += dotPoint3(corner(0), crossPoint3(corner(2), corner(1))) / 6;
    }
    return volume < 0;
}

} // namespace korvane
