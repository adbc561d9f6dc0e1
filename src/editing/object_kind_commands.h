// Sets what world objects are, and how added objects behave in the physics.
#pragma once

#include <vector>

#include "core/object_kinds.h"
#include "editing/macro_language.h"

namespace korvane {

struct SceneObject;

// Turns the faces where the new kind would show their other side. False when it is no new one.
bool setKindKeepingLook(SceneObject& object, WorldKind kind);
void tellOfKind(const SceneObject& object); // which the picture does not show

// An object with bones is Exterior, and nothing else.
Result<void> checkKindFits(const SceneObject& object, uint32_t kind);

// Of the current world object or the selected ones. An object that becomes a room, or stops being
// one, has its faces turned, so that it looks as before.
Result<void> setWorldKind(WorldKind kind);
Result<void> setAllExterior();

// What the commands of the "Additionnals" menu work on: the selected added objects, or else all,
// but never tags. Refused unless added objects are edited.
Result<std::vector<SceneObject*>> addedObjectsToSet();

void setShape(SceneObject& object, uint8_t shape); // a `PropKind`
Result<void> setAddedKinds(AddedKind kind);
Result<void> setAddedShapes(PropKind shape);

MacroWords objectKindWords();

} // namespace korvane
