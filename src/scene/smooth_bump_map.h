// Takes the steps out of painted heights.
#pragma once

#include <cstdint>
#include <span>

namespace korvane {

// Each height becomes a weighted mean of those within three texels. The map does not wrap.
void smoothBumpMap(std::span<uint8_t> heights, int width, int height);

} // namespace korvane
