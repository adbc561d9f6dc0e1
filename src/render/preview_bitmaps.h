// Small pictures of the textures, for windows that are painted without the 3D device.
#pragma once

#include <vector>

#include "render/texture_pixels.h"

namespace korvane {

struct GdiPreview {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels; // 0xRRGGBB, rows from the top, as windows take them
};

// Nearest pixels, without the last column and row of the picture.
GdiPreview createGdiPreviewBitmap(int width, int height, const TextureImage& image);

} // namespace korvane
