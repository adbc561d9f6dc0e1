#include "render/preview_bitmaps.h"

#include "render/colour.h"

namespace korvane {

GdiPreview createGdiPreviewBitmap(int width, int height, const TextureImage& image) {
    GdiPreview preview{width, height, {}};
    preview.pixels.reserve(static_cast<size_t>(width) * height);
    for (int y = 0; y < height; ++y) {
        const size_t row = static_cast<size_t>(image.height - 1) * y / height;
        for (int x = 0; x < width; ++x) {
            const size_t column = static_cast<size_t>(image.width - 1) * x / width;
            const uint8_t* pixel = &image.pixels[(row * image.width + column) * 4];
            preview.pixels.push_back(packRgbBytes(pixel));
        }
    }
    return preview;
}

} // namespace korvane
