// Solids in the places of their objects: how they are combined, and what lies within them.
#pragma once

#include <array>
#include <optional>

#include "core/box.h"
#include "core/enclosure.h"
#include "core/object_kinds.h"
#include "modelling/combination.h"
#include "modelling/object_solids.h"

namespace korvane {

inline bool isEmpty(const Object& object) { return object.attribute == kindInterior; }

// Whether it is seen from within, whatever its kind: a room that was cut out of a room is a pillar.
bool isRoom(const Object& object);

// "Exterior", so that the sun comes in, and still a room for those that it is joined with.
bool isCourt(const Object& object);

std::shared_ptr<const Object> placeOf(const Object& object); // without a mesh

struct PlacedSolid {
    PlacedSolid(const Object& object, SharedSolid itsSolid)
        : place(placeOf(object)), solid(std::move(itsSolid)) {}
    explicit PlacedSolid(const Object& object) : PlacedSolid(object, solidOf(object)) {}

    bool isRoom() const { return isEmpty(*place) == facesLookInwards(solid->mesh()); }

    std::shared_ptr<const Object> place;
    SharedSolid solid;
};

Box boxInWorld(const Object& place, const Object& mesh); // a hair larger, as rounding takes
inline Box boxInWorld(const Object& object) {
    return boxInWorld(object, object.solid ? object.solid->mesh() : object);
}

// Those of its faces that come near the tool: the rest of a large room takes time.
Object facesNear(const PlacedSolid& tool, const Object& object, const Object& mesh);

// In the axes of a, and without faces where nothing is left. None when it would not be closed.
std::optional<Object> combineShapes(const PlacedSolid& a, const PlacedSolid& b, const Plan& plan);

Plan cutPlan(KeptPart kept); // of a, by b
Plan unionPlan();

// The functions from here on give solids that are made when somebody needs them.

// What is left of the object, or what it has in common with the tool. Null for a tool with holes
// that has no solid.
SharedSolid cutSolid(const Object& object, const Object& tool, KeptPart kept);

// Of two objects that become one, in the axes of a.
SharedSolid uniteSolids(const Object& a, const Object& b);

// The same for another object, in the axes of that one.
SharedSolid movedSolid(const SharedSolid& solid, const Object& from, const Object& to);

// --- Within a solid ------------------------------------------------------------------------------

// The part of a surface that lies within it, or outside. Walls of both in one plane count as within
// for one of the two kinds of touch, which depends on the way that they look.
Result<std::optional<Object>> partOf(const Object& surface, KeptPart kept, const PlacedSolid& solid,
                                     SurfaceCrossing::Touch touch);

inline constexpr std::array bothTouches{SurfaceCrossing::Touch::grows,
                                        SurfaceCrossing::Touch::shrinks};

// A wall in one with a wall of the solid is not within it.
bool hasFacesWithin(const Object& object, const PlacedSolid& solid);

Object surfaceOf(const PlacedSolid& solid); // in its place

bool mayTouch(const PlacedSolid& a, const PlacedSolid& b); // quick

bool standsIn(const Object& tool, const Object& object); // they have space in common

// Objects of older files have no solids. Two of them that were combined share the rim of a hole.
bool shareRim(const Object& a, const Object& b);

// Without what lies in one plane with the walls, on either side of them.
Object withoutWalls(const Object& surface, const Object& walls);

} // namespace korvane
