#include "core/enclosure.h"

#include <cmath>

#include "core/object_kinds.h"
#include "core/point3.h"

namespace korvane {

namespace {

// The areas of a closed mesh cancel each other; what is left is that of its openings.
struct Areas {
    Vec3 open; // where the faces would look that close it
    float total = 0;
};

Areas areasOf(const Object& object) {
    Areas areas;
    for (const Face& face : object.faces) {
        const auto corner = [&](int k) { return object.corner(face, k).localPosition; };
        const Vec3 area = crossVec3(corner(1) - corner(0), corner(2) - corner(0));
        areas.open += area;
        areas.total += lengthVec3(area);
    }
    return areas;
}

} // namespace

// A sheet with two sides has no openings, and no volume.
bool enclosesSpace(const Object& object) {
    constexpr float largestOpenShare = 0.25f; // a cube without its lid has 0.2
    constexpr double thinnest = 1e-6;
    const auto [open, total] = areasOf(object);
    return lengthVec3(open) < largestOpenShare * total &&
           std::abs(volumeOf(object)) > thinnest * std::pow(double(total), 1.5);
}

double volumeOf(const Object& object) {
    if (object.faces.empty()) return 0;
    const Point3 origin = toPoint3(object.corner(object.faces[0], 0).localPosition);
    double volume = 0;
    for (const Face& face : object.faces) {
        const auto corner = [&](int k) {
            return toPoint3(object.corner(face, k).localPosition) - origin;
        };
        volume += dotPoint3(corner(0), crossPoint3(corner(2), corner(1))) / 6;
    }
    return volume;
}

bool facesLookInwards(const Object& object) { return volumeOf(object) < 0; }

bool showsItsInside(const Object& object, bool added) {
    return enclosesSpace(object) && facesLookInwards(object) == isSeenFromFront(object, added);
}

} // namespace korvane
