// Joined rooms leave no hole in their level.
#pragma once

#include "editing/edit_objects.h"
#include "modelling/booleans.h"

namespace korvane {

// Of two rooms, or two bodies, before their new pieces are stored. Where the level is open, it
// tells which two are to be joined next, unless the user is just about to do that, or which pillars
// or windows are to be cut out of one. Refused is a join that leaves the level more open than it
// was where nothing of that can close it, or where a new room does not fit one that it has still to
// be joined with. Reshaped pieces are marked where they are open, and the mark goes when they are
// closed again. With `hasOpened`, something was moved since the last join: then it also tells of
// rooms elsewhere.
Result<void> checkStaysClosed(const WorldObjectPair& joined, BooleanPieces& pieces, bool hasOpened);

} // namespace korvane
