// Random numbers that never change, so that what grows by them grows the same way everywhere.
#pragma once

#include <array>

namespace korvane {

// 0 to 32767
const std::array<int, 1000>& randomTable();

} // namespace korvane
