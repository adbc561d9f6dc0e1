#include "physics/pair_contacts.h"

#include <algorithm>
#include <limits>
#include <optional>
#include <span>

#include "core/matrix_builders.h"
#include "physics/clipped_polygon.h"
#include "physics/triangle_contacts.h"

namespace korvane {
namespace {

// Lets a test that was run from the other side speak for this one.
void mirror(PhysicContacts& contacts, size_t first) {
    for (PhysicContact& contact : std::span(contacts).subspan(first))
        contact.normal = -contact.normal;
}

void testSphereSpherePair(const Prop& a, const Prop& b, float margin, PhysicContacts& contacts) {
    const Vec3 apart = a.position - b.position;
    const float distance = lengthVec3(apart), depth = a.radius + b.radius - distance;
    if (!(depth > -margin)) return;
    const Vec3 normal = distance > 0 ? apart / distance : referenceUpVector;
    contacts.push_back({a.position - normal * a.radius, normal, depth});
}

void testSphereBoxPair(const Prop& sphere, const PropTreeNode& box, float margin,
                       PhysicContacts& contacts) {
    const Vec3 centre = toBoxAxes(box, sphere.position - box.centre);
    Vec3 nearest;
    for (int k = 0; k < 3; ++k)
        nearest[k] = std::clamp(centre[k], -box.halfExtents[k], box.halfExtents[k]);
    float distance = lengthVec3(centre - nearest);
    if (!(distance < sphere.radius + 2 * margin)) return;
    Vec3 normal;
    if (distance > 0) {
        normal = fromBoxAxes(box, (centre - nearest) / distance);
    } else { // inside: out through the nearest face
        distance = std::numeric_limits<float>::lowest();
        for (int k = 0; k < 3; ++k) {
            const float outside = std::abs(centre[k]) - box.halfExtents[k];
            if (outside <= distance) continue;
            distance = outside;
            normal = centre[k] < 0 ? -box.axes[k] : box.axes[k];
        }
    }
    contacts.push_back({box.centre + fromBoxAxes(box, nearest), normal, sphere.radius - distance});
}

struct BoxFace {
    bool isOfFirst;
    int axis;
    bool isPassed = false; // only strips along two edges meet, which hold nothing
};

// The face, of either box, across which they overlap least. Nothing when one separates them.
std::optional<BoxFace> findFaceOfLeastOverlap(const PropTreeNode& a, const PropTreeNode& b,
                                              float margin) {
    constexpr float tie = 1e-4f; // so that the choice does not flicker between equal faces
    // By the margins, and by what neighbours are pressed into each other, a stone that falls out of
    // a wall would stand on the edge of the next one.
    const float strip = 6 * margin;
    const Vec3 apart = b.centre - a.centre;
    BoxFace best{true, 0};
    bool isPassed = false;
    float least = std::numeric_limits<float>::max();
    for (const bool isOfFirst : {true, false}) {
        const PropTreeNode &own = isOfFirst ? a : b, &other = isOfFirst ? b : a;
        int strips = 0;
        for (int k = 0; k < 3; ++k) {
            const float half = own.halfExtents[k] + margin;
            const float otherHalf = extentAlong(other, own.axes[k], margin);
            const float overlap = half + otherHalf - std::abs(dotVec3(own.axes[k], apart));
            if (!(overlap >= 0)) return std::nullopt;
            // A thin or a small body may lie on as little.
            if (overlap < std::min({strip, half / 4, otherHalf / 4})) isPassed |= ++strips == 2;
            if (overlap < least - tie) {
                least = overlap;
                best = {isOfFirst, k};
            }
        }
    }
    best.isPassed = isPassed;
    return best;
}

// Pushes `box` off a face of `base`, where its own most opposed face lies behind that one.
void clipAgainstFace(const PropTreeNode& box, const PropTreeNode& base, int axis, float margin,
                     PhysicContacts& contacts) {
    const int u = (axis + 1) % 3, v = (axis + 2) % 3;
    const Vec3 apart = box.centre - base.centre;
    const Vec3 normal = dotVec3(base.axes[axis], apart) < 0 ? -base.axes[axis] : base.axes[axis];
    const PropTreeNode frame{base.centre, {base.axes[u], base.axes[v], normal}, {}};

    std::array<Vec3, 3> halves;
    int opposed = 0;
    for (int k = 0; k < 3; ++k) {
        halves[k] = toBoxAxes(frame, box.axes[k]);
        if (std::abs(halves[k].z) > std::abs(halves[opposed].z)) opposed = k;
    }
    for (int k = 0; k < 3; ++k) halves[k] *= box.halfExtents[k] + margin;
    const Vec3 middle =
        toBoxAxes(frame, apart) + (halves[opposed].z > 0 ? -halves[opposed] : halves[opposed]);
    const Vec3 s = halves[(opposed + 1) % 3], t = halves[(opposed + 2) % 3];

    ClippedPolygon face{middle + s + t, middle - s + t, middle - s - t, middle + s - t};
    face.keepWithin<0>(base.halfExtents[u] + margin);
    face.keepWithin<1>(base.halfExtents[v] + margin);
    for (const Vec3 point : face.corners())
        if (const float behind = base.halfExtents[axis] + margin - point.z; behind >= 0)
            contacts.push_back(
                {base.centre + fromBoxAxes(frame, point), normal, behind - 2 * margin});
}

void testBoxNodePair(const PropTreeNode& a, const PropTreeNode& b, float margin,
                     PhysicContacts& contacts) {
    const auto face = findFaceOfLeastOverlap(a, b, margin);
    if (!face || face->isPassed) return;
    if (!face->isOfFirst) return clipAgainstFace(a, b, face->axis, margin, contacts);
    const size_t first = contacts.size();
    clipAgainstFace(b, a, face->axis, margin, contacts);
    mirror(contacts, first);
}

// The edges of `a` against the faces of `b`, in the frame of `b`.
void testEdgesAgainstFaces(const PhysicBody& a, const PhysicBody& b, float margin,
                           PhysicContacts& contacts) {
    // An edge that ends deeper has not come through this face; it passes the face's plane.
    const float deepest = std::min(leastHalfExtent(a.box), leastHalfExtent(b.box)) / 2;
    const PropMesh &edges = *a.prop->meshObject, &faces = *b.prop->meshObject;
    Matrix4 toB = getPropRotationMatrix(*a.prop);
    translateMatrix4(toB, a.prop->position - b.prop->position);
    toB = toB * setMatrix4Transposed(getPropRotationMatrix(*b.prop));

    for (const EdgeEntry& edge : edges.edges) {
        const Vec3 from = transformPointMatrix4(edges.positions[edge.a], toB);
        const Vec3 to = transformPointMatrix4(edges.positions[edge.b], toB);
        Box3 around;
        around.include(toPoint3(from), margin);
        around.include(toPoint3(to), margin);
        faces.faceTree.visitTouching(around, [&](uint32_t face) {
            const auto contact = testEdgeTriangle(faces.faces[face], from, to, margin);
            if (contact && contact->depth <= deepest)
                contacts.push_back({transformPointMatrix4(contact->point, b.worldMatrix),
                                    transformDirectionMatrix4(contact->normal, b.worldMatrix),
                                    contact->depth});
        });
    }
}

} // namespace

void testFullMeshPair(const PhysicBody& a, const PhysicBody& b, float margin,
                      PhysicContacts& contacts) {
    if (!findFaceOfLeastOverlap(a.box, b.box, margin)) return;
    testEdgesAgainstFaces(a, b, margin, contacts);
    const size_t first = contacts.size();
    testEdgesAgainstFaces(b, a, margin, contacts);
    mirror(contacts, first);
}

bool testPropPair(const PhysicBody& a, const PhysicBody& b, float margin,
                  PhysicContacts& contacts) {
    if (!a.bounds.touches(b.bounds)) return false;
    const Prop &propA = *a.prop, &propB = *b.prop;
    if (propA.shapeType == PropShapeType::none || propB.shapeType == PropShapeType::none)
        return false;
    const bool isSphereA = propA.shapeType == PropShapeType::sphere;
    const bool isSphereB = propB.shapeType == PropShapeType::sphere;
    const size_t first = contacts.size();
    if (isSphereA && isSphereB) {
        testSphereSpherePair(propA, propB, margin, contacts);
    } else if (isSphereA) {
        testSphereBoxPair(propA, b.box, margin, contacts);
    } else if (isSphereB) {
        testSphereBoxPair(propB, a.box, margin, contacts);
        mirror(contacts, first);
    } else if (propA.fullMesh && propB.fullMesh) {
        testFullMeshPair(a, b, margin, contacts);
    } else {
        testBoxNodePair(a.box, b.box, margin, contacts);
    }
    thinOutContacts(contacts, first);
    return contacts.size() > first;
}

} // namespace korvane
