// The closed shapes of objects whose meshes are only a part of their surface: `Object.solid`. All
// are in the axes of their object, and share nothing else with it.
#pragma once

#include <memory>
#include <span>

#include "core/object.h"

namespace korvane {

// With which an object goes on joining others after a union: the solid that it has, or its mesh.
std::shared_ptr<const Object> solidOf(const Object& object);

// For a room that has lost parts of its surface, and its solid too: closed by the planes of its
// faces, and where a whole side is gone by the end of what remains. Null for all that is closed,
// flat or no part of a convex room.
std::shared_ptr<const Object> guessSolid(const Object& room);

// Whether a solid was made in that way. It may be smaller than the room was.
bool isGuess(const Object& solid);
void markAsGuess(Object& solid);

enum class SolidOperation { unite, subtract, intersect };

// The solid of the first object after the other one has changed its shape; null when the two make
// no closed shape.
std::shared_ptr<const Object> combineSolids(const Object& object, const Object& other,
                                            SolidOperation operation);

// For an object that shares it with another one, each in a place of its own.
std::shared_ptr<const Object> moveSolid(const std::shared_ptr<const Object>& solid,
                                        const Object& from, const Object& to);

// After the vertices of the object have moved from the given places: the corners of its solid go
// the same way, those that the mesh has lost along with the walls that meet there. False, and
// nothing done, when the mesh has got a shape to which the solid cannot follow.
bool letSolidFollow(Object& object, std::span<const Vec3> before);

} // namespace korvane
