// Writes the lines of an added object's property text that scene scripts read. The numbers in them
// are those of the moment: they do not follow later edits.
#pragma once

#include <string>

#include "platform/result.h"

namespace korvane {

struct SceneObject;

// With the shadow and the light that its lines ask for. Refused for an object with morph frames,
// whose text is not saved.
Result<void> setPropertyText(SceneObject& object, std::string text);

// For the current added object. Links tie its selected vertices to where they are, or to the second
// object; the context is the selected world objects.
Result<void> addStaticPhysicLink();
Result<void> addPhysicLink();
Result<void> addDeformableLine(bool withWind);
Result<void> addSelectionContext();

// For the selected added objects, or else for all.
Result<void> setAddedBlocking();
Result<void> resetAddedScripts();

} // namespace korvane
