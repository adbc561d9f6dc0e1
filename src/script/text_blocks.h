// The texts of a program serve its scripts as blocks of bytes, with a 0 behind each. Together they
// have a limit: what would pass it gives an empty text and false.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace korvane {

using ScriptTexts = std::vector<std::string>;

bool copyText(ScriptTexts& texts, uint32_t to, uint32_t from);
bool allocateText(ScriptTexts& texts, uint32_t text, int32_t size);

// At most as many bytes as the texts have.
void fillText(std::string& text, int32_t value, int32_t count);
void copyBytes(std::string& to, const std::string& from, int32_t count);

} // namespace korvane
