// How scripts compute: with 32-bit floats, also between ints, and with ints that wrap.
#pragma once

#include <cmath>
#include <cstdint>

namespace korvane {

// Truncated through 64 bits, of which the low word is kept; 0 for NaN and anything beyond.
inline int32_t truncatedToInt(double value) {
    return std::fabs(value) < 0x1p63 ? int32_t(int64_t(value)) : 0;
}
inline int32_t truncatedToInt(float value) {
    return std::fabs(value) < 0x1p63f ? int32_t(int64_t(value)) : 0;
}

inline int32_t throughFloat(int32_t value) { return truncatedToInt(float(value)); }

// Whether floats hold all of these ints exactly. Then integer instructions, which are faster,
// give what the way through floats would.
template <class... Ints>
bool exactAsFloats(Ints... values) {
    constexpr uint32_t limit = 1 << 24;
    return ((uint32_t(values) + limit) | ...) < 2 * limit;
}

inline int32_t wrappedSum(int32_t a, int32_t b) { return int32_t(uint32_t(a) + uint32_t(b)); }
inline int32_t wrappedDifference(int32_t a, int32_t b) {
    return int32_t(uint32_t(a) - uint32_t(b));
}
inline int32_t wrappedProduct(int32_t a, int32_t b) { return int32_t(int64_t(a) * b); }

// The smallest int has no positive counterpart: divided by -1 it stays as it is.
inline int32_t quotient(int32_t a, int32_t b, int32_t whenZero) {
    if (b == 0) return whenZero;
    return b == -1 ? wrappedDifference(0, a) : a / b;
}
inline int32_t remainder(int32_t a, int32_t b) { return b == 0 || b == -1 ? 0 : a % b; }

} // namespace korvane
