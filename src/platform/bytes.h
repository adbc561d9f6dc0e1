// Byte arrays as files, packed blocks and messages hold them.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace korvane {

using Bytes = std::vector<uint8_t>;
using ByteView = std::span<const uint8_t>;

} // namespace korvane
