// A sphere, a box or an edge against one triangle. The shapes count as larger by `margin`, so
// that a body which lies on a face keeps its contacts from one sub-step to the next.
#pragma once

#include <optional>

#include "physics/physic_body.h"
#include "physics/physic_contact.h"

namespace korvane {

inline float heightAbove(const PhysicFace& face, Vec3 point) {
    return dotVec3(face.normal, point - face.corners[0]);
}

// At the nearest point of the triangle.
std::optional<PhysicContact> testSphereTriangle(const PhysicFace& face, Vec3 centre, float radius,
                                                float margin);

struct BoxOverlap {
    Vec3 normal; // the way out for the box
    float depth = 0;
};

// How deep the triangle is in the box. Nothing when they are apart, when the centre of the box is
// behind the face, or when the face only grazes a side that slides past it, as the hidden sides
// of the blocks of a floor do.
std::optional<BoxOverlap> overlapBoxTriangle(const PhysicFace& face, const PropTreeNode& box,
                                             float margin);

// Appends the corners of the piece of the triangle that lies in the box.
void testBoxTriangle(const PhysicFace& face, const PropTreeNode& box, float margin,
                     PhysicContacts& contacts);

// Where the edge passes through the face; as deep as its end behind it.
std::optional<PhysicContact> testEdgeTriangle(const PhysicFace& face, Vec3 a, Vec3 b, float margin);

} // namespace korvane
