#include "editing/key_commands.h"

#include <algorithm>
#include <utility>

#include "animation/key_blend.h"
#include "editing/object_bones.h"
#include "editing/undo.h"
#include "editor/editor_state.h"
#include "editor/orbit_camera.h"

namespace korvane {
namespace {

template <class Visit>
void forEachObject(const Visit& visit) {
    for (const ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects})
        for (const auto& object : *list) visit(*object);
}

void restWhereItStands(SceneObject& object) {
    object.animationKeys =
        restingKeys(object.position, object.rotation, theScene.animation.keyCount);
}

bool canEditKeys() {
    giveKeysToNewObjects();
    return theScene.animation.keyCount > 0 && !editor.animationPlayState;
}

bool areAlike(const std::vector<PlacementKey>& keys) {
    return std::ranges::all_of(keys, [&](const PlacementKey& key) {
        return key.position == keys[0].position && key.rotation == keys[0].rotation &&
               key.orientation == keys[0].orientation;
    });
}

// No key takes the object away from this place, which may be another one than that of its keys. A
// body that was baked at rest has its turn in its keys alone, as long as it stands there.
bool restsAt(const std::vector<PlacementKey>& keys, Vec3 position, Vec3 rotation) {
    if (keys.empty()) return true;
    const bool isTurned = keys[0].orientation != Quaternion() && keys[0].position == position &&
                          keys[0].rotation == rotation;
    return areAlike(keys) && !isTurned;
}

Result<void> storeKeys(bool following, const std::function<void(int key)>& store) {
    if (!canEditKeys()) return notDone();
    SceneAnimation& animation = changeAllKeys();
    const int last = following ? animation.keyCount : animation.currentKey;
    for (int key = animation.currentKey; key <= last; ++key) {
        animation.keyStored[key] = 1;
        store(key);
    }
    return {};
}

bool hasKeysBetween() {
    return canEditKeys() && theScene.animation.currentKey - theScene.animation.previousKey > 1;
}

template <class Key>
void interpolate(std::vector<Key>& keys) {
    const int first = theScene.animation.previousKey, last = theScene.animation.currentKey;
    for (int key = first + 1; key < last; ++key)
        keys[key] = blendKeys(keys[first], keys[last], float(key - first) / float(last - first));
}

// After the objects, for the camera circles one of them. A key that knows no place has the two
// other values alone.
void showCurrentCamera() {
    const SceneAnimation& animation = theScene.animation;
    if (!editor.cameraRenderParam) return;
    const CameraKey& key = animation.cameraKeys[animation.currentKey];
    showCameraKey(key);
    if (key.eye != key.target) moveOrbitCamera(key.eye, key.target);
}

// What stands there has its camera and its turns too.
void showCurrentKey() {
    showCurrentCamera();
    turnObjectsByKey();
    editor.paintRequested = true;
}

void place(SceneObject& object, const PlacementKey& key) {
    if (standsAt(object, key)) return;
    object.position = key.position;
    object.rotation = key.rotation;
    object.changed = 1;
}

// A baked body has its turn in its keys, and takes it along when these go.
void keepTurnsOfKeys() {
    for (const auto& object : theScene.addedObjects) {
        if (object->matrixMode == 0) continue;
        const Vec3 turned = eulerDegreesOfMatrix4(currentPlacement(*object).normals);
        changePlacement(*object).rotation = turned;
        object->matrixMode = 0;
    }
}

std::string whatTheKeysTookBack(const std::vector<SceneObject*>& objects) {
    const std::string name = '"' + objects[0]->name + '"';
    const std::string others = std::to_string(objects.size() - 1) + " more";
    const bool rests = areAlike(objects[0]->animationKeys.keys);
    return "The keys took back a move of " + (objects.size() > 1 ? name + " and " + others : name) +
           ". To keep it: Ctrl+Z, then " +
           (rests ? "\"Reset Object\"" : "\"Store this to animation Key\"") +
           " in \"Render Parameters / Animations\".";
}

} // namespace

void giveKeysToNewObjects() {
    SceneAnimation& animation = theScene.animation;
    if (animation.keyCount == 0) return;
    // A game may have set that number alone.
    const size_t length = animation.keyCount + 1;
    if (animation.cameraKeys.empty())
        animation.cameraKeys = {animation.cameraStart = currentCameraKey()};
    animation.cameraKeys.resize(length, CameraKey(animation.cameraKeys.back()));
    forEachObject([length](SceneObject& object) {
        std::vector<PlacementKey>& keys = object.animationKeys.keys;
        if (keys.empty())
            restWhereItStands(object);
        else
            keys.resize(length, PlacementKey(keys.back()));
    });
}

bool letRestingKeysFollowObjects() {
    giveKeysToNewObjects();
    bool anyFollowed = false;
    for (ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects})
        for (size_t i = 0; i < list->size(); ++i) {
            SceneObject& object = *(*list)[i];
            const std::vector<PlacementKey>& keys = object.animationKeys.keys;
            if (keys.empty() || standsAt(object, keys[0]) || !areAlike(keys)) continue;
            const ObjectKeys kept = object.animationKeys;
            noteInNewestStep([list, i, kept] { (*list)[i]->animationKeys = kept; });
            restWhereItStands(object);
            anyFollowed = true;
            // Another start was set for the bake.
            if (kept.startPosition != kept.keys[0].position)
                object.animationKeys.startPosition = kept.startPosition;
            if (kept.startRotation != kept.keys[0].rotation)
                object.animationKeys.startRotation = kept.startRotation;
        }
    return anyFollowed;
}

CameraKey currentCameraKey() {
    return {editor.cameraEye, editor.cameraTarget, editor.cameraPanOffset, editor.cameraDistance};
}

void showCameraKey(const CameraKey& key) {
    editor.cameraEye = key.eye;
    editor.cameraTarget = key.target;
    editor.cameraPanOffset = key.offset;
    editor.cameraDistance = key.distance;
}

ObjectKeys& changeObjectKeys(SceneObject& object) {
    const int number = numberOf(object);
    ObjectList& list = findObject(theScene.worldObjects, number) == &object ? theScene.worldObjects
                                                                            : theScene.addedObjects;
    noteForUndo(
        [&list, number, kept = object.animationKeys] { list[number]->animationKeys = kept; });
    editor.paintRequested = true;
    return object.animationKeys;
}

SceneAnimation& changeAllKeys() {
    std::vector<ObjectKeys> keys;
    forEachObject([&](const SceneObject& object) { keys.push_back(object.animationKeys); });
    noteForUndo([kept = theScene.animation, keys = std::move(keys)] {
        SceneAnimation& animation = theScene.animation;
        const SceneAnimation now = std::exchange(animation, kept);
        animation.speed = now.speed;
        animation.previousKey = std::min(now.previousKey, kept.keyCount);
        auto next = keys.begin();
        forEachObject([&](SceneObject& object) { object.animationKeys = *next++; });
    });
    editor.paintRequested = true;
    return theScene.animation;
}

bool isMovedByKeys(const SceneObject& object) {
    return !restsAt(object.animationKeys.keys, object.position, object.rotation);
}

void letKeysFollowPivot(SceneObject& object, Vec3 oldPosition, Vec3 oldRotation) {
    if (object.animationKeys.keys.empty() || standsAt(object, {oldPosition, oldRotation, {}}))
        return;
    ObjectKeys& keys = changeObjectKeys(object);
    if (restsAt(keys.keys, oldPosition, oldRotation)) return restWhereItStands(object);

    const Matrix4 intoOldAxes = setMatrix4Transposed(placementOfKey({{}, oldRotation, {}}).normals);
    if (object.rotation != oldRotation) {
        const Matrix4 turn = composePlacement(object).normals * intoOldAxes;
        transformMeshAndBones(changeObject(object), {turn, turn});
        object.rotation = oldRotation;
    }
    const Vec3 shift = transformDirectionMatrix4(object.position - oldPosition, intoOldAxes);
    const auto follow = [&](const PlacementKey& key) {
        const bool isShown = key.position == oldPosition && key.rotation == oldRotation &&
                             key.orientation == Quaternion();
        return isShown ? object.position
                       : transformPointMatrix4(shift, placementOfKey(key).positions);
    };
    const size_t shown = size_t(theScene.animation.currentKey);
    const bool standsAtKey = shown < keys.keys.size() && keys.keys[shown].position == oldPosition &&
                             keys.keys[shown].rotation == oldRotation;
    keys.startPosition = follow({keys.startPosition, keys.startRotation, {}});
    for (PlacementKey& key : keys.keys) key.position = follow(key);
    // The key of a baked body has gone another way than its angles tell.
    if (standsAtKey) object.position = keys.keys[shown].position;
}

Result<void> allocateAnimationKeys(int keyCount) {
    keyCount = std::clamp(keyCount, 0, maxKeyCount);
    if (editor.animationPlayState || keyCount == theScene.animation.keyCount) return notDone();
    giveKeysToNewObjects();
    // Without keys everything stays where it is seen. Else the scene goes along to key 0, or the
    // next store would overwrite that with another key.
    if (keyCount == 0)
        keepTurnsOfKeys();
    else if (theScene.animation.currentKey != 0)
        applyFirstKeyInEdit();
    SceneAnimation& animation = changeAllKeys();
    animation.keyCount = keyCount;
    animation.currentKey = animation.previousKey = 0;
    const int length = keyCount ? keyCount + 1 : 0;
    std::fill(animation.keyStored.begin() + length, animation.keyStored.end(), 0);
    if (keyCount == 0) {
        animation.cameraKeys.clear();
        forEachObject([](SceneObject& object) { object.animationKeys.keys.clear(); });
    }
    giveKeysToNewObjects();
    return {};
}

Result<void> setAnimationSpeed(int speed) {
    if (speed == theScene.animation.speed) return notDone();
    noteForUndo([before = theScene.animation.speed] { theScene.animation.speed = before; });
    theScene.animation.speed = speed;
    return {};
}

void discardAnimationKeys() {
    if (theScene.animation.keyCount > 0) showCameraKey(theScene.animation.cameraStart);
    theScene.animation = {};
    forEachObject([](SceneObject& object) { object.animationKeys = {}; });
}

void goToAnimationKey(int key) {
    SceneAnimation& animation = theScene.animation;
    const int shown = animation.currentKey;
    if (key == shown || std::max(key, shown) > animation.keyCount) return;
    animation.currentKey = key;
    forEachObject([=](SceneObject& object) {
        const std::vector<PlacementKey>& keys = object.animationKeys.keys;
        if (!keys.empty() && standsAt(object, keys[shown])) place(object, keys[key]);
    });
    showCurrentCamera();
    editor.paintRequested = true;
}

void applyAnimationKey(int key) {
    if (!canEditKeys()) return;
    const int shown = theScene.animation.currentKey;
    key = std::clamp(key, 0, theScene.animation.keyCount);
    std::vector<SceneObject*> moved;
    forEachObject([&](SceneObject& object) {
        if (!standsAt(object, object.animationKeys.keys[shown])) moved.push_back(&object);
    });
    static_cast<void>(runUndoable("translation", [&] {
        for (SceneObject* object : moved)
            place(changePlacement(*object), object->animationKeys.keys[shown]);
        if (!moved.empty()) noteForUndo([shown] { goToAnimationKey(shown); });
        goToAnimationKey(key);
        return Result<void>();
    }));
    if (!moved.empty()) showViewMessage(whatTheKeysTookBack(moved));
    showCurrentKey();
}

void applyFirstKeyInEdit() {
    const int shown = theScene.animation.currentKey;
    if (shown != 0) noteForUndo([shown] { goToAnimationKey(shown); });
    applyAnimationKey(0);
}

void followNewKeys() {
    if (theScene.animation.keyCount == 0) return;
    forEachObject([](SceneObject& object) {
        const PlacementKey& key = object.animationKeys.keys[theScene.animation.currentKey];
        if (!standsAt(object, key)) place(changePlacement(object), key);
    });
    showCurrentKey();
}

void turnObjectsByKey() {
    for (const auto& object : theScene.addedObjects)
        turnByKey(*object, object->animationKeys.keys, theScene.animation.currentKey);
}

Result<void> storeObjectsAnimationKey(bool following) {
    return storeKeys(following, [](int key) {
        forEachObject([key](SceneObject& object) {
            object.animationKeys.keys[key].position = object.position;
            object.animationKeys.keys[key].rotation = object.rotation;
        });
    });
}

Result<void> storeCameraAnimationKey(bool following) {
    return storeKeys(following,
                     [](int key) { theScene.animation.cameraKeys[key] = currentCameraKey(); });
}

Result<void> interpolateObjectAnimationKeys() {
    if (!hasKeysBetween() || !currentObject()) return notDone();
    interpolate(changeObjectKeys(*currentObject()).keys);
    return {};
}

Result<void> interpolateCameraAnimationKeys() {
    if (!hasKeysBetween()) return notDone();
    interpolate(changeCameraKeys().cameraKeys);
    return {};
}

Result<void> resetAllAnimationKeys() {
    if (!canEditKeys()) return notDone();
    changeAllKeys().cameraStart = currentCameraKey();
    forEachObject(restWhereItStands);
    return resetCameraAnimationKeys();
}

Result<void> resetCameraAnimationKeys() {
    if (!canEditKeys()) return notDone();
    SceneAnimation& animation = changeAllKeys();
    animation.keyStored = {};
    animation.loopCount = 0;
    std::ranges::fill(animation.cameraKeys, animation.cameraStart);
    return {};
}

Result<void> resetSelectedObjectAnimationKeys() {
    SceneObject* object = currentObject();
    if (!canEditKeys() || !object) return notDone();
    changeObjectKeys(*object);
    restWhereItStands(*object);
    return {};
}

Result<void> setSelectedObjectAnimationStart() {
    SceneObject* object = currentObject();
    if (!canEditKeys() || !object) return notDone();
    ObjectKeys& keys = changeObjectKeys(*object);
    keys.startPosition = object->position;
    keys.startRotation = object->rotation;
    return {};
}

void freeAnimationKeys() {
    giveKeysToNewObjects();
    if (theScene.animation.keyCount > 0)
        forEachObject([](SceneObject& object) {
            object.position = object.animationKeys.startPosition;
            object.rotation = object.animationKeys.startRotation;
            object.matrixMode = 0;
            object.changed = 1;
        });
    discardAnimationKeys();
    editor.paintRequested = true;
}

} // namespace korvane
