// Name, kind and environment mapping of the current object, for the dialogs and panels that show
// them. The setters write their line into the journal.
#pragma once

#include <cstdint>
#include <string>

#include "editing/macro_language.h"

namespace korvane {

constexpr size_t longestObjectName = 15; // the view replaces longer ones

Result<void> renameCurrentObject(const std::string& name);
Result<void> setCurrentObjectEnvironment(uint8_t value);
Result<void> setCurrentObjectAttribute(uint32_t kind);

struct CurrentObjectInfo {
    std::string name = "NULL";
    std::string text; // lines between CR LF
};

CurrentObjectInfo formatCurrentObjectInfo();

MacroWords attributeWords();

} // namespace korvane
