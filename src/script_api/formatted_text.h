// Scores and names on the screen: a script lines up values, then draws a format that takes them.
#pragma once

#include <string>
#include <string_view>

namespace korvane {

// "%s", "%c", "%d" and "%f" take one value each; all else is copied.
std::string formatTextParams(std::string_view format);

} // namespace korvane
