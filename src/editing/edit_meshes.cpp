#include "editing/edit_meshes.h"

#include <algorithm>
#include <utility>

#include "core/mesh_arrays.h"
#include "core/object_geometry.h"
#include "core/solid.h"
#include "editing/moved_rooms.h"
#include "editor/editor_state.h"
#include "modelling/joined_objects.h"
#include "modelling/placed_solids.h"
#include "platform/parallel.h"

namespace korvane {
namespace {

// An object that others are joined with. One that only lost some faces has a solid, too.
bool hasJoined(const Object& object) {
    const Box3 box = boxOf(object, object.solid->mesh());
    return std::ranges::any_of(theScene.worldObjects, [&](const auto& other) {
        return other->solid && other->solid->rank.number != object.solid->rank.number &&
               other->attribute == object.attribute && boxOf(*other, *other).touches(box);
    });
}

void tellOfLostSolid(const Object& before) {
    keepHolesBeside({&before}, nullptr);
    if (!hasJoined(before)) return;
    showViewMessage(
        "The object has a new shape. What you join it to is cut by its faces now, and no "
        "longer by the room that it was.");
}

bool areNear(const Object& a, const Object& b) {
    return lengthVec3(a.position - b.position) <=
           computeBoundingRadius(a) + computeBoundingRadius(b);
}

bool isCopyOf(const SolidRank& a, const SolidRank& b) {
    return a.size == b.size && a.number == b.number && a.copy != b.copy;
}

struct JoinedObject {
    SceneObject* object;
    Box3 reach; // stays the same while it follows its neighbours
};

std::vector<JoinedObject> joinedObjects() {
    std::vector<JoinedObject> joined;
    for (const auto& object : theScene.worldObjects)
        if (object->solid) joined.push_back({object.get(), reachOf(*object)});
    return joined;
}

void letFollow(const std::vector<JoinedObject>& level, const SceneObject& object,
               const Object& before, const SharedSolid& after, const KnownCut* cut = nullptr) {
    if (!before.solid || !after || before.solid == after || editor.addedObjectMode) return;
    // A copy that lies on its original is joined with nobody yet, and that one keeps the place.
    const auto isTwin = [&](const JoinedObject& other) {
        return isCopyOf(other.object->solid->rank, before.solid->rank) &&
               other.object->position == before.position &&
               other.object->rotation == before.rotation;
    };
    if (std::ranges::any_of(level, isTwin)) return;
    const Box3 place =
        cut ? boxOf(cut->tool, solidOf(cut->tool)->mesh()) : boxOf(before, before.solid->mesh());
    std::vector<SceneObject*> others;
    for (const auto& [other, reach] : level)
        if (other != &object && !(cut && std::ranges::count(cut->done, other)) &&
            other->attribute == object.attribute && reach.touches(place))
            others.push_back(other);
    const auto solids = solidsBeside({others.begin(), others.end()}, before, after);
    for (size_t i = 0; i < others.size(); ++i) giveSolid(*others[i], solids[i]);
}

// The next join closes what has opened beside them.
void markMovedOpenings(SceneObject& object) {
    if (editor.addedObjectMode) return;
    bool hasNeighbour = false;
    for (const auto& room : theScene.worldObjects) {
        if (!room->solid || !areNear(*room, object)) continue;
        hasNeighbour = hasNeighbour || room.get() != &object;
        giveSolid(*room, withMovedOpenings(room->solid));
    }
    if (hasNeighbour)
        showViewMessage("Its openings have moved. If a slit shows beside them, join it with its "
                        "neighbour once more.");
}

} // namespace

std::vector<SceneObject*> currentObjectAlone() {
    if (SceneObject* current = currentObject()) return {current};
    return {};
}

std::vector<SceneObject*> allObjectsOf(const ObjectList& list) {
    std::vector<SceneObject*> objects;
    for (const auto& object : list) objects.push_back(object.get());
    return objects;
}

Result<void> replaceMeshes(const std::vector<SceneObject*>& objects,
                           const std::function<Result<Object>(const Object&)>& make) {
    std::vector<std::optional<Result<Object>>> meshes(objects.size());
    parallelFor(objects.size(), [&](size_t i) { meshes[i].emplace(make(*objects[i])); });
    auto next = meshes.begin();
    return editEach(objects, [&](SceneObject& object) -> Result<void> {
        Result<Object>& mesh = **next++;
        if (mesh && mesh->faces.empty()) return refused("No face of the object would be left.");
        return replaceMesh(object, std::move(mesh));
    });
}

Result<void> changeMeshes(const std::vector<SceneObject*>& objects,
                          const std::function<void(Object&)>& change) {
    if (objects.empty()) return notDone();
    for (SceneObject* object : objects) changeMesh(*object);
    parallelFor(objects.size(), [&](size_t i) { change(*objects[i]); });
    return {};
}

void letNeighboursFollow(const SceneObject& object, const Object& before, const KnownCut* cut) {
    if (before.solid) letFollow(joinedObjects(), object, before, object.solid, cut);
}

void moveVertices(SceneObject& object, const std::function<void(Object&)>& move) {
    changeMesh(object);
    if (!object.solid) return move(object);
    const Object before = copyWholeObject(static_cast<const Object&>(object));
    move(object);
    const SolidFit fit = letSolidFollow(object, positionsOf(before));
    if (fit == SolidFit::sameHoles) letNeighboursFollow(object, before);
    if (fit == SolidFit::newHoles) markMovedOpenings(object);
    if (fit == SolidFit::none) tellOfLostSolid(before);
}

Result<void> reshapeMeshes(const std::vector<SceneObject*>& objects,
                           const std::function<Result<Object>(const Object&)>& make) {
    std::vector<Object> before(objects.size());
    for (size_t i = 0; i < objects.size(); ++i)
        if (objects[i]->solid) before[i] = copyWholeObject(static_cast<const Object&>(*objects[i]));
    const Result<void> done = replaceMeshes(objects, make);
    if (!done) return done;
    std::vector<SolidFit> fits(objects.size(), SolidFit::sameHoles);
    parallelFor(objects.size(), [&](size_t i) {
        if (before[i].solid) fits[i] = refitSolid(*objects[i], before[i]);
    });
    // What one of them loses by another is not given up by it.
    std::vector<SharedSolid> after;
    for (const SceneObject* object : objects) after.push_back(object->solid);
    const std::vector<JoinedObject> level = joinedObjects();
    for (size_t i = 0; i < objects.size(); ++i)
        if (fits[i] == SolidFit::sameHoles) letFollow(level, *objects[i], before[i], after[i]);
    for (size_t i = 0; i < objects.size(); ++i)
        if (fits[i] == SolidFit::none) tellOfLostSolid(before[i]);
    return done;
}

} // namespace korvane
