// A tool that was cut out of an object is the lining of the hole, without what lay beyond. It may
// be cut out of further objects.
#pragma once

#include <optional>
#include <vector>

#include "core/object.h"
#include "modelling/placed_solids.h"

namespace korvane {

enum class Lining { none, partly, wholly };

// How much of the tool lines a hole of the object already. Wholly, when the rest lines holes of the
// others.
Lining liningOf(const Object& tool, const Object& object, const std::vector<const Object*>& others);

// Whether a tool was cut out of any of the others, which are rooms or bodies. What else it lacks
// was deleted, or is open to a neighbour.
bool linesHoles(const Object& tool, bool isOfRooms, const std::vector<const Object*>& others);

// The tool with the walls that lay beyond; they take textures from what is left in their planes.
// Where it is joined with the others it stays open. Nothing for one that has lost nothing.
std::optional<Object> withLostWalls(const Object& tool, const std::vector<const Object*>& others);

// What lines the holes of an object near a place, in the axes of the object and turned as its
// walls.
Object liningsIn(const Object& object, const std::vector<const Object*>& others, const Box3& place);

// Walls that a reshaped room has in place of the others, where its partner needs none. In the axes
// of the partner.
Object borrowedWallsWithin(const PlacedSolid& place, const Object& partner, const Object& room,
                           const std::vector<const Object*>& others);

// A room whose openings have moved, with the walls that the others no longer make needless. What
// the user has opened stays open.
std::optional<Object> withWallsBack(const Object& room, const std::vector<const Object*>& others);

// The walls that a room lacks because of objects that go, and not because of the others.
Object wallsOpenedBy(const std::vector<const Object*>& gone, const Object& room,
                     const std::vector<const Object*>& others);

// Adds to what a new cut leaves of the tool the lining of its holes in the others, which are rooms
// or bodies as the object that is cut.
void keepLinings(const Object& tool, const Object& object, const std::vector<const Object*>& others,
                 Object& piece);

} // namespace korvane
