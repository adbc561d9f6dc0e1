#include "editing/closed_levels.h"

#include <algorithm>

#include "core/precision.h"
#include "core/solid.h"
#include "editor/editor_state.h"
#include "modelling/joined_objects.h"
#include "modelling/linings.h"
#include "modelling/open_edges.h"
#include "modelling/placed_solids.h"

namespace korvane {
namespace {

// --- The level -----------------------------------------------------------------------------------

// With the mesh that it has, or will have.
struct LevelObject {
    const SceneObject* object = nullptr;
    const Object* mesh = nullptr;

    const SolidRank& rank() const { return mesh->solid->rank; }
};

using Level = std::vector<LevelObject>;

Level levelBefore() {
    Level level;
    for (const auto& object : theScene.worldObjects) level.push_back({object.get(), object.get()});
    return level;
}

Level levelAfter(const WorldObjectPair& joined, const BooleanPieces& pieces) {
    Level level = levelBefore();
    for (LevelObject& object : level)
        for (const auto& [changed, piece] :
             {std::pair(&joined.current, &pieces.a), {&joined.second, &pieces.b}})
            if (object.object == changed) object.mesh = *piece ? &**piece : nullptr;
    std::erase_if(level, [](const LevelObject& object) { return !object.mesh; });
    return level;
}

std::vector<const Object*> joinedObjectsOf(const Level& level) {
    std::vector<const Object*> meshes;
    for (const LevelObject& object : level)
        if (object.mesh->solid) meshes.push_back(object.mesh);
    return meshes;
}

std::vector<const Object*> othersThan(const LevelObject& a, const LevelObject& b,
                                      const Level& level) {
    std::vector<const Object*> meshes;
    for (const LevelObject& object : level)
        if (object.object != a.object && object.object != b.object) meshes.push_back(object.mesh);
    return meshes;
}

bool isOneOf(const WorldObjectPair& pair, const LevelObject& room) {
    return room.object == &pair.current || room.object == &pair.second;
}

bool areNear(const LevelObject& a, const LevelObject& b) {
    return reachOf(*a.mesh).touches(reachOf(*b.mesh));
}

// Where walls meet at a sharp angle, the ends of their edges look open.
double leastLength() { return 50 * precisionEpsilons.distanceEpsilon; }

double lengthOf(const std::vector<OpenRun>& openRuns) {
    double length = 0;
    for (const OpenRun& run : openRuns) length += lengthPoint3(run.to - run.from);
    return length;
}

// The newest first.
Level roomsAt(const std::vector<OpenRun>& openRuns, const Level& level) {
    Level rooms;
    std::ranges::copy_if(level, std::back_inserter(rooms), [&](const LevelObject& room) {
        const auto isHere = [&](const OpenRun& run) { return run.touches(*room.mesh); };
        return room.mesh->solid && std::ranges::any_of(openRuns, isHere);
    });
    std::ranges::sort(rooms, std::ranges::greater(),
                      [](const LevelObject& room) { return room.rank().number; });
    return rooms;
}

// --- The new room --------------------------------------------------------------------------------

// It is joined with all that it overlaps, one by one, and the level is open until then.
struct NewRoom {
    SolidRank rank;
    std::vector<SolidRank> joined; // with these already
} newRoom;

void noteJoin(const Level& level, const WorldObjectPair& joined) {
    std::vector<SolidRank> ranks;
    for (const LevelObject& room : level) {
        if (!isOneOf(joined, room)) continue;
        ranks.push_back(room.rank());
        if (!room.object->solid) newRoom = {room.rank(), {}};
    }
    if (std::ranges::count(ranks, newRoom.rank))
        newRoom.joined.insert(newRoom.joined.end(), ranks.begin(), ranks.end());
    else
        newRoom = {};
}

bool isJoinedWithNewRoom(const LevelObject& room) {
    return room.mesh->solid && std::ranges::count(newRoom.joined, room.rank()) > 0;
}

// --- The next join -------------------------------------------------------------------------------

enum class NextJoin {
    changesNothing,
    isRefused,
    bringsWallsBack, // of two that stand apart
    mendsDoorway,
    opensWall,
    joinsSpaces
};

struct NextPair {
    LevelObject newer, older;
    NextJoin join = NextJoin::changesNothing;

    bool haveMovedOpenings() const {
        return newer.mesh->solid->hasMovedOpenings && older.mesh->solid->hasMovedOpenings;
    }
    std::string names() const {
        return describe(*older.object) + " and " + describe(*newer.object);
    }
};

NextJoin nextJoinOf(const LevelObject& one, const LevelObject& other, const Level& level) {
    const Object &a = *one.mesh, &b = *other.mesh;
    if (isRoom(a) != isRoom(b)) return NextJoin::changesNothing;
    const auto pieces =
        csgBooleanObjects(a, b, BooleanOperation::add, othersThan(one, other, level));
    if (!pieces) return NextJoin::isRefused;
    const bool doMeet = pieces->isACut || pieces->isBCut;
    if (doMeet && !pieces->wereJoined)
        return haveSpaceInCommon(PlacedSolid(a), PlacedSolid(b)) ? NextJoin::joinsSpaces
                                                                 : NextJoin::opensWall;
    if (!pieces->areWallsBack) return NextJoin::changesNothing;
    return doMeet ? NextJoin::mendsDoorway : NextJoin::bringsWallsBack;
}

// The one whose join promises most. Two whose openings have moved come first, and then the newest
// room. While a new room is being joined, only the former are asked, as that takes time, and the
// first one that helps will do.
NextPair findNextPair(const Level& rooms, const Level& level, const WorldObjectPair& joined,
                      bool onlyMoved) {
    std::vector<NextPair> pairs;
    for (size_t i = 0; i < rooms.size(); ++i) {
        // Who joins rooms has not to join a pillar with the house in which it stands.
        if (isRoom(*rooms[i].mesh) != isRoom(joined.current)) continue;
        for (size_t j = i + 1; j < rooms.size(); ++j)
            if ((!isOneOf(joined, rooms[i]) || !isOneOf(joined, rooms[j])) &&
                areNear(rooms[i], rooms[j]))
                pairs.push_back({rooms[i], rooms[j]});
    }
    const auto others = std::stable_partition(
        pairs.begin(), pairs.end(), [](const NextPair& pair) { return pair.haveMovedOpenings(); });
    if (onlyMoved) pairs.erase(others, pairs.end());
    const NextJoin enough = onlyMoved ? NextJoin::bringsWallsBack : NextJoin::joinsSpaces;
    NextPair best;
    for (NextPair& pair : pairs) {
        pair.join = nextJoinOf(pair.newer, pair.older, level);
        if (pair.join > best.join) best = pair;
        if (pair.join >= enough) break;
    }
    return best;
}

// The new room and the next one with which the user is still to join it. One that got another
// shape meanwhile is no longer new.
std::optional<NextPair> findNextOfNewRoom(const Level& level, const WorldObjectPair& joined) {
    const auto room = std::ranges::find_if(level, [&](const LevelObject& object) {
        return isOneOf(joined, object) && object.rank() == newRoom.rank;
    });
    if (room == level.end() || (room->object->solid && room->object->solid->isMixed))
        return std::nullopt;
    const auto isNext = [&](const LevelObject& other) {
        return other.mesh->solid && isRoom(*other.mesh) == isRoom(*room->mesh) &&
               !std::ranges::count(newRoom.joined, other.rank()) && areNear(*room, other) &&
               haveSpaceInCommon(PlacedSolid(*room->mesh), PlacedSolid(*other.mesh)) &&
               nextJoinOf(*room, other, level) == NextJoin::joinsSpaces;
    };
    const auto other = std::ranges::find_if(level, isNext);
    if (other == level.end()) return std::nullopt;
    return NextPair{*room, *other, NextJoin::joinsSpaces};
}

// A room that got another shape may fit the new one no more. Then that is not begun.
std::optional<NextPair> findMisfit(const LevelObject& room, const Level& level,
                                   const WorldObjectPair& joined) {
    for (const LevelObject& other : level)
        if (other.mesh->solid && other.mesh->solid->isMixed && !isOneOf(joined, other) &&
            other.object != room.object && areNear(room, other) &&
            nextJoinOf(room, other, level) == NextJoin::isRefused)
            return NextPair{room, other, NextJoin::isRefused};
    return std::nullopt;
}

// --- The next cut --------------------------------------------------------------------------------

// A pillar that was cut out of one room may stand in the next one, too. A window gets all its walls
// back when its room was moved, and has to be cut out of the house again.
bool isToBeCut(const LevelObject& tool, const LevelObject& room, const Level& level) {
    if (!tool.mesh->solid || isRoom(*tool.mesh) == isRoom(*room.mesh) ||
        tool.rank().size > room.rank().size || !areNear(tool, room))
        return false;
    std::vector<const Object*> others = othersThan(tool, room, level);
    std::vector<const Object*> cut = others;
    cut.push_back(room.mesh);
    if (!isRoom(*tool.mesh) && !linesHoles(*tool.mesh, true, cut)) return false; // no pillar
    const auto pieces =
        csgBooleanObjects(*room.mesh, *tool.mesh, BooleanOperation::subtract, others);
    // A window leads out of the house; other rooms stay within.
    if (!pieces || !(isRoom(*tool.mesh) ? pieces->isBCut : pieces->isACut)) return false;
    const Box3 place = boxOf(*tool.mesh, *tool.mesh);
    const auto openLength = [&](const Object* a, const Object* b) {
        std::vector<const Object*> joined{a, b};
        joined.insert(joined.end(), others.begin(), others.end());
        std::erase_if(joined, [](const Object* object) { return !object || !object->solid; });
        return lengthOf(findOpenRuns(joined, place));
    };
    const double before = openLength(room.mesh, tool.mesh);
    const auto meshOf = [](const std::optional<Object>& piece) {
        return piece ? &*piece : nullptr;
    };
    for (const auto& other : pieces->others) others[other.number] = meshOf(other.piece);
    return openLength(meshOf(pieces->a), meshOf(pieces->b)) < before - leastLength();
}

// Tells which ones are to be cut out of one of the rooms.
bool tellNextCuts(const Level& openRooms, const Level& level) {
    for (const LevelObject& room : openRooms) {
        std::string tools;
        for (const LevelObject& tool : level)
            if (isToBeCut(tool, room, level))
                tools += (tools.empty() ? "" : ", ") + describe(*tool.object);
        if (tools.empty()) continue;
        remark("The level is still open. Cut out of " + describe(*room.object) + ", too: " + tools +
               '.');
        return true;
    }
    return false;
}

// --- What is told --------------------------------------------------------------------------------

void tellNextPair(const NextPair& next) {
    remark("The level is still open. Join these two as well: " + next.names() + '.');
}

// The old hole of a window that was moved stays in the house, and so does that of a pillar in its
// room. Where the new hole reaches into it, the window ends beside no wall, but is closed.
bool endsInOldHole(const OpenRun& run, const Level& level) {
    return std::ranges::any_of(level, [&](const LevelObject& object) {
        const Object& mesh = *object.mesh;
        const MeetingFrame frame(mesh, {});
        return isRoom(mesh) != run.isOfRoom &&
               std::ranges::any_of(mesh.faces, [&](const Face& face) {
                   Point3 corners[3];
                   for (int k = 0; k < 3; ++k)
                       corners[k] = frame.fromLocal(mesh.corner(face, k).localPosition);
                   const Point3 up = normalizePoint3(
                       crossPoint3(corners[1] - corners[0], corners[2] - corners[0]));
                   const auto isInPlane = [&](Point3 end) {
                       return std::abs(dotPoint3(end - corners[0], up)) < leastLength();
                   };
                   return isInPlane(run.from) && isInPlane(run.to);
               });
    });
}

// A room from which a neighbour was moved away gets its wall back with whatever it is joined.
void tellWhatIsOpenElsewhere(const Level& level, const WorldObjectPair& joined) {
    for (const LevelObject& room : level) {
        if (!room.mesh->solid || !room.mesh->solid->hasMovedOpenings || isOneOf(joined, room))
            continue;
        std::vector<OpenRun> openRuns =
            findOpenRuns(joinedObjectsOf(level), boxOf(*room.mesh, *room.mesh));
        std::erase_if(openRuns, [&](const OpenRun& run) { return !run.touches(*room.mesh); });
        if (lengthOf(openRuns) < leastLength()) continue;
        for (const LevelObject& other : level)
            if (isOneOf(joined, other) &&
                nextJoinOf(room, other, level) >= NextJoin::bringsWallsBack)
                return tellNextPair({other, room});
    }
}

// Where it is open, walls come back when it is joined with the next one.
void markOpenings(Object& piece, const std::vector<OpenRun>& openRuns) {
    SolidState state = *piece.solid;
    if (!state.isMixed || state.keepsHoles) return;
    const Box3 box = boxOf(piece, piece);
    state.hasMovedOpenings =
        std::ranges::any_of(openRuns, [&](const OpenRun& run) { return run.box().touches(box); });
    piece.solid = withState(piece.solid, state);
}

} // namespace

Result<void> checkStaysClosed(const WorldObjectPair& joined, BooleanPieces& pieces,
                              bool hasOpened) {
    std::vector<Object*> changed;
    for (std::optional<Object>* piece : {&pieces.a, &pieces.b})
        if (*piece) changed.push_back(&**piece);
    const Level whole = levelAfter(joined, pieces);
    noteJoin(whole, joined);
    // With its last join, a new room is to be closed all around.
    std::vector<const Object*> looked(changed.begin(), changed.end());
    for (const LevelObject& room : whole)
        if (!isOneOf(joined, room) && isJoinedWithNewRoom(room)) looked.push_back(room.mesh);
    Box3 place;
    for (const Object* piece : looked) place.include(boxOf(*piece, *piece));
    Level level; // near the two
    std::ranges::copy_if(whole, std::back_inserter(level), [&](const LevelObject& object) {
        return reachOf(*object.mesh).touches(place);
    });
    const std::vector<const Object*> rooms = joinedObjectsOf(level);
    // Of rooms that have kept their shapes, each join closes what it opens.
    if (std::ranges::none_of(rooms, [](const Object* room) { return room->solid->isMixed; }))
        return {};

    std::vector<OpenRun> openRuns = findOpenRuns(rooms, place);
    for (Object* piece : changed) markOpenings(*piece, openRuns);
    const auto isElsewhere = [&](const OpenRun& run) {
        return std::ranges::none_of(looked, [&](const Object* piece) {
            return !piece->solid->keepsHoles && run.touches(*piece);
        });
    };
    std::erase_if(openRuns, isElsewhere);
    if (lengthOf(openRuns) < leastLength()) {
        if (hasOpened) tellWhatIsOpenElsewhere(whole, joined);
        return {};
    }

    const Level openRooms = roomsAt(openRuns, level);
    NextPair next;
    const auto nextOfNew = findNextOfNewRoom(level, joined);
    const bool isBegun = nextOfNew && nextOfNew->newer.object->solid;
    if (const auto misfit =
            nextOfNew && !isBegun ? findMisfit(nextOfNew->newer, level, joined) : std::nullopt) {
        next = *misfit;
    } else {
        next = findNextPair(openRooms, level, joined, nextOfNew.has_value());
        if (next.join > NextJoin::isRefused) tellNextPair(next);
        if (next.join > NextJoin::isRefused || nextOfNew) return {};
    }
    if (tellNextCuts(openRooms, level)) return {};
    std::erase_if(openRuns, [&](const OpenRun& run) { return endsInOldHole(run, level); });
    if (lengthOf(openRuns) < leastLength()) return {};
    const std::string reason =
        next.join == NextJoin::isRefused
            ? next.names() + " no longer fit together since one of them got another shape."
            : "no other join closes it.";
    std::vector<OpenRun> runsBefore = findOpenRuns(joinedObjectsOf(levelBefore()), place);
    std::erase_if(runsBefore, isElsewhere);
    const double lengthBefore = lengthOf(runsBefore);
    const std::string wayOut =
        lengthBefore < leastLength() ? "" : " Ctrl+Z takes back what has opened it.";
    // A pillar or a house may be cut again.
    const bool areAllRooms =
        std::ranges::all_of(openRooms, [](const LevelObject& room) { return isRoom(*room.mesh); });
    if (areAllRooms && lengthOf(openRuns) > lengthBefore + leastLength())
        return refused("The level would be open: " + reason + wayOut);
    remark("The level is still open: " + reason + wayOut);
    return {};
}

} // namespace korvane
