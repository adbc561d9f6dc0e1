// What the panels ask of the program around them.
#pragma once

#include <functional>

namespace korvane {

// Set before the first paint. Buttons whose command is not available look disabled and do nothing.
// Numbers below 100 are not menu commands but fixed actions of the main loop.
inline std::function<bool(int id)> commandIsAvailable = [](int) { return true; };

constexpr int firstCommandId = 100, highestCommandId = 65535;

} // namespace korvane
