#include "modelling/tool_cut.h"

#include "core/flip.h"
#include "modelling/joined_objects.h"

namespace korvane {
namespace {

SharedSolid ownSolidOf(const Object& tool, bool isSameKind) {
    if (!tool.solid) return nullptr;
    if (isSameKind) return tool.solid->tool;
    // Of a body that was merged with what was cut out of it, the solid is more than the two.
    const bool isOwn =
        !tool.solid->tool && withoutWalls(tool, surfaceOf(PlacedSolid(tool))).faces.empty();
    return isOwn ? tool.solid : nullptr;
}

Object withSolid(const Object& object, const SharedSolid& solid) {
    Object copy = copyWholeObject(object);
    if (solid) copy.solid = solid;
    return copy;
}

// With the holes of tools filled up. Or one that was moved by less than its width would lose the
// wall that stands in its old hole.
std::optional<Object> withoutHoles(const Object& object) {
    if (!object.solid->openings) return std::nullopt;
    const Object walls =
        withoutWalls(surfaceOf(PlacedSolid(object)), surfaceOf({object, object.solid->openings}));
    return isClosed(walls) ? std::nullopt : closedShapeOf(walls);
}

SharedSolid turnedSolid(const SharedSolid& solid) {
    const auto make = [solid] {
        Object mesh = copyWholeObject(solid->mesh());
        flipObjectFaces(mesh, true);
        return mesh;
    };
    return std::make_shared<const Solid>(make, *solid);
}

} // namespace

const Object& shapeOf(const Object& object) {
    return object.booleanSource() ? *object.booleanSource() : object;
}

ToolCut::Nearby::Nearby(const PlacedSolid& tool, const std::vector<const Object*>& all) {
    const Box3 box = boxOf(*tool.place, tool.solid->mesh());
    for (size_t i = 0; i < all.size(); ++i) {
        if (!all[i]->solid || !boxOf(*all[i], *all[i]).touches(box) ||
            !reachOf(*all[i]).touches(box))
            continue;
        numbers.push_back(i);
        parts.push_back(partNear(tool, *all[i]));
    }
    for (const Object& part : parts) pointers.push_back(&part);
}

ToolCut::ToolCut(const Object& object, const Object& tool, const Plan& plan,
                 const std::vector<const Object*>& others)
    : object_(object), plan_(plan), all_(others), isSameKind_(isRoom(tool) == isRoom(object)),
      own_(ownSolidOf(tool, isSameKind_)), tool_(withSolid(tool, own_)), place_(tool_),
      near_(partNear(place_, object)), others_(place_, others),
      lining_(liningOf(tool_, near_, others_.pointers)) {}

bool ToolCut::isDone() const {
    if (object_.solid && !near_.solid) return true; // it stands elsewhere
    if (own_ && object_.solid)
        return lining_ != Lining::partly && !haveSpaceInCommon(place_, PlacedSolid(near_));
    return lining_ == Lining::wholly && !tool_.booleanSource();
}

void ToolCut::restoreTool() {
    if (!own_) return;
    if (isSameKind_)
        restored_ = withLostWalls(tool_, {});
    else if (!own_->keepsHoles || // as do all from older files
             lining_ != Lining::none || linesHoles(tool_, isRoom(object_), others_.pointers))
        restored_ = withLostWalls(tool_, others_.pointers);
}

Result<BooleanPieces> ToolCut::cut(const Object& part, const Object& shape) const {
    const Operand body{part, part, shape},
        cutter{tool_, restored_ ? *restored_ : tool_, own_ ? own_->mesh() : shapeOf(tool_)};
    return plan_.isToolA() ? combine(cutter, body, plan_) : combine(body, cutter, plan_);
}

// Such a tool has kept all its walls. It takes nothing of what is around it, and may be moved away.
bool ToolCut::hangsFree(const BooleanPieces& pieces) const {
    const bool isTrimmed = plan_.isToolA() ? pieces.isACut : pieces.isBCut;
    // A hollow in a body is none: it is filled by the next one that is joined there.
    const bool isHollow = isSameKind_ && !isRoom(tool_);
    return !isHollow && !isTrimmed && isClosed(restored_ ? *restored_ : tool_);
}

// The walls around the hole. Of a tool that is joined with others, nothing lines a part of it. None
// when they are not known.
std::optional<Object> ToolCut::holeIn(const Object& object,
                                      const std::optional<Object>& lining) const {
    if (!own_) return lining ? std::optional(copyWholeObject(*lining)) : std::nullopt;
    auto hole = partOf(surfaceOf(place_), KeptPart::inside, PlacedSolid(object),
                       SurfaceCrossing::Touch::grows);
    if (!hole) return std::nullopt;
    if (!*hole) return Object();
    if (isSameKind_) flipObjectFaces(**hole, true); // as the lining, which was turned
    return *std::move(hole);
}

// The numbers of those nearby in which the tool stands, too.
std::vector<size_t> ToolCut::findJoined() const {
    if (!own_ && !isUncut()) return {};
    return findJoinedWithin(tool_, near_, others_.pointers);
}

Result<BooleanPieces> ToolCut::run() {
    const auto nothingDone = [&] {
        BooleanPieces untouched;
        pieceOf(untouched) = copyWholeObject(object_);
        return untouched;
    };
    if (isDone()) return nothingDone();
    restoreTool();
    const std::vector<size_t> joined = findJoined();
    const bool onlyTouches =
        !joined.empty() && !hasFacesWithin(restored_ ? *restored_ : tool_, PlacedSolid(near_));
    if (onlyTouches) return nothingDone();
    // All are cut as parts of one shape, so that the tool keeps what lies in any of them.
    Object level = copyWholeObject(*placeOf(object_)), levelNear = copyWholeObject(level);
    level.solid = solidOf(object_);
    levelNear.solid = near_.solid;
    const SharedSolid rest = cutSolid(level, tool_, KeptPart::outside);
    for (const size_t i : joined) {
        level.solid = uniteSolids(level, *all_[others_.numbers[i]]);
        levelNear.solid = uniteSolids(levelNear, others_.parts[i]);
    }

    const bool cutsAsSolid = near_.solid && (object_.booleanSource() || !joined.empty());
    const auto filled = cutsAsSolid && own_ ? withoutHoles(level) : std::nullopt;
    auto pieces = cut(object_, filled        ? *filled
                               : cutsAsSolid ? levelNear.solid->mesh()
                                             : shapeOf(object_));
    if (!pieces) return pieces;
    const bool isFree = hangsFree(*pieces);
    if (isFree && own_ && !restored_) return nothingDone();
    const bool isObjectCut = plan_.isToolA() ? pieces->isBCut : pieces->isACut;
    const bool isLeft = isObjectCut && pieceOf(*pieces);
    if (own_ && !isLeft && !wallOf(*pieces)) return nothingDone(); // they do not meet
    // What lines the hole may be moved away.
    const auto hole = holeIn(joined.empty() ? object_ : level, wallOf(*pieces));
    const auto cutWithHole = [&](const Object& object, const SharedSolid& solid) {
        return hole ? withOpenings(solid, object, *hole) : keepingHoles(solid);
    };
    for (const size_t i : joined) {
        const size_t number = others_.numbers[i];
        const Object& other = *all_[number];
        auto both = cut(other, movedSolid(levelNear.solid, object_, other)->mesh());
        if (!both) return both;
        std::optional<Object>& piece = pieceOf(*both);
        if (piece)
            piece->solid = isFree ? other.solid
                                  : cutWithHole(other, cutSolid(other, tool_, KeptPart::outside));
        const bool isCut = plan_.isToolA() ? both->isBCut : both->isACut;
        pieces->others.push_back({number, std::move(piece), isCut});
    }
    if (auto& piece = pieceOf(*pieces))
        piece->solid = isFree ? object_.solid : cutWithHole(object_, rest);
    auto& wall = wallOf(*pieces);
    if (own_) {
        // The solid of the object may lack the hole already, and then nothing of the tool is left.
        std::vector<const Object*> cutBefore = others_.pointers;
        cutBefore.push_back(&near_);
        Object linings = wall ? *std::move(wall) : copyWholeObject(*placeOf(tool_));
        keepLinings(tool_, object_, cutBefore, linings);
        wall.reset();
        if (!linings.faces.empty()) wall = std::move(linings);
    }
    if (!wall) return pieces;

    // In a body, a room stays one of its own. Otherwise what lines the hole is a wall of what was
    // cut, and remembers what it was.
    wall->solid = solidOf(tool_);
    if (isSameKind_) {
        const SharedSolid around = isFree           ? level.solid
                                   : joined.empty() ? rest
                                                    : cutSolid(level, tool_, KeptPart::outside);
        wall->solid = movedSolid(keepingHoles(around), object_, tool_,
                                 isUncut() ? turnedSolid(wall->solid) : own_);
    }
    wall->cutsAsSolid = false;
    return pieces;
}

} // namespace korvane
