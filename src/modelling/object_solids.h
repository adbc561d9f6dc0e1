// Makes the solids of objects, and has them follow what is done to their meshes.
#pragma once

#include <optional>
#include <span>

#include "core/solid.h"

namespace korvane {

using SharedSolid = std::shared_ptr<const Solid>;

// With which an object joins others: the solid that it has, or else a new one like its mesh.
SharedSolid solidOf(const Object& object);

int32_t nextSolidNumber(); // above all that there have been

// For an object that stays beside the one that it was copied from: each keeps its own floors.
void giveSolidOfItsOwn(Object& copy);

bool isClosed(const Object& mesh);
double areaOf(const Object& mesh);

// For a mesh that is closed but for corners on its edges; else null.
SharedSolid solidLike(const Object& mesh, const SolidState& state);

// Walls that close a mesh, with the corners that it has around its holes and no others.
Object withCornersOf(const Object& mesh, const Object& walls, bool byShapeAlone = false);

// With as few faces as the shape needs.
Object mergedMesh(const Object& closedMesh);

// To the same places, seen from another object.
void moveToAxes(Object& mesh, const Object& from, const Object& to);

// For a mesh with holes that has no solid: closed by the planes of its faces, and where a whole
// side is gone by the end of what remains. Nothing for all that is closed, flat or no part of a
// convex shape.
std::optional<Object> guessSolid(const Object& mesh);

// The same, or else with a lid on each hole. Nothing for what encloses no space, such as a knife.
std::optional<Object> closedShapeOf(const Object& mesh);

SharedSolid withState(const SharedSolid& solid, const SolidState& state);

// With the join that the object has with its partner now. Without a role the two are apart.
SharedSolid withJoin(const SharedSolid& solid, const Object& object, const Solid& partnersSolid,
                     const Object& partner, std::optional<Join::Role> role);

// These two give null for none. The user has opened the object there, too; the walls may be those
// of another object.
SharedSolid withOpenings(const SharedSolid& solid, const Object& object, const Object& walls);
SharedSolid keepingHoles(const SharedSolid& solid);

// The same for faces that were deleted. Of a wall of which nothing is left, that opens also what
// neighbours had instead of it.
SharedSolid withDeletedFaces(const SharedSolid& solid, const Object& rest, const Object& deleted);

// A mesh that new faces have closed to another shape is whole, and needs no solid.
void forgetOutgrownSolid(Object& object);

// These two close the mesh anew with what its solid had and it lacked. False when that is gone.
bool refitSolid(Object& object, const Object& before);

// After its vertices have moved from the given places. The corners of the solid that the mesh has
// lost go along with the walls that meet there.
bool letSolidFollow(Object& object, std::span<const Vec3> before);

// The same, when somebody asks for the solid: a drag moves the corners many times before. Its mesh
// is empty when no closed shape fits.
SharedSolid followingSolid(std::shared_ptr<const Object> before, const Object& object);

} // namespace korvane
