#include "formats/images/png_filters.h"

#include <bit>
#include <cstring>

#include "platform/bytes.h"

namespace korvane {
namespace {

// The pixels' bytes are added, averaged and compared in one word or vector for all channels
// of a pixel, as each pixel has to wait for its left neighbour.
template <int channels>
uint32_t loadPixel(const uint8_t* p) {
    if constexpr (channels == 1) return p[0];
    if constexpr (channels == 3) return uint32_t(p[0] | p[1] << 8 | p[2] << 16);
    uint32_t pixel;
    std::memcpy(&pixel, p, sizeof pixel);
    return pixel;
}

uint32_t addBytes(uint32_t a, uint32_t b) {
    return ((a & 0x7F7F7F7F) + (b & 0x7F7F7F7F)) ^ ((a ^ b) & 0x80808080);
}

uint32_t averageBytes(uint32_t a, uint32_t b) { return (a & b) + ((a ^ b) >> 1 & 0x7F7F7F7F); }

template <int channels>
void undoSub(uint8_t* row, size_t size) {
    uint32_t left = 0;
    for (size_t i = 0; i < size; i += channels) {
        left = addBytes(left, loadPixel<channels>(row + i));
        std::memcpy(row + i, &left, channels);
    }
}

void undoUp(uint8_t* row, const uint8_t* above, size_t size) {
    for (size_t i = 0; i < size; ++i) row[i] += above[i];
}

template <int channels>
void undoAverage(uint8_t* row, const uint8_t* above, size_t size) {
    uint32_t left = 0;
    for (size_t i = 0; i < size; i += channels) {
        const uint32_t average = averageBytes(left, loadPixel<channels>(above + i));
        left = addBytes(average, loadPixel<channels>(row + i));
        std::memcpy(row + i, &left, channels);
    }
}

// One 16-bit lane a channel; half of the lanes stay idle.
using Lanes [[gnu::vector_size(16)]] = int16_t;
using ByteLanes [[gnu::vector_size(8)]] = uint8_t;

Lanes toLanes(uint32_t pixel) {
    return __builtin_convertvector(std::bit_cast<ByteLanes>(uint64_t(pixel)), Lanes);
}

uint32_t toPixel(Lanes lanes) {
    return uint32_t(std::bit_cast<uint64_t>(__builtin_convertvector(lanes, ByteLanes)));
}

Lanes distance(Lanes difference) { return difference < 0 ? -difference : difference; }

template <int channels>
void undoPaeth(uint8_t* row, const uint8_t* above, size_t size) {
    Lanes left{}, upLeft{};
    for (size_t i = 0; i < size; i += channels) {
        const Lanes up = toLanes(loadPixel<channels>(above + i));
        const Lanes toLeft = distance(up - upLeft);
        const Lanes toUp = distance(left - upLeft);
        const Lanes toUpLeft = distance((up - upLeft) + (left - upLeft));
        const Lanes nearer = toUp <= toUpLeft ? up : upLeft;
        const Lanes nearest = ((toLeft <= toUp) & (toLeft <= toUpLeft)) ? left : nearer;
        left = (toLanes(loadPixel<channels>(row + i)) + nearest) & 255;
        const uint32_t pixel = toPixel(left);
        std::memcpy(row + i, &pixel, channels);
        upLeft = up;
    }
}

template <int channels>
void undoFilter(uint8_t filterType, uint8_t* row, const uint8_t* above, size_t size) {
    switch (filterType) {
    case 0: return;
    case 1: return undoSub<channels>(row, size);
    case 2: return undoUp(row, above, size);
    case 3: return undoAverage<channels>(row, above, size);
    default: return undoPaeth<channels>(row, above, size); // unknown types count as Paeth
    }
}

template <int channels>
void undoFilters(uint8_t* rows, size_t count, size_t columns) {
    const size_t size = columns * channels;
    const Bytes nothing(size);
    const uint8_t* above = nothing.data();
    for (; count > 0; --count, rows += 1 + size) {
        undoFilter<channels>(rows[0], rows + 1, above, size);
        above = rows + 1;
    }
}

} // namespace

void undoPngFilters(uint32_t channels, uint8_t* rows, size_t count, size_t columns) {
    if (channels == 1) undoFilters<1>(rows, count, columns);
    if (channels == 3) undoFilters<3>(rows, count, columns);
    if (channels == 4) undoFilters<4>(rows, count, columns);
}

} // namespace korvane
