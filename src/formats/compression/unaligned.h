// Little-endian words from any address. The caller knows that the bytes are there.
#pragma once

#include <bit>
#include <cstdint>
#include <cstring>

namespace korvane {

static_assert(std::endian::native == std::endian::little);

inline uint32_t load32(const uint8_t* from) {
    uint32_t value;
    std::memcpy(&value, from, 4);
    return value;
}

inline uint64_t load64(const uint8_t* from) {
    uint64_t value;
    std::memcpy(&value, from, 8);
    return value;
}

} // namespace korvane
