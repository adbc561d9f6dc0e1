// One body against another. Spheres meet as spheres and two full meshes with their triangles; all
// others meet with their boxes. Both shapes count as larger by `margin`.
#pragma once

#include "physics/physic_body.h"
#include "physics/physic_contact.h"

namespace korvane {

// Appends the contacts that push `a` away from `b`, and says whether there are any.
bool testPropPair(const PhysicBody& a, const PhysicBody& b, float margin, PhysicContacts& contacts);

// The same by the triangles of two mesh bodies, whether full meshes or not.
void testFullMeshPair(const PhysicBody& a, const PhysicBody& b, float margin,
                      PhysicContacts& contacts);

} // namespace korvane
