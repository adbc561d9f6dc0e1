// PNG packs each row as its difference from what the pixels around it let expect.
#pragma once

#include <cstddef>
#include <cstdint>

namespace korvane {

// Turns rows, each behind its filter type, into plain ones, in place.
void undoPngFilters(uint32_t channels, uint8_t* rows, size_t count, size_t columns);

} // namespace korvane
