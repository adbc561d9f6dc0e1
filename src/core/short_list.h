// Names and numbers in a message, which has to fit the screen.
#pragma once

#include <span>
#include <string>

namespace korvane {

// Such as "door, wall, roof and 137 more".
std::string shortList(std::span<const std::string> items, const std::string& separator = ", ");

} // namespace korvane
