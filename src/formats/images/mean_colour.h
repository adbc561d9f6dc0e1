#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>

#include "formats/images/texture_slot.h"

namespace korvane {

// Red, green and blue, from 0 to 1.
inline std::array<float, 3> meanColourOf(const TextureSlot& texture) {
    uint64_t sums[3]{};
    for (size_t i = 0; i < texture.pixels.size(); i += 4)
        for (size_t k = 0; k < 3; ++k) sums[k] += texture.pixels[i + k];
    const double whole = double(std::max<size_t>(texture.pixels.size() / 4, 1)) * 255;
    return {float(sums[0] / whole), float(sums[1] / whole), float(sums[2] / whole)};
}

} // namespace korvane
