#include "physics/triangle_contacts.h"

#include <algorithm>

#include "physics/clipped_polygon.h"

namespace korvane {
namespace {

// Whether the foot of the point lies in the triangle. The rim counts, a little generously, so
// that nothing slips between two neighbours.
bool liesOver(const PhysicFace& face, Vec3 point) {
    constexpr float rim = 1e-6f;
    for (int k = 0; k < 3; ++k) {
        const Vec3 from = face.corners[k], edge = face.corners[(k + 1) % 3] - from;
        if (dotVec3(crossVec3(point - from, edge), face.normal) < -rim * dotVec3(edge, edge))
            return false;
    }
    return true;
}

// The shortest way from the rim of the triangle to the point.
Vec3 offsetFromRim(const PhysicFace& face, Vec3 point) {
    Vec3 shortest = point - face.corners[0];
    for (int k = 0; k < 3; ++k) {
        const Vec3 from = face.corners[k], edge = face.corners[(k + 1) % 3] - from;
        const float along = dotVec3(point - from, edge) / dotVec3(edge, edge);
        const Vec3 offset = point - from - edge * std::clamp(along, 0.0f, 1.0f);
        if (dotVec3(offset, offset) < dotVec3(shortest, shortest)) shortest = offset;
    }
    return shortest;
}

} // namespace

std::optional<PhysicContact> testSphereTriangle(const PhysicFace& face, Vec3 centre, float radius,
                                                float margin) {
    float distance = heightAbove(face, centre);
    if (!(distance > 0 && distance < radius + margin)) return std::nullopt;
    Vec3 normal = face.normal;
    if (!liesOver(face, centre)) {
        const Vec3 offset = offsetFromRim(face, centre);
        distance = lengthVec3(offset);
        if (!(distance > 0 && distance < radius + margin)) return std::nullopt;
        normal = offset / distance;
    }
    return PhysicContact{centre - normal * radius, normal, radius - distance};
}

std::optional<BoxOverlap> overlapBoxTriangle(const PhysicFace& face, const PropTreeNode& box,
                                             float margin) {
    constexpr float nearlyAcross = 0.3f, clearly = 0.25f;
    // By which a sliding body sinks in. Else what lies flat on the ground would meet the hidden
    // side of its next piece.
    constexpr float sunk = 0.05f, nearlyUpright = 0.8f, flat = 0.1f;
    const float height = heightAbove(face, box.centre);
    if (!(height > 0 && height < extentAlong(box, face.normal, margin))) return std::nullopt;
    const float behindPlane = extentAlong(box, face.normal) - height;
    BoxOverlap least{face.normal, behindPlane};
    for (int k = 0; k < 3; ++k) {
        const auto along = [&](int corner) {
            return dotVec3(box.axes[k], face.corners[corner] - box.centre);
        };
        const auto [low, high] = std::minmax({along(0), along(1), along(2)});
        const float half = box.halfExtents[k];
        const float overlap = std::min(half - low, high + half);
        const float slant = std::abs(dotVec3(box.axes[k], face.normal));
        const Vec3 away = low + high < 0 ? box.axes[k] : -box.axes[k];
        const bool liesFlat = slant < flat && away.y < -nearlyUpright;
        const float passable = std::min(liesFlat ? sunk : margin, half);
        if (overlap < (slant < nearlyAcross ? passable : -margin)) return std::nullopt;
        if (overlap < least.depth) least = {away, overlap};
    }
    // A box that reaches far behind the plane and hardly into the triangle leans over its rim, and
    // slides off along its own face.
    const bool leansOverRim = behindPlane > clearly * leastHalfExtent(box) + margin &&
                              least.depth < clearly * behindPlane &&
                              dotVec3(least.normal, face.normal) > nearlyAcross;
    if (!leansOverRim) least.normal = face.normal;
    return least;
}

void testBoxTriangle(const PhysicFace& face, const PropTreeNode& box, float margin,
                     PhysicContacts& contacts) {
    const auto overlap = overlapBoxTriangle(face, box, margin);
    if (!overlap) return;
    const auto corner = [&](int k) { return toBoxAxes(box, face.corners[k] - box.centre); };
    ClippedPolygon piece{corner(0), corner(1), corner(2)};
    piece.keepWithin<0>(box.halfExtents[0] + margin);
    piece.keepWithin<1>(box.halfExtents[1] + margin);
    piece.keepWithin<2>(box.halfExtents[2] + margin);
    for (const Vec3 point : piece.corners())
        contacts.push_back({box.centre + fromBoxAxes(box, point), overlap->normal, overlap->depth});
}

std::optional<PhysicContact> testEdgeTriangle(const PhysicFace& face, Vec3 a, Vec3 b,
                                              float margin) {
    const float heightA = heightAbove(face, a), heightB = heightAbove(face, b);
    // All edges of a thin mesh may stay within the margin, and then one that enters the face holds
    // it.
    const auto crosses = [&](float height) { return (heightA < height) != (heightB < height); };
    if (!crosses(margin) && !crosses(0)) return std::nullopt;
    // An edge that stays within the margin touches with its lower end.
    const float along = std::clamp(heightA / (heightA - heightB), 0.0f, 1.0f);
    const Vec3 point = a + (b - a) * along;
    if (!liesOver(face, point)) return std::nullopt;
    return PhysicContact{point, face.normal, -std::min(heightA, heightB)};
}

} // namespace korvane
