// Selects and names many objects at once. A selection ends the other edit modes and begins the
// multiple selection.
#pragma once

#include <string>

#include "platform/result.h"
#include "scene/scene.h"

namespace korvane {

Result<void> selectAllWorld();
Result<void> selectAllAdded();

// Of the edited list; the modes stay.
Result<void> invertSelection();

// "12 objects are selected."
std::string tellSelected(const ObjectList& list);

// Those whose name or property text contains `part`, in the same case. The last one found becomes
// the current object.
//
// While added objects are edited the first only marks world objects: that is how an added object is
// given its context. When the last finds nothing the modes stay.
void selectWorldByName(const std::string& part);
void selectAddedByName(const std::string& part);
void selectAddedByScript(const std::string& part);

// The selected objects, or else all world objects.
Result<void> setObjectNames(const std::string& name);

// Every object of both lists by its number.
Result<void> numberObjectNames();

} // namespace korvane
