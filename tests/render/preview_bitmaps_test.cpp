#include "render/preview_bitmaps.h"

#include <gtest/gtest.h>

namespace korvane {
namespace {

TEST(PreviewBitmaps, ScaleAndDropAlpha) {
    std::vector<uint8_t> pixels;
    for (int y = 0; y < 128; ++y)
        for (int x = 0; x < 128; ++x)
            for (const int value : {255, x, y, 7}) pixels.push_back(static_cast<uint8_t>(value));
    const GdiPreview preview = createGdiPreviewBitmap(96, 48, {pixels, 128, 128});
    ASSERT_EQ(preview.pixels.size(), 96u * 48);
    for (const auto& [x, column] : {std::pair{0, 0}, {3, 3}, {4, 5}, {95, 125}})
        EXPECT_EQ(preview.pixels[24 * 96 + x], 0xff0000u | column << 8 | 63);
}

} // namespace
} // namespace korvane
