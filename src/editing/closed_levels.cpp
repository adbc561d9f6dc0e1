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

// With the mesh that it has, or will have.
struct LevelObject {
    const SceneObject* object = nullptr;
    const Object* mesh = nullptr;

    bool hasMovedOpenings() const { return mesh->solid->hasMovedOpenings; }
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

bool isOneOf(const WorldObjectPair& pair, const LevelObject& room) {
    return room.object == &pair.current || room.object == &pair.second;
}

// The newest first.
Level roomsAt(const std::vector<OpenRun>& openRuns, const Level& level) {
    Level rooms;
    std::ranges::copy_if(level, std::back_inserter(rooms), [&](const LevelObject& room) {
        const auto isHere = [&](const OpenRun& run) { return run.touches(*room.mesh); };
        return room.mesh->solid && std::ranges::any_of(openRuns, isHere);
    });
    std::ranges::sort(rooms, std::ranges::greater(),
                      [](const LevelObject& room) { return room.mesh->solid->rank.number; });
    return rooms;
}

enum class NextJoin { changesNothing, isRefused, bringsWallsBack, opensWall, joinsSpaces };

NextJoin nextJoinOf(const Object& a, const Object& b, const Level& level) {
    if (isRoom(a) != isRoom(b)) return NextJoin::changesNothing;
    std::vector<const Object*> others;
    for (const LevelObject& other : level)
        if (other.mesh != &a && other.mesh != &b) others.push_back(other.mesh);
    const auto pieces = csgBooleanObjects(a, b, BooleanOperation::add, others);
    if (!pieces) return NextJoin::isRefused;
    if ((pieces->isACut || pieces->isBCut) && !pieces->wereJoined)
        return haveSpaceInCommon(PlacedSolid(a), PlacedSolid(b)) ? NextJoin::joinsSpaces
                                                                 : NextJoin::opensWall;
    return pieces->areWallsBack ? NextJoin::bringsWallsBack : NextJoin::changesNothing;
}

struct NextPair {
    LevelObject newer, older;
    NextJoin join = NextJoin::changesNothing;

    bool haveMovedOpenings() const { return newer.hasMovedOpenings() && older.hasMovedOpenings(); }
};

// The one whose join promises most. Two whose openings have moved come first, and then the newest
// room.
NextPair findNextPair(const Level& rooms, const Level& level, const WorldObjectPair& joined) {
    std::vector<NextPair> pairs;
    for (size_t i = 0; i < rooms.size(); ++i) {
        // Who joins rooms has not to join a pillar with the house in which it stands.
        if (isRoom(*rooms[i].mesh) != isRoom(joined.current)) continue;
        for (size_t j = i + 1; j < rooms.size(); ++j)
            if ((!isOneOf(joined, rooms[i]) || !isOneOf(joined, rooms[j])) &&
                reachOf(*rooms[i].mesh).touches(reachOf(*rooms[j].mesh)))
                pairs.push_back({rooms[i], rooms[j]});
    }
    std::stable_partition(pairs.begin(), pairs.end(),
                          [](const NextPair& pair) { return pair.haveMovedOpenings(); });
    NextPair best;
    for (NextPair& pair : pairs) {
        pair.join = nextJoinOf(*pair.newer.mesh, *pair.older.mesh, level);
        if (pair.join > best.join) best = pair;
        if (pair.join == NextJoin::joinsSpaces) break;
    }
    return best;
}

struct NextCut {
    const SceneObject *room, *tool;
};

// A pillar that was cut out of one room may stand in the next one, too. A window gets all its walls
// back when its room was moved, and has to be cut out of the house again.
std::optional<NextCut> findNextCut(const Level& openRooms, const Level& level) {
    for (const LevelObject& tool : openRooms) {
        const Box3 place = reachOf(*tool.mesh);
        for (const LevelObject& room : openRooms) {
            const bool isHouse = tool.mesh->solid->rank.size > room.mesh->solid->rank.size;
            if (isRoom(*tool.mesh) == isRoom(*room.mesh) || isHouse ||
                !reachOf(*room.mesh).touches(place))
                continue;
            std::vector<const Object*> others;
            for (const LevelObject& other : level)
                if (other.mesh != tool.mesh && other.mesh != room.mesh && other.mesh->solid &&
                    reachOf(*other.mesh).touches(place))
                    others.push_back(other.mesh);
            std::vector<const Object*> cut = others;
            cut.push_back(room.mesh); // a window whose room was moved
            if (!linesHoles(*tool.mesh, isRoom(*room.mesh), cut)) continue;
            const auto pieces =
                csgBooleanObjects(*room.mesh, *tool.mesh, BooleanOperation::subtract, others);
            // A window leads out of the house; other rooms stay within.
            if (pieces && (isRoom(*tool.mesh) ? pieces->isBCut : pieces->isACut))
                return NextCut{room.object, tool.object};
        }
    }
    return std::nullopt;
}

void tellNextPair(const SceneObject& one, const SceneObject& other) {
    remark("The level is still open. Join these two as well: " + describe(one) + " and " +
           describe(other) + '.');
}

// Else the newest room is just being joined with all that it overlaps. One that has another shape
// by now is no longer new.
bool isOverdue(const NextPair& pair, const Level& openRooms, const WorldObjectPair& joined) {
    return pair.join != NextJoin::joinsSpaces || pair.haveMovedOpenings() ||
           pair.newer.object != openRooms[0].object || pair.newer.mesh->solid->isMixed ||
           !isOneOf(joined, pair.newer);
}

// Where walls meet at a sharp angle, the ends of their edges look open.
double leastLength() { return 50 * precisionEpsilons.distanceEpsilon; }

double lengthOf(const std::vector<OpenRun>& openRuns) {
    double length = 0;
    for (const OpenRun& run : openRuns) length += lengthPoint3(run.to - run.from);
    return length;
}

// A room from which a neighbour was moved away gets its wall back with whatever it is joined.
void tellWhatIsOpenElsewhere(const Level& level, const WorldObjectPair& joined) {
    for (const LevelObject& room : level) {
        if (!room.mesh->solid || !room.hasMovedOpenings() || isOneOf(joined, room)) continue;
        std::vector<OpenRun> openRuns =
            findOpenRuns(joinedObjectsOf(level), boxOf(*room.mesh, *room.mesh));
        std::erase_if(openRuns, [&](const OpenRun& run) { return !run.touches(*room.mesh); });
        if (lengthOf(openRuns) < leastLength()) continue;
        for (const LevelObject& other : level) {
            if (!isOneOf(joined, other) ||
                nextJoinOf(*room.mesh, *other.mesh, level) < NextJoin::bringsWallsBack)
                continue;
            tellNextPair(*room.object, *other.object);
            return;
        }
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
    Box3 place;
    for (const Object* piece : changed) place.include(boxOf(*piece, *piece));
    const Level whole = levelAfter(joined, pieces);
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
        return std::ranges::none_of(changed, [&](const Object* piece) {
            return !piece->solid->keepsHoles && run.touches(*piece);
        });
    };
    std::erase_if(openRuns, isElsewhere);
    if (lengthOf(openRuns) < leastLength()) {
        if (hasOpened) tellWhatIsOpenElsewhere(whole, joined);
        return {};
    }

    const Level openRooms = roomsAt(openRuns, level);
    const NextPair next = findNextPair(openRooms, level, joined);
    const bool isAny = next.join != NextJoin::changesNothing;
    const std::string names =
        isAny ? describe(*next.older.object) + " and " + describe(*next.newer.object) : "";
    if (isAny && next.join != NextJoin::isRefused) {
        if (isOverdue(next, openRooms, joined))
            tellNextPair(*next.older.object, *next.newer.object);
        return {};
    }
    if (const auto cut = findNextCut(openRooms, level)) {
        remark("The level is still open. Cut out of " + describe(*cut->room) +
               ", too: " + describe(*cut->tool) + '.');
        return {};
    }
    const std::string reason =
        isAny ? names + " no longer fit together since one of them got another shape."
              : "no other join closes it.";
    std::vector<OpenRun> runsBefore = findOpenRuns(joinedObjectsOf(levelBefore()), place);
    std::erase_if(runsBefore, isElsewhere);
    // A pillar or a house may be cut again.
    const bool areAllRooms =
        std::ranges::all_of(openRooms, [](const LevelObject& room) { return isRoom(*room.mesh); });
    if (areAllRooms && lengthOf(openRuns) > lengthOf(runsBefore) + leastLength())
        return refused("The level would be open: " + reason);
    remark("The level is still open: " + reason);
    return {};
}

} // namespace korvane
