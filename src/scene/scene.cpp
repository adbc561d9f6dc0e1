#include "scene/scene.h"

#include "core/mesh_limits.h"
#include "scene/editor_state.h"

namespace korvane {

namespace {

// What the mouse tools found lies on objects that may be gone now.
void forgetPicks(Scene& scene) {
    scene.renderDevice->currentContainer = nullptr;
    editor.pickedBoneId = -1;
    editor.editToolDrawFlag = -1;
    editor.faceCreationPickCount = 0;
}

// Gives every reference to a world object its new number, -1 when it is gone.
template <class NewNumber>
void renumberWorldObjects(Scene& scene, const NewNumber& newNumber) {
    for (auto& added : scene.addedObjects)
        if (added->cellIndex >= 0) added->cellIndex = newNumber(added->cellIndex);

    int& selector = editor.drawLimit.selector;
    if (selector != 0) selector = (selector > 0 ? 1 : -1) * (newNumber(std::abs(selector) - 1) + 1);
}

} // namespace

Result<void> checkRoomForObject(const ObjectList& list) {
    if (list.size() < maxSceneObjects) return {};
    return transformRefused();
}

Result<int> appendObject(ObjectList& list, Object object) {
    if (const auto room = checkRoomForObject(list); !room) return room.refusal();
    list.push_back(std::make_unique<SceneObject>(std::move(object)));
    return static_cast<int>(list.size()) - 1;
}

std::unique_ptr<SceneObject> removeObject(Scene& scene, ObjectList& list, int number) {
    if (!findObject(list, number)) return nullptr;
    const int last = static_cast<int>(list.size()) - 1;
    std::swap(list[number], list[last]);
    std::unique_ptr<SceneObject> removed = std::move(list[last]);
    list.pop_back();

    forgetPicks(scene);
    if (&list == &scene.worldObjects)
        renumberWorldObjects(scene, [&](int old) {
            return old == number ? -1 : old == last ? number : old;
        });
    return removed;
}

void clearObjects(Scene& scene, ObjectList& list) {
    list.clear();
    forgetPicks(scene);
    if (&list == &scene.worldObjects) renumberWorldObjects(scene, [](int) { return -1; });
}

ObjectList& editedObjects() {
    return editor.addedObjectMode ? theScene.addedObjects : theScene.worldObjects;
}
SceneObject* currentObject() { return findObject(editedObjects(), editor.currentObjectIndex); }
SceneObject* secondObject() { return findObject(editedObjects(), editor.secondObjectIndex); }

void flagAllObjectsChanged(Scene& scene) {
    for (const ObjectList* list : {&scene.worldObjects, &scene.addedObjects})
        for (const auto& object : *list) object->changed = 1;
}

} // namespace korvane
