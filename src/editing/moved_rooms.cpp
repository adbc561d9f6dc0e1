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
        : solid(room.solid), position(room.position), rotation(room.rotation),
          kind(room.attribute) {}

    bool operator==(const JoinedRoom&) const = default;

    Box3 box() const {
        Object place;
        place.position = position;
        place.rotation = rotation;
        return boxOf(place, solid->mesh());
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

// No step of Undo: without the mark, a room is only looked at again.
void mark(SceneObject& room, bool hasMovedOpenings) {
    SolidRank rank = room.solid->rank;
    rank.hasMovedOpenings = hasMovedOpenings;
    rank.isMixed |= hasMovedOpenings; // a wall goes to whoever is joined first
    room.solid = withRank(room.solid, rank);
}

// Of all rooms together: what closes one may lie beside its neighbours only.
std::vector<Box3> findOpenPlacesOfLevel(const Box3& within) {
    std::vector<const Object*> rooms;
    for (const auto& object : theScene.worldObjects)
        if (object->solid) rooms.push_back(object.get());
    return findOpenPlaces(rooms, within);
}

bool isOpenAt(const std::vector<Box3>& openPlaces, const SceneObject& room) {
    const Box3 box = boxOf(room, room);
    return std::ranges::any_of(openPlaces, [&](const Box3& place) { return place.touches(box); });
}

} // namespace

void lookForOpenings() {
    const std::vector<JoinedRoom> rooms = joinedRooms();
    if (rooms == roomsAfterLastJoin) return;
    Box3 changed;
    for (const JoinedRoom& room : rooms)
        if (!std::ranges::count(roomsAfterLastJoin, room)) changed.include(room.box());
    for (const JoinedRoom& before : roomsAfterLastJoin)
        if (!std::ranges::count(rooms, before)) changed.include(before.box());
    const std::vector<Box3> openPlaces = findOpenPlacesOfLevel(changed);
    if (openPlaces.empty()) return;
    for (const auto& object : theScene.worldObjects)
        if (object->solid && !object->solid->rank.keepsHoles && isOpenAt(openPlaces, *object))
            mark(*object, true);
}

void lookWhetherClosed(const WorldObjectPair& joined) {
    for (SceneObject* room : {&joined.current, &joined.second}) {
        if (!room->solid || !room->solid->rank.isMixed || room->solid->rank.keepsHoles) continue;
        const bool wasMarked = room->solid->rank.hasMovedOpenings;
        const bool isOpen = !findOpenPlacesOfLevel(boxOf(*room, *room)).empty();
        mark(*room, isOpen);
        if (isOpen && wasMarked)
            remark("The level is still open at " + describe(*room) +
                   ". Join that with its other neighbours, too.");
    }
}

void noteWhereRoomsStand() { roomsAfterLastJoin = joinedRooms(); }

void keepHolesBeside(const SceneObject& deleted) {
    if (deleted.solid) keepHolesBesideFaces(deleted, deleted.solid->mesh());
}

void keepHolesBesideFaces(const SceneObject& from, const Object& deleted) {
    const Box3 box = boxOf(from, deleted);
    for (const auto& object : theScene.worldObjects) {
        if (object.get() == &from || !object->solid || !boxOf(*object, *object).touches(box))
            continue;
        SolidRank rank = object->solid->rank;
        rank.keepsHoles = true;
        rank.hasMovedOpenings = false; // or they would come back with the next join
        giveSolid(*object, withRank(object->solid, rank));
    }
}

} // namespace korvane
