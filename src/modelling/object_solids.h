// The closed shapes of objects whose meshes are only a part of their surface: `Object.solid`. All
// are in the axes of their object, and share nothing else with it.
#pragma once

#include <memory>
#include <span>

#include "core/object.h"

namespace korvane {

// As which an object is joined to others: its solid, or what an open room must have been before
// parts of it went. Null where the mesh itself is the shape, as that of a closed or flat one is.
std::shared_ptr<const Object> closedShapeOf(const Object& object);

// Its faces have this tag when it was made in that way: it may be smaller than the room was.
constexpr uint32_t guessTag = 1;
inline bool isGuess(const Object& solid) {
    return !solid.faces.empty() && solid.faces[0].tag == guessTag;
}

// The same, with a copy of the mesh in place of null: for the object's piece after a union.
std::shared_ptr<const Object> solidOf(const Object& object);

enum class SolidOperation { unite, subtract, intersect };

// The solid of the first object after the other one has changed its shape; null when the two make
// no closed shape.
std::shared_ptr<const Object> combineSolids(const Object& object, const Object& other,
                                            SolidOperation operation);

// After the vertices of the object have moved from the given places: the corners of its solid go
// the same way, those that the mesh has lost along with the walls that meet there. False, and
// nothing done, when the mesh has got a shape to which the solid cannot follow.
bool letSolidFollow(Object& object, std::span<const Vec3> before);

} // namespace korvane
