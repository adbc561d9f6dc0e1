// How the surfaces of two objects are combined. With which shape each of them does it, booleans.cpp
// decides.
#pragma once

#include "modelling/booleans.h"
#include "modelling/surface_pieces.h"

namespace korvane {

// An object has a mesh, which is cut, and a shape, which cuts the other one. The shapes alone
// decide what lies inside. Of a mesh that is not its own shape, only that goes which the shape
// loses, flat, in the planes of its walls; so no error of one cut is seen by the next.
//
// The names: a and b are the objects in the order of the call, and while their faces are in one
// mesh, the tags 0 and 1. The tool is the one of which the part inside the other remains. For
// `cutSurfaces` they are p and q; p is the one that grows or shrinks by a hair: b where `bMoves`.
struct Operand {
    const Object& object; // its place, kind and name
    const Object& mesh;
    const Object& shape;

    bool isWhole() const { return &mesh == &shape; }
};

struct Plan {
    KeptPart a = KeptPart::nothing, b = KeptPart::nothing;
    SurfaceCrossing::Touch touch = SurfaceCrossing::Touch::shrinks; // of a, or of b
    bool bMoves = false;
    bool splitsA = false; // then both pieces are parts of a

    // Whether the piece of the cutting object ends up looking the same way as the other one, or the
    // cut would be invisible. Bodies are drawn from the back: a body and a room need no turn.
    bool turnsTool = true;

    bool isToolA() const { return a == KeptPart::inside; }
};

// The pieces have no solids of their own yet.
Result<BooleanPieces> combine(const Operand& a, const Operand& b, const Plan& plan);

} // namespace korvane
