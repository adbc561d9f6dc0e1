// Combines two solids. Each operand keeps its own piece of the result: the part of its surface that
// remains, with its textures. The pieces meet without a gap and are optimized already: to do that
// again with one alone could take corners away that the other one has.
#pragma once

#include <optional>
#include <vector>

#include "core/object.h"
#include "platform/result.h"

namespace korvane {

enum class BooleanOperation { add, subtract, split };

// An empty piece: nothing of the operand remains.
struct BooleanPieces {
    std::optional<Object> a, b;
    bool isACut = false, isBCut = false; // else the piece is all of the operand's surface
    bool areClosed = false;              // together: so are those of two closed meshes

    struct OfOther {
        size_t number;
        std::optional<Object> piece;
        bool isCut; // else only its solid is another one
    };
    std::vector<OfOther> others = {}; // of those that were handed in, the ones that were cut, too
};

enum class BooleanRoles { joined, aCutsB, bCutsA };
BooleanRoles booleanRolesOf(bool isARoom, bool isBRoom, BooleanOperation operation);

// What the three commands do with the solids depends on the `attribute` of the objects, a room
// (0) or a massive body (any other value):
//
//              two rooms    two bodies    a room and a body
//   add        union        union         b minus a
//   subtract   a minus b    b minus a     a minus b
//   split      `a` is the part of object a outside b, `b` its part inside b; object b stays whole
//
// Where faces of both lie in one plane, a union keeps those of the larger object, and of two
// equally large ones always those of the same: a room keeps its floor, however often passages on it
// are cut and widened.
//
// An object has a mesh, and may have a solid; which of the two decides what, the head of
// booleans.cpp tells. Each piece gets its solid, so that it can be combined again. A mesh with
// holes that has none cuts as the solid that it was; where its shape does not show which side that
// lies on, it counts as looking inwards. Beyond its faces it cuts as the half-spaces behind them,
// so that a flat grid is a knife.
//
// The pieces of two closed meshes are closed together. Refused, with the reason for the user, are
// objects without faces and those that cross themselves where they cut. The operands are never
// changed.
//
// A tool may stand in several objects that are joined: those among the `others` are cut by it, too.
// Two that were combined before keep their roles, whatever kind they have got since.
Result<BooleanPieces> csgBooleanObjects(const Object& a, const Object& b,
                                        BooleanOperation operation,
                                        const std::vector<const Object*>& others = {},
                                        std::optional<BooleanRoles> known = {});

} // namespace korvane
