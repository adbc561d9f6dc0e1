// The two checksums inside a PNG file.
#pragma once

#include <cstdint>

#include "platform/bytes.h"

namespace korvane {

uint32_t crc32(ByteView bytes);
uint32_t adler32(ByteView bytes);

} // namespace korvane
