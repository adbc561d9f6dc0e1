#include "editing/edit_objects.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "core/light.h"
#include "core/mesh_limits.h"
#include "core/object_kinds.h"
#include "editing/joins.h"
#include "editing/journal.h"
#include "editing/key_commands.h"
#include "editing/lit_meshes.h"
#include "editing/object_bones.h"
#include "editing/stored_positions.h"
#include "editing/undo.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "editor/open_scene.h"
#include "modelling/object_solids.h"
#include "platform/formatted.h"
#include "scene/vegetals.h"

namespace korvane {
namespace {

std::string partialRefusal, remarks;

struct ObjectPlace {
    ObjectList* list;
    int number;

    SceneObject& object() const { return *(*list)[number]; }
};

// Commands go through a list in its order, so the search starts where the last one ended.
std::optional<ObjectPlace> findIn(ObjectList& list, const SceneObject& object) {
    static size_t lastFound = 0;
    for (size_t i = 0; i < list.size(); ++i) {
        const size_t number = (lastFound + i) % list.size();
        if (list[number].get() != &object) continue;
        lastFound = number;
        return ObjectPlace{&list, int(number)};
    }
    return std::nullopt;
}

ObjectPlace placeOf(const SceneObject& object) {
    if (&object == currentObject()) return {&editedObjects(), editor.currentObjectIndex};
    if (const auto place = findIn(editedObjects(), object)) return *place;
    ObjectList& other = editor.addedObjectMode ? theScene.worldObjects : theScene.addedObjects;
    return findIn(other, object).value_or(ObjectPlace{&other, int(other.size())});
}

SceneObject& markChanged(SceneObject& object) {
    object.changed = 1;
    editor.paintRequested = true;
    return object;
}

struct Standing {
    explicit Standing(const SceneObject& object)
        : position(object.position), rotation(object.rotation) {}

    void giveTo(SceneObject& object) const {
        markChanged(object).position = position;
        object.rotation = rotation;
    }

    Vec3 position, rotation;
};

// The number of keys may have changed while the object was away.
void fitKeysToAnimation(SceneObject& object) {
    std::vector<PlacementKey>& keys = object.animationKeys.keys;
    const int keyCount = theScene.animation.keyCount;
    if (!keys.empty()) keys.resize(keyCount ? keyCount + 1 : 0, PlacementKey(keys.back()));
}

void keepMesh(const SceneObject& object, Object mesh) {
    const uint64_t bytes = memoryOfMesh(mesh);
    noteForUndo(
        [place = placeOf(object), kept = std::make_shared<Object>(std::move(mesh))] {
            static_cast<Object&>(place.object()) = std::move(*kept);
            forgetLitShape(place.object());
            markChanged(place.object());
        },
        &object, KeptOfObject::mesh, bytes);
}

void followRemoval(const ObjectRemoval& removal) {
    const int current = removal.numberAfter(editor.currentObjectIndex);
    const int second = removal.numberAfter(editor.secondObjectIndex);
    if (current >= 0)
        editor.currentObjectIndex = current;
    else if (second >= 0 && editor.currentObjectIndex >= 0)
        editor.currentObjectIndex = second;
    if (editor.secondObjectIndex >= 0)
        editor.secondObjectIndex = second >= 0 ? second : editor.currentObjectIndex;
    clampObjectIndexes();
}

} // namespace

std::vector<SceneObject*> objectsToEdit() {
    recordSelectedObjects();
    std::vector<SceneObject*> objects;
    if (editor.multipleSelectionMode && !editor.vegetalEditMode) {
        for (const auto& object : editedObjects())
            if (object->selected) objects.push_back(object.get());
    } else if (SceneObject* current = currentObject()) {
        objects.push_back(current);
    }
    return objects;
}

std::optional<WorldObjectPair> worldPairToEdit() {
    SceneObject *current = currentObject(), *second = secondObject();
    if (editor.addedObjectMode || !current || !second || current == second) return std::nullopt;
    return WorldObjectPair{*current, *second};
}

Result<void> editEach(const std::vector<SceneObject*>& objects,
                      const std::function<Result<void>(SceneObject&)>& edit) {
    bool anyDone = false;
    std::string reason;
    for (SceneObject* object : objects) {
        const Result<void> done = edit(*object);
        anyDone |= done.ok();
        if (reason.empty()) reason = done.reason();
    }
    if (!anyDone) return refused(reason);
    notePartialRefusal(reason);
    return {};
}

void notePartialRefusal(const std::string& reason) { partialRefusal = reason; }

std::string takePartialRefusal() { return std::exchange(partialRefusal, {}); }

void remark(const std::string& sentence) { remarks += (remarks.empty() ? "" : "\n") + sentence; }

std::string takeRemarks() { return std::exchange(remarks, {}); }

SceneObject& changePlacement(SceneObject& object) {
    if (mustKeepForUndo(object, KeptOfObject::placement))
        noteForUndo([place = placeOf(object),
                     standing = Standing(object)] { standing.giveTo(place.object()); },
                    &object, KeptOfObject::placement);
    return markChanged(object);
}

void giveSolid(SceneObject& object, std::shared_ptr<const Solid> solid) {
    if (solid == object.solid) return;
    if (mustKeepForUndo(object, KeptOfObject::solid))
        noteForUndo(
            [place = placeOf(object), standing = Standing(object), solid = object.solid] {
                standing.giveTo(place.object());
                place.object().solid = solid;
            },
            &object, KeptOfObject::solid);
    object.solid = std::move(solid);
}

SceneObject& changeMesh(SceneObject& object) {
    if (mustKeepForUndo(object, KeptOfObject::mesh))
        keepMesh(object, copyWholeObject(static_cast<const Object&>(object)));
    forgetLitShape(object);
    return markChanged(object);
}

SceneObject& changeObject(SceneObject& object) {
    if (mustKeepForUndo(object, KeptOfObject::whole))
        noteForUndo(
            [place = placeOf(object),
             kept = std::make_shared<SceneObject>(copyWholeObject(object))] {
                kept->selected = place.object().selected;
                kept->litBuffers = std::move(place.object().litBuffers);
                fitKeysToAnimation(place.object() = std::move(*kept));
                forgetLitShape(place.object());
            },
            &object, KeptOfObject::whole, memoryOfMesh(object));
    return markChanged(object);
}

Result<void> replaceMesh(SceneObject& object, Result<Object> mesh) {
    if (!mesh) return mesh.refusal();
    mesh->traits() = object;
    if (object.solid && (!mesh->solid || mesh->solid->rank != object.solid->rank))
        keepOpeningsOf({&object});
    carryBonesOver(object, *mesh);
    object.prop = {}; // a body must not be moved away from under its environment
    Object old = std::exchange(static_cast<Object&>(markChanged(object)), *std::move(mesh));
    const Vec3 oldPosition = old.position, oldRotation = old.rotation;
    const Matrix4 oldAxes = composePlacement(old).normals, change = matrixBetween(old, object);
    if (mustKeepForUndo(object, KeptOfObject::mesh)) keepMesh(object, std::move(old));
    letKeysFollowPivot(object, oldPosition, oldRotation);
    letStoredPositionsFollowPivot(object, oldPosition, oldAxes);
    forgetLitShape(object);
    letLightingFollowPivot(object, change);
    markChanged(object);
    return {};
}

Result<SceneObject*> appendToScene(ObjectList& list, Result<Object> object) {
    if (!object) return object.refusal();
    giveSolidOfItsOwn(*object);
    const Result<int> number = appendObject(list, *std::move(object));
    if (!number) return number.refusal();
    noteForUndo([&list] { dropLastOfOpenScene(list); }, list.back().get(), KeptOfObject::whole);
    return &markChanged(*list.back());
}

void removeUsedUp(const std::vector<SceneObject*>& objects) {
    if (objects.empty()) return;
    ObjectList& list = *placeOf(*objects[0]).list;
    const auto removal = std::make_shared<ObjectRemoval>(removeFromOpenScene(list, objects));
    uint64_t bytes = 0;
    for (SceneObject* object : objects) {
        bytes += memoryOfMesh(*object);
        markChanged(*object).viewBuffer = nullptr;
        object->litBuffers = {};
        object->skinnedBuffers = {};
    }
    noteForUndo(
        [&list, objects, removal] {
            for (SceneObject* object : objects) {
                object->selected &= editor.multipleSelectionMode;
                fitKeysToAnimation(markChanged(*object));
            }
            returnToOpenScene(list, std::move(*removal));
        },
        nullptr, KeptOfObject::nothing, bytes);
    if (&list == &editedObjects() && !editor.vegetalEditMode) followRemoval(*removal);
}

void removeFromScene(const std::vector<SceneObject*>& objects) {
    if (!objects.empty() && placeOf(*objects[0]).list == &theScene.worldObjects)
        keepOpeningsOf({objects.begin(), objects.end()});
    removeUsedUp(objects);
}

void removeFromScene(SceneObject& object) { removeFromScene(std::vector{&object}); }

std::vector<SceneObject*> inOrderOfRemoval(const ObjectList& list,
                                           bool (*goes)(const SceneObject&)) {
    std::vector<SceneObject*> objects;
    for (size_t gap = 0, end = list.size(); gap < end; ++gap)
        for (size_t next = gap; gap < end && goes(*list[next]); next = --end)
            objects.push_back(list[next].get());
    return objects;
}

bool isSelectedObject(const SceneObject& object) { return object.selected; }

int numberOf(const SceneObject& object) { return placeOf(object).number; }

std::string describe(const SceneObject& object) {
    return formatted("object %d \"%s\"", numberOf(object), object.name.c_str());
}

void makeCurrent(const SceneObject& object) {
    const ObjectPlace place = placeOf(object);
    if (editor.vegetalEditMode) return; // the numbers name plants
    const bool sameList = place.list == &editedObjects();
    setAddedObjectMode(place.list == &theScene.addedObjects);
    editor.secondObjectIndex = sameList ? editor.currentObjectIndex : place.number;
    editor.currentObjectIndex = place.number;
}

const Light* currentLight() {
    const int number = editor.currentLightIndex;
    return number >= 0 && number < theScene.lightCount() ? &theScene.lights[number] : nullptr;
}

Result<int> addLight(const Light& light) {
    if (theScene.lightCount() >= maxRenderLights)
        return refused("There is no room for another light.");
    theScene.lights.push_back(light);
    noteForUndo([] { theScene.lights.pop_back(); });
    editor.paintRequested = true;
    return theScene.lightCount() - 1;
}

Light& changeLight(int number) {
    Light& light = theScene.lights[number];
    noteForUndo([number, kept = light] { theScene.lights[number] = kept; });
    editor.paintRequested = true;
    return light;
}

void removeLight(int number) {
    std::vector<Light>& lights = theScene.lights;
    const int last = theScene.lightCount() - 1;
    noteForUndo([number, last, kept = lights[number]] {
        theScene.lights.push_back(kept);
        std::swap(theScene.lights[number], theScene.lights[last]);
    });
    std::swap(lights[number], lights[last]);
    lights.pop_back();
    editor.paintRequested = true;
    if (editor.currentLightIndex >= last) editor.currentLightIndex = -1;
    theScene.lightingComputed = false; // objects name their lights by number
}

Result<int> addVegetal(Vegetal vegetal) {
    const Result<int> added = appendVegetal(theScene, std::move(vegetal));
    if (!added) return added;
    (editor.vegetalEditMode ? editor.currentObjectIndex : editor.newVegetal) = *added;
    noteForUndo([number = *added] {
        theScene.vegetals.pop_back();
        if (editor.newVegetal == number) editor.newVegetal = -1;
        if (editor.poseVegetalIndex == number) editor.poseVegetalIndex = -1;
    });
    editor.paintRequested = true;
    return added;
}

Vegetal& changeVegetal(int number) {
    Vegetal& vegetal = theScene.vegetals[number];
    noteForUndo([number, kept = vegetal] { theScene.vegetals[number] = kept; });
    editor.paintRequested = true;
    return vegetal;
}

void removeVegetal(int number) {
    std::vector<Vegetal>& vegetals = theScene.vegetals;
    const int last = int(vegetals.size()) - 1;
    noteForUndo([number, last, kept = vegetals[number]] {
        theScene.vegetals.push_back(kept);
        std::swap(theScene.vegetals[number], theScene.vegetals[last]);
        if (editor.poseVegetalIndex == number) editor.poseVegetalIndex = last;
    });
    std::swap(vegetals[number], vegetals[last]);
    vegetals.pop_back();
    editor.poseVegetalIndex = numberAfterRemoval(editor.poseVegetalIndex, number, last);
    editor.paintRequested = true;
}

SceneAnimation& changeCameraKeys() {
    SceneAnimation& animation = theScene.animation;
    noteForUndo([start = animation.cameraStart, kept = animation.cameraKeys] {
        theScene.animation.cameraStart = start;
        std::vector<CameraKey>& keys = theScene.animation.cameraKeys; // may be more or fewer by now
        std::copy_n(kept.begin(), std::min(kept.size(), keys.size()), keys.begin());
    });
    return animation;
}

void changeSettings(const std::function<void(Scene& scene)>& change) {
    const SceneSettings before = theScene;
    change(theScene);
    if (theScene.settings() == before) return;
    noteLastAction();
    editor.paintRequested = true;
}

} // namespace korvane
