// The keys of the open scene, as the animation panel edits them. Those that return a `Result` run
// inside an undo step, and are not done without keys or while the scene plays.
#pragma once

#include "editing/edit_objects.h"

namespace korvane {

// An object that is newer than the keys stands still where it is now. Where keys are missing, the
// last one goes on.
void giveKeysToNewObjects();

// An object that no key moves has its keys where it stands now, however often it was moved since it
// got them. For whatever is going to pose the scene by its keys. Tells whether there was one.
bool letRestingKeysFollowObjects();

CameraKey currentCameraKey();
void showCameraKey(const CameraKey& key);

// Before the keys of one object are changed, and before any number of keys are.
ObjectKeys& changeObjectKeys(SceneObject& object);
SceneAnimation& changeAllKeys();

// Whether its keys take it anywhere else than where it stands.
bool isMovedByKeys(const SceneObject& object);

// After an edit that has given the object another pivot or other axes, but left its shape where it
// was in the world. One that its keys move gets its old axes back, since they hold angles.
void letKeysFollowPivot(SceneObject& object, Vec3 oldPosition, Vec3 oldRotation);

// The number of the last key; 0 drops all. New keys repeat the last one. Key 0 becomes current.
Result<void> allocateAnimationKeys(int keyCount);

Result<void> setAnimationSpeed(int speed); // also while the scene plays

// For a new scene: no keys, the slowest speed, and no way back.
void discardAnimationKeys();

// Makes it the current key and puts everything there. Moves that were not stored in the key shown
// before are lost by that, so they get an undo step.
void applyAnimationKey(int key);

// The same in the course of an edit, which is taken back from there.
void applyFirstKeyInEdit();

// Takes along only what stands where the current key puts it. For Undo, whose steps count on the
// places of the key that was shown when they ended.
void goToAnimationKey(int key);

// For an edit that has replaced all keys: everything goes to the one that is current now.
void followNewKeys();

// All added objects, by the current key.
void turnObjectsByKey();

// Into the current key, and with `following` into all after it.
Result<void> storeObjectsAnimationKey(bool following);
Result<void> storeCameraAnimationKey(bool following);

// The keys strictly between the previous and the current one.
Result<void> interpolateObjectAnimationKeys();
Result<void> interpolateCameraAnimationKeys();

Result<void> resetAllAnimationKeys();            // to the scene as it stands
Result<void> resetCameraAnimationKeys();         // to the camera's start
Result<void> resetSelectedObjectAnimationKeys(); // to where it stands
Result<void> setSelectedObjectAnimationStart();  // where the bake starts it

// --- For programs on the engine. The modeller calls none of these. ---

// As discardAnimationKeys, and the objects go back to where the keys start them.
void freeAnimationKeys();

} // namespace korvane
