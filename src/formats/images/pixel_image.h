// One decoded picture, shared by every picture format.
#pragma once

#include <cstdint>

#include "platform/bytes.h"

namespace korvane {

struct PixelImage {
    Bytes pixels; // rows from the top; R, G, B, A a pixel, or one byte when grey
    uint32_t width = 0;
    uint32_t height = 0;
    bool hasAlpha = false; // the alpha bytes come from the file; writers keep them
    bool grey = false;

    uint32_t bytesPerPixel() const { return grey ? 1 : 4; }
};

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
