// The solids of objects: where they come from, and how joins and openings are noted on them.
#pragma once

#include <optional>

#include "core/solid.h"

namespace korvane {

using SharedSolid = std::shared_ptr<const Solid>;

// With which an object joins others: the solid that it has, or else a new one like its mesh.
SharedSolid solidOf(const Object& object);

int32_t nextSolidNumber(); // above all that there have been

// For an object that stays beside the one that it was copied from: each keeps its own floors. It is
// joined with nobody, and what it lacks closes when it is joined next.
void giveSolidOfItsOwn(Object& copy);

// A mesh that new faces have closed to another shape is whole, and needs no solid.
void forgetOutgrownSolid(Object& object);

SharedSolid withState(const SharedSolid& solid, const SolidState& state);

// With the partner where the two stand now.
Join joinOf(const Solid& solid, const Object& object, const Solid& partnersSolid,
            const Object& partner, Join::Role role);

// The join that the object has with its partner. Null for none.
const Join* joinWith(const Object& object, const Object& partner);

// With the join that the object has with its partner now. Without a role the two are apart.
SharedSolid withJoin(const SharedSolid& solid, const Object& object, const Solid& partnersSolid,
                     const Object& partner, std::optional<Join::Role> role);

// Null for none. The user has opened the object there, too; the walls may be those of another one.
SharedSolid withOpenings(const SharedSolid& solid, const Object& object, const Object& walls);

// The same for faces that were deleted. Of a wall of which nothing is left, that opens also what
// neighbours had instead of it.
SharedSolid withDeletedFaces(const SharedSolid& solid, const Object& rest, const Object& deleted);

// --- Meshes of solids ----------------------------------------------------------------------------

bool isClosed(const Object& mesh);
double areaOf(const Object& mesh);

// Places, faces and their textures: all that counts of a solid.
Object bareMesh(const Object& mesh);

// With as few faces as the shape needs.
Object mergedMesh(const Object& closedMesh);

// The same for one that may be open; then nothing. Faces that lie back to back enclose nothing, and
// go.
std::optional<Object> closedMesh(const Object& mesh);

// Walls that close a mesh, with the corners that it has around its holes and no others.
Object withCornersOf(const Object& mesh, const Object& walls, bool byShapeAlone = false);

// To the same places, seen from another object.
void moveToAxes(Object& mesh, const Object& from, const Object& to);

} // namespace korvane
