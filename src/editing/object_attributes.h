// Name, kind and environment mapping of the current object, for the dialogs and panels that show
// them. The setters write their line into the journal.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "editing/macro_language.h"

namespace korvane {

struct SceneObject;

constexpr size_t longestObjectName = 15;

// The view replaces all others.
bool isObjectName(std::string_view name);

// A long name is cut; one with signs that the view would not keep is refused.
Result<void> renameObject(SceneObject& object, const std::string& name);
Result<void> setCurrentObjectEnvironment(uint8_t value);
Result<void> setCurrentObjectAttribute(uint32_t kind);

// After that, of a body: a room shows the one side of its faces, all else in the world the other.
void tellWhenInsideOut(const std::vector<const SceneObject*>& changed);

struct CurrentObjectInfo {
    std::string name = "NULL";
    std::string text; // lines between CR LF
};

CurrentObjectInfo formatCurrentObjectInfo();

MacroWords attributeWords();

} // namespace korvane
