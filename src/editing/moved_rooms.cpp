#include "editing/moved_rooms.h"

#include <algorithm>
#include <functional>
#include <memory>
#include <set>
#include <unordered_map>

#include "core/object_geometry.h"
#include "core/solid.h"
#include "editor/editor_state.h"
#include "modelling/joined_objects.h"
#include "modelling/linings.h"
#include "modelling/open_edges.h"
#include "modelling/placed_solids.h"
#include "platform/parallel.h"

namespace korvane {
namespace {

struct JoinedRoom {
    explicit JoinedRoom(const SceneObject& room)
        : solid(room.solid), position(room.position), rotation(room.rotation),
          kind(room.attribute) {}

    Object place() const {
        Object itsPlace;
        itsPlace.position = position;
        itsPlace.rotation = rotation;
        return itsPlace;
    }

    Box3 box() const { return boxOf(place(), solid->mesh()); }

    // Holds the box, and the solid has not to be made for it.
    Box3 reach() const {
        Object itself = place();
        itself.solid = solid;
        return reachOf(itself);
    }

    bool standsAs(const JoinedRoom& other) const {
        return solid == other.solid && kind == other.kind && rotation == other.rotation &&
               lengthVec3(position - other.position) <= 4 * roundingOf(place());
    }

    std::shared_ptr<const Solid> solid;
    Vec3 position, rotation;
    int kind;
};

std::vector<JoinedRoom> joinedRooms() {
    std::vector<JoinedRoom> rooms;
    for (const auto& object : theScene.worldObjects)
        if (object->solid) rooms.emplace_back(*object);
    return rooms;
}

std::vector<JoinedRoom> roomsAfterLastJoin;

using RoomsBySolid = std::unordered_map<const Solid*, const JoinedRoom*>;

// By which most of the rooms have moved: who moves the whole level opens nothing.
Vec3 commonStep(const std::vector<JoinedRoom>& rooms, const RoomsBySolid& before) {
    std::vector<Vec3> steps;
    for (const JoinedRoom& room : rooms)
        if (const auto found = before.find(room.solid.get()); found != before.end())
            steps.push_back(room.position - found->second->position);
    if (steps.empty()) return {};
    const auto middle = steps.begin() + ptrdiff_t(steps.size() / 2);
    Vec3 common;
    for (int axis = 0; axis < 3; ++axis) {
        std::ranges::nth_element(steps, middle, {}, [&](Vec3 step) { return step[axis]; });
        common[axis] = (*middle)[axis];
    }
    return common;
}

// Whatever its pivot and its axes are now. A file that was opened again has other rooms.
bool fillsSamePlace(const JoinedRoom& room, const JoinedRoom& before) {
    if (room.kind != before.kind || room.solid->rank != before.solid->rank) return false;
    const Object place = room.place(), placeBefore = before.place();
    const Object &mesh = room.solid->mesh(), &meshBefore = before.solid->mesh();
    if (mesh.vertexCount() != meshBefore.vertexCount()) return false;
    const MeetingFrame frame(place, {}), frameBefore(placeBefore, {});
    const double slack = 4 * std::max(roundingOf(place), roundingOf(placeBefore));
    for (uint32_t i = 0; i < mesh.vertexCount(); ++i)
        if (lengthPoint3(frame.fromLocal(mesh.vertices[i].localPosition) -
                         frameBefore.fromLocal(meshBefore.vertices[i].localPosition)) > slack)
            return false;
    return true;
}

bool holds(const Box3& outer, const Box3& inner) {
    return std::ranges::equal(outer.low, inner.low, std::less_equal()) &&
           std::ranges::equal(outer.high, inner.high, std::greater_equal());
}

// Around the rooms that have changed since the last join, in their old places and the new ones.
Box3 findChange(const std::vector<JoinedRoom>& rooms) {
    std::vector<JoinedRoom> roomsBefore = roomsAfterLastJoin;
    RoomsBySolid left;
    for (const JoinedRoom& room : roomsBefore) left[room.solid.get()] = &room;
    const Vec3 step = commonStep(rooms, left);
    for (JoinedRoom& room : roomsBefore) room.position = room.position + step;
    std::vector<const JoinedRoom*> changed, before;
    for (const JoinedRoom& room : rooms) {
        const auto found = left.find(room.solid.get());
        if (found != left.end() && room.standsAs(*found->second))
            left.erase(found);
        else
            changed.push_back(&room);
    }
    for (const auto& [solid, room] : left) before.push_back(room);
    Vec3 middle;
    for (const JoinedRoom* room : changed) middle += room->position * (1 / float(changed.size()));
    Box3 change;
    // The outermost first: what lies between them adds nothing, and so many solids of a level that
    // was reshaped as a whole have not to be made.
    const auto includeUnlike = [&](std::vector<const JoinedRoom*> some, const auto& others) {
        std::ranges::sort(some, std::ranges::greater(), [&](const JoinedRoom* room) {
            return lengthVec3(room->position - middle);
        });
        for (const JoinedRoom* room : some)
            if (!holds(change, room->reach()) &&
                std::ranges::none_of(
                    others, [&](const JoinedRoom* other) { return fillsSamePlace(*room, *other); }))
                change.include(room->box());
    };
    includeUnlike(before, changed);
    includeUnlike(changed, before);
    return change;
}

// Of all rooms together: what closes one may lie beside its neighbours only.
std::vector<OpenRun> findOpenRunsOfLevel(const Box3& within) {
    std::vector<const Object*> rooms;
    for (const auto& object : theScene.worldObjects)
        if (object->solid) rooms.push_back(object.get());
    return findOpenRuns(rooms, within);
}

bool hasKnownOpenings(const Object& room) { return room.solid && !room.solid->keepsHoles; }

// A wall that has to come back may stand a little beside the opening.
bool isOpenNear(const std::vector<OpenRun>& runs, const SceneObject& room) {
    const Box3 box = boxOf(room, room);
    return std::ranges::any_of(runs, [&](const OpenRun& run) { return run.box().touches(box); });
}

} // namespace

// This leaves no step of Undo: without the mark, a room is only looked at again.
bool lookForOpenings() {
    const std::vector<JoinedRoom> rooms = joinedRooms();
    const Box3 change = findChange(rooms);
    if (change.isEmpty()) return false;
    const std::vector<OpenRun> openRuns = findOpenRunsOfLevel(change);
    if (openRuns.empty()) return false;
    for (const auto& object : theScene.worldObjects)
        if (hasKnownOpenings(*object) && isOpenNear(openRuns, *object))
            object->solid = withMovedOpenings(object->solid);
    return true;
}

void noteWhereRoomsStand() { roomsAfterLastJoin = joinedRooms(); }

void keepHolesBeside(const std::vector<const Object*>& gone, const Object* successor) {
    std::vector<std::pair<Box3, const Object*>> leaving, staying;
    for (const Object* object : gone)
        if (object->solid) leaving.emplace_back(reachOf(*object), object);
    if (leaving.empty()) return;
    const std::set<const Object*> going(gone.begin(), gone.end());
    std::vector<SceneObject*> rooms;
    for (const auto& object : theScene.worldObjects) {
        if (going.contains(object.get())) continue;
        staying.emplace_back(reachOf(*object), object.get());
        rooms.push_back(object.get());
    }
    std::vector<std::shared_ptr<const Solid>> solids(rooms.size());
    parallelFor(rooms.size(), [&](size_t i) {
        const SceneObject& room = *rooms[i];
        const auto besideRoom = [&](const auto& objects) {
            std::vector<const Object*> near;
            for (const auto& [reach, object] : objects)
                if (object != &room && reach.touches(staying[i].first)) near.push_back(object);
            return near;
        };
        solids[i] = room.solid;
        if (!hasKnownOpenings(room)) return;
        const std::vector<const Object*> goneBeside = besideRoom(leaving);
        if (goneBeside.empty()) return;
        std::vector<const Object*> others = besideRoom(staying);
        if (successor) others.push_back(successor);
        solids[i] = withOpenings(room.solid, room, wallsOpenedBy(goneBeside, room, others));
    });
    for (size_t i = 0; i < rooms.size(); ++i) giveSolid(*rooms[i], solids[i]);
}

void keepHolesBesideFaces(const SceneObject& from, const Object& deleted) {
    const Box3 place = boxOf(deleted, deleted);
    for (const auto& room : theScene.worldObjects)
        if (room.get() != &from && hasKnownOpenings(*room) && reachOf(*room).touches(place))
            giveSolid(*room,
                      withOpenings(room->solid, *room, wallsOpenedBy({&deleted}, *room, {})));
}

} // namespace korvane
