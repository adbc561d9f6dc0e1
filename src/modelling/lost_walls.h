// What a mesh lacks of its solid: the walls that others have made needless, and those that the user
// has opened.
#pragma once

#include <vector>

#include "modelling/placed_solids.h"

namespace korvane {

// What the mesh of an object lacks of its solid, as others have it or do without: doorways, windows
// and what lines its holes.
Object lostWalls(const Object& object);

// The object as it was before it was combined with others, but for its openings, and for those to
// partners that stay: they lie in these solids.
Object withLostWalls(const Object& object, const std::vector<PlacedSolid>& staying = {});

// An object of an older file, with the solid that it seems to have had. Its holes are openings, but
// for the floors that the partner has for both. Nothing for what encloses no space.
std::optional<Object> withClosedShape(const Object& object, const Object& partner);

// What an object lacks because of others that go, and not because of those that stay.
Object wallsOpenedBy(const std::vector<PlacedSolid>& gone, const Object& object,
                     const std::vector<PlacedSolid>& staying);

// The object without its walls in the doorways that others, which are gone, have left in the
// partner.
std::optional<Object> withDoorwaysOf(const Object& partner, const Object& object);

// The object after partners have gone. Their doorways stay open, and so do the windows of pillars:
// their holes in upright walls. But all other holes close, and the floors that larger ones had
// instead of it come back, when these leave them.
Object withoutPartners(const std::vector<PlacedSolid>& pillars,
                       const std::vector<PlacedSolid>& others, const Object& object,
                       const std::vector<PlacedSolid>& staying, bool leaveFloors);

// The same for all that an object lacks, which is joined with nobody any more. Null for none.
SharedSolid stayingOpen(const Object& object);

// The solid of an object without the doorways that its partner makes from now on: they close when
// that is gone. What the user has deleted stays open.
SharedSolid withoutOpeningsIn(const Object& partner, const Object& object);

// The walls of an object that lie in others, or against them. With `opensOnly`, not those that it
// has in one plane with its like: they are walls there, too, and only given away.
Object wallsIn(const std::vector<PlacedSolid>& others, const Object& object,
               bool opensOnly = false);

} // namespace korvane
