#pragma once

#include <string>
#include <string_view>

namespace korvane {

// What follows the last '.', in upper case, by which loaders and dialogs choose a format;
// the whole path when it has none.
std::string getFileExtensionUpper(std::string_view path);

} // namespace korvane
