#include "editing/moved_rooms.h"

#include <algorithm>
#include <memory>

#include "core/solid.h"
#include "editor/editor_state.h"
#include "modelling/open_edges.h"
#include "modelling/placed_solids.h"

namespace korvane {
namespace {

struct JoinedRoom {
    explicit JoinedRoom(const SceneObject& room)
        : solid(room.solid), position(room.position), rotation(room.rotation) {}

    bool operator==(const JoinedRoom& other) const {
        return !solid.owner_before(other.solid) && !other.solid.owner_before(solid) &&
               position == other.position && rotation == other.rotation;
    }

    std::weak_ptr<const Solid> solid;
    Vec3 position, rotation;
};

std::vector<JoinedRoom> joinedRooms() {
    std::vector<JoinedRoom> rooms;
    for (const auto& object : theScene.worldObjects)
        if (object->solid) rooms.emplace_back(*object);
    return rooms;
}

std::vector<JoinedRoom> roomsAfterLastJoin;

// No step of Undo: without the mark, a room is only looked at again.
void mark(SceneObject& room, bool hasMovedOpenings) {
    SolidRank rank = room.solid->rank;
    rank.hasMovedOpenings = hasMovedOpenings;
    rank.isMixed |= hasMovedOpenings; // a wall goes to whoever is joined first
    room.solid = withRank(room.solid, rank);
}

// Of all rooms together: what closes one may lie beside its neighbours only.
std::vector<Box3> findOpenPlacesOfLevel() {
    std::vector<const Object*> rooms;
    for (const auto& object : theScene.worldObjects)
        if (object->solid) rooms.push_back(object.get());
    return findOpenPlaces(rooms);
}

bool isOpenAt(const std::vector<Box3>& openPlaces, const SceneObject& room) {
    const Box3 box = boxOf(room, room);
    return std::ranges::any_of(openPlaces, [&](const Box3& place) { return place.touches(box); });
}

} // namespace

void lookForOpenings() {
    if (joinedRooms() == roomsAfterLastJoin) return;
    const std::vector<Box3> openPlaces = findOpenPlacesOfLevel();
    for (const auto& object : theScene.worldObjects)
        if (object->solid && !object->solid->rank.keepsHoles && isOpenAt(openPlaces, *object))
            mark(*object, true);
}

void lookWhetherClosed(const WorldObjectPair& joined) {
    std::vector<SceneObject*> changed;
    for (SceneObject* room : {&joined.current, &joined.second})
        if (room->solid && room->solid->rank.isMixed) changed.push_back(room);
    if (changed.empty()) return;
    const std::vector<Box3> openPlaces = findOpenPlacesOfLevel();
    for (SceneObject* room : changed) {
        const bool isOpen = isOpenAt(openPlaces, *room);
        if (!room->solid->rank.keepsHoles) mark(*room, isOpen);
        if (isOpen)
            remark("The level is still open at " + describe(*room) +
                   ". Join that with its other neighbours, too.");
    }
}

void noteWhereRoomsStand() { roomsAfterLastJoin = joinedRooms(); }

} // namespace korvane
