// What a command works on, and the only ways in which it may change the open scene. They note in
// the open undo step what they do, and have the view follow.
//
//     Result<void> optimizeCurrentObject() {
//         SceneObject* object = currentObject();
//         if (!object) return notDone();
//         return replaceMesh(*object, optimizeObject(*object));
//     }
//
// Only the main thread calls them: compute on all cores, then store.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "dialogs/messages.h"
#include "editor/current_object.h"

namespace korvane {

// --- What to work on. All give nothing while plants are edited. ---------------------------------

// The selected objects of the edited list in a multiple selection, else the current one.
std::vector<SceneObject*> objectsToEdit();

struct WorldObjectPair {
    SceneObject &current, &second;
};

// Two different world objects; nothing while added objects are edited.
std::optional<WorldObjectPair> worldPairToEdit();

// Why a part of a command was not done, though the whole was. It waits for whoever talks to the
// user.
void notePartialRefusal(const std::string& reason);
std::string takePartialRefusal();

// Goes on when an object is refused. With one object done the whole is done, and the first reason
// is noted as that of a part.
Result<void> editEach(const std::vector<SceneObject*>& objects,
                      const std::function<Result<void>(SceneObject&)>& edit);

// What the user should know of an edit that is done. It waits in `takeRemarks` likewise, a line for
// each sentence, to stand below the name of the command.
void remark(const std::string& sentence);
std::string takeRemarks();

// --- Objects ------------------------------------------------------------------------------------

// Call one of these before changing an object in place: the first that covers the change. Marks of
// the selection need none.
SceneObject& changePlacement(SceneObject& object); // position and rotation; copies no mesh
void giveSolid(SceneObject& object, std::shared_ptr<const Solid> solid);
SceneObject& changeMesh(SceneObject& object);   // any field of `Object`, its traits too
SceneObject& changeObject(SceneObject& object); // also skeleton, keys, stored positions

// The mesh brings its placement. The traits of the object stay, and all that only a `SceneObject`
// has; who wants others sets them after this, without further notice.
Result<void> replaceMesh(SceneObject& object, Result<Object> mesh);

// The new object may be changed in the same step without further notice.
Result<SceneObject*> appendToScene(ObjectList& list, Result<Object> object);

// The last object of the list takes its number. The current and the second object stay the ones
// they were; the one that goes is replaced by the other, or else by a valid number.
void removeFromScene(SceneObject& object);
void removeFromScene(const std::vector<SceneObject*>& objects); // of one list, in this order
void removeUsedUp(const std::vector<SceneObject*>& objects);    // by others, which close the gap

// Upwards, but an object that would move into a gap has its turn at once. The order decides which
// numbers the others get, and journals count on these.
std::vector<SceneObject*> inOrderOfRemoval(const ObjectList& list,
                                           bool (*goes)(const SceneObject&));
bool isSelectedObject(const SceneObject& object);

int numberOf(const SceneObject& object);

// As a message names it: object 3 "CRATE".
std::string describe(const SceneObject& object);

// In its list, which becomes the edited one. The object that was current becomes the second.
void makeCurrent(const SceneObject& object);

// --- Lights and plants, by valid numbers. The last one takes the number of one that goes. -------

const Light* currentLight(); // null when none is chosen
Result<int> addLight(const Light& light);
Light& changeLight(int number);
void removeLight(int number);

Result<int> addVegetal(Vegetal vegetal); // grows it, unless it brings its meshes
Vegetal& changeVegetal(int number);
void removeVegetal(int number);

// For an edit that moves the camera's keys along with the scene.
SceneAnimation& changeCameraKeys();

// --- Settings -----------------------------------------------------------------------------------

// Of the scene. What `change` has really changed is unsaved work; Undo leaves it alone.
void changeSettings(const std::function<void(Scene& scene)>& change);

} // namespace korvane
