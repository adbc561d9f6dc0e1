// One decoded picture, shared by every picture format.
#pragma once

#include <cstdint>
#include <string>

#include "platform/bytes.h"

namespace korvane {

struct PixelImage {
    Bytes pixels; // rows from the top; R, G, B, A a pixel, or one byte when grey
    uint32_t width = 0;
    uint32_t height = 0;
    bool hasAlpha = false;        // the alpha bytes come from the file; writers keep them
    bool hasClearColours = false; // these are alphas of colours, and no channel of their own
    bool grey = false;
    // What a damaged file lost, as a text for the user; the pixels it held are 0. Empty when
    // the picture is whole.
    std::string damage{};

    uint32_t bytesPerPixel() const { return grey ? 1 : 4; }

    // False for the empty picture, and when there are fewer pixels than the sides claim.
    bool hasPixels() const {
        const uint64_t size = uint64_t(width) * height * bytesPerPixel();
        return size != 0 && pixels.size() >= size;
    }
};

// Larger pictures are refused, whatever their format.
constexpr uint64_t maxImagePixels = 1u << 28;

// How a reader fills the alpha of a picture that has none of its own. The numbers are
// stored and passed around by the texture code.
enum class AlphaRule : uint32_t {
    opaque = 0,
    blackIsClear = 1, // R + G + B < 10
    luminance = 2,
    value128 = 3,
    value70 = 4,
    value150 = 5,
    defaultAlpha = 6,
    colourKey = 7, // near magenta in PNG, exact black in the other formats
};

} // namespace korvane
