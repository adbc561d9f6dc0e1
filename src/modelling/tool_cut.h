// A tool is cut out of an object: a door out of a wall, a pillar out of a room. It may stand in
// several objects that are joined, and may have been cut out of others before.
#pragma once

#include "modelling/booleans.h"
#include "modelling/linings.h"
#include "modelling/placed_solids.h"

namespace korvane {

const Object& shapeOf(const Object& object); // with which it cuts

class ToolCut {
public:
    // The plan tells which of the two is a in the pieces.
    ToolCut(const Object& object, const Object& tool, const Plan& plan,
            const std::vector<const Object*>& others);

    Result<BooleanPieces> run();

private:
    struct Nearby {
        Nearby(const PlacedSolid& tool, const std::vector<const Object*>& all);

        std::vector<size_t> numbers; // among all
        std::vector<Object> parts;   // of each what is near the tool
        std::vector<const Object*> pointers;
    };

    bool isDone() const;
    bool isUncut() const { return !tool_.solid && isClosed(tool_); }
    void restoreTool();
    std::optional<Object> holeIn(const Object& object, const std::optional<Object>& lining) const;
    std::vector<size_t> findJoined() const;
    bool hangsFree(const BooleanPieces& pieces) const;
    Result<BooleanPieces> cut(const Object& part, const Object& shape) const;

    // What is left of the object, and of the tool: the wall that lines the hole.
    std::optional<Object>& pieceOf(BooleanPieces& pieces) const {
        return plan_.isToolA() ? pieces.b : pieces.a;
    }
    std::optional<Object>& wallOf(BooleanPieces& pieces) const {
        return plan_.isToolA() ? pieces.a : pieces.b;
    }

    const Object& object_;
    const Plan& plan_;
    const std::vector<const Object*>& all_; // the others
    const bool isSameKind_;

    // The shape that the tool has however often it was cut out. Null when it is still whole, or
    // joined with others that cut beside it.
    const SharedSolid own_;
    Object tool_; // with that as its solid
    const PlacedSolid place_;

    // What is near the tool of the object, and of the others. Most questions need no more.
    const Object near_;
    const Nearby others_;
    const Lining lining_;
    std::optional<Object> restored_; // the tool with the walls that earlier cuts have taken
};

} // namespace korvane
