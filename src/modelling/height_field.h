// A landscape from a grey picture.
#pragma once

#include <cstdint>
#include <span>

#include "core/object.h"

namespace korvane {

struct HeightFieldShape {
    uint32_t side = 32;   // vertices along x and along z, one unit apart; at least 2
    float yPerLevel = 0;  // of darkness, which is 0 for white and 255 for black
    int cutLevel = 0;     // less darkness counts as none
    bool facesUp = false; // else the faces look down
};

// One byte a texel, in rows of `width`; there is at least one. A vertex takes the mean of its block
// of texels. The mesh is centred, and the texture lies over it once.
Object buildHeightField(std::span<const uint8_t> texels, uint32_t width,
                        const HeightFieldShape& shape);

} // namespace korvane
