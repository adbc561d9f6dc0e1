#include "editing/edit_meshes.h"

#include <algorithm>
#include <utility>

#include "core/solid.h"
#include "editing/joins.h"
#include "editor/editor_state.h"
#include "modelling/following_solids.h"
#include "platform/parallel.h"

namespace korvane {
namespace {

void tellOfLostSolid(const Object& object) {
    if (object.solid->joins.empty()) return;
    showViewMessage(
        "The object has a new shape. What you join it to is cut by its faces now, and no "
        "longer by the room that it was.");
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

std::vector<SceneObject*> objectsOfBothLists() {
    std::vector<SceneObject*> objects = allObjectsOf(theScene.worldObjects);
    for (const auto& added : theScene.addedObjects) objects.push_back(added.get());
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

void moveVertices(SceneObject& object, const std::function<void(Object&)>& move) {
    changeMesh(object);
    auto before = shapeBeforeMove(object);
    move(object);
    letSolidFollow(object, std::move(before));
}

Result<void> reshapeMeshes(const std::vector<SceneObject*>& objects,
                           const std::function<Result<Object>(const Object&)>& make, bool isBevel) {
    std::vector<Object> before(objects.size());
    for (size_t i = 0; i < objects.size(); ++i)
        if (objects[i]->solid) before[i] = copyWholeObject(static_cast<const Object&>(*objects[i]));
    const Result<void> done = replaceMeshes(objects, make);
    if (!done) return done;
    std::vector<char> haveSolid(objects.size(), true);
    parallelFor(objects.size(), [&](size_t i) {
        if (before[i].solid) haveSolid[i] = refitSolid(*objects[i], before[i], isBevel);
    });
    for (size_t i = 0; i < objects.size(); ++i) {
        if (haveSolid[i]) continue;
        tellOfLostSolid(*objects[i]);
        forgetSolid(*objects[i]);
    }
    return done;
}

} // namespace korvane
