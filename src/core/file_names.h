#pragma once

#include <string>
#include <string_view>

namespace korvane {

// What follows the last '.', in upper case, by which loaders and dialogs choose a format;
// the whole path when it has none.
std::string getFileExtensionUpper(std::string_view path);

// --- For programs on the engine. The modeller calls none of these. ---

// Whether there is such a file, no folder, and it may be read.
bool canOpenFile(const std::string& path);

} // namespace korvane
