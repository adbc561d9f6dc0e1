// Picture content that packs neither well nor badly: flat stretches, slopes and noise.
#pragma once

#include <random>

#include "formats/images/pixel_image.h"

namespace korvane {

inline Bytes randomPixels(size_t size, std::mt19937& random) {
    Bytes pixels(size);
    uint8_t value = 0;
    for (size_t i = 0; i < size; ++i) {
        const uint32_t kind = i / 64 * 2654435761u >> 30;
        if (kind == 0) value = uint8_t(random());
        if (kind == 1) value = uint8_t(value + 3);
        pixels[i] = value;
    }
    return pixels;
}

inline PixelImage randomImage(uint32_t width, uint32_t height, bool grey, bool hasAlpha,
                              std::mt19937& random) {
    PixelImage image;
    image.width = width;
    image.height = height;
    image.grey = grey;
    image.hasAlpha = hasAlpha;
    image.pixels = randomPixels(size_t(width) * height * image.bytesPerPixel(), random);
    if (!grey && !hasAlpha)
        for (size_t i = 3; i < image.pixels.size(); i += 4) image.pixels[i] = 255;
    return image;
}

} // namespace korvane
