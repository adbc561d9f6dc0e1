// How scripts compute: with 32-bit floats, also between ints, and with ints that wrap.
#pragma once

#include <cmath>
#include <cstdint>
#include <cstdlib>

namespace korvane {

// Truncated through 64 bits, of which the low word is kept; 0 for NaN and anything beyond. The
// largest int is 2^31 as a float, and comes back from there.
template <class Real>
int32_t truncatedToInt(Real value) {
    const Real size = std::fabs(value);
    if (size < Real(0x1p31)) return int32_t(value);
    if (value == Real(0x1p31)) return INT32_MAX;
    return size < Real(0x1p63) ? int32_t(int64_t(value)) : 0;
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
inline int32_t wrappedAbs(int32_t a) { return a < 0 ? wrappedDifference(0, a) : a; }

inline int32_t sumAsFloats(int32_t a, int32_t b) {
    const int32_t sum = wrappedSum(a, b);
    return exactAsFloats(a, b, sum) ? sum : truncatedToInt(float(a) + float(b));
}
inline int32_t differenceAsFloats(int32_t a, int32_t b) {
    const int32_t difference = wrappedDifference(a, b);
    return exactAsFloats(a, b, difference) ? difference : truncatedToInt(float(a) - float(b));
}
inline int32_t productAsFloats(int32_t a, int32_t b) {
    const int64_t product = int64_t(a) * b;
    return std::abs(product) < 1 << 24 ? int32_t(product) : truncatedToInt(float(a) * float(b));
}
inline bool isLess(int32_t a, int32_t b) {
    return exactAsFloats(a, b) ? a < b : float(a) < float(b);
}
inline bool isSame(int32_t a, int32_t b) { // whole parts are compared
    return exactAsFloats(a, b) ? a == b : throughFloat(a) == throughFloat(b);
}

// The smallest int has no positive counterpart: divided by -1 it stays as it is.
inline int32_t quotient(int32_t a, int32_t b, int32_t whenZero) {
    if (b == 0) return whenZero;
    return b == -1 ? wrappedDifference(0, a) : a / b;
}
inline int32_t remainder(int32_t a, int32_t b) { return b == 0 || b == -1 ? 0 : a % b; }

} // namespace korvane
