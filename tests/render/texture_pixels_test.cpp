#include "render/texture_pixels.h"

#include <gtest/gtest.h>

#include "platform/device3d/device.h"

namespace korvane {
namespace {

using Pixels = std::vector<uint8_t>;

// R, G, B, A of pixel (x, y) is told by `of`.
template <class Of>
Pixels picture(int width, int height, const Of& of) {
    Pixels pixels;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            for (const int channel : of(x, y)) pixels.push_back(static_cast<uint8_t>(channel));
    return pixels;
}

Pixels pixelOf(DeviceTexture& texture, int x, int y) {
    const Pixels all = readTextureToImage(texture);
    const auto at = all.begin() + (y * texture.width() + x) * 4;
    return {at, at + 4};
}

TEST(TexturePixels, KeepsAlphaOnlyWhereItIsWanted) {
    const Pixels image = picture(4, 4, [](int, int) { return std::array{0xff, 0x87, 0x3c, 0x99}; });
    for (const bool alpha : {false, true}) {
        const auto texture =
            createTextureOfImage({.width = 4, .height = 4, .alpha = alpha}, {image, 4, 4});
        ASSERT_TRUE(texture);
        EXPECT_EQ(texture->format(), alpha ? FMT_A8R8G8B8 : FMT_X8R8G8B8);
        EXPECT_EQ(pixelOf(*texture, 1, 1), (Pixels{0xff, 0x87, 0x3c, 255}));
    }
    EXPECT_FALSE(createTextureOfImage({.width = 4, .height = 4}, {image, 40, 40}))
        << "too few pixels";
}

TEST(TexturePixels, ScalesByLeavingOutAndMipsByMixing) {
    const Pixels image = picture(256, 128, [](int x, int y) {
        return std::array{x, y, x == 0 && y == 0 ? 80 : 0, 0};
    });
    const auto half = createTextureOfImage({.width = 128, .height = 128}, {image, 256, 128});
    EXPECT_EQ(pixelOf(*half, 50, 50), (Pixels{100, 50, 0, 255}));

    const auto mips =
        createTextureOfImage({.width = 256, .height = 128, .mipChain = true}, {image, 256, 128});
    const uint8_t* first = mips->lockRect(1).bytes;
    EXPECT_EQ(first[0], 60) << "half of the pixel, and of its neighbours above and to the left";
    const uint8_t* last = mips->lockRect(7).bytes; // 2 × 1
    EXPECT_GT(last[6] - last[2], 100);
    EXPECT_NEAR(last[5], last[1], 1);
}

TEST(TexturePixels, CutsWhatLiesOutsideTheTexture) {
    const Pixels image(16 * 16 * 3, 200);
    for (const auto& [x, y, covered] :
         {std::array{-10, -12, 6 * 4}, std::array{5, 6, 3 * 2}, std::array{20, 0, 0},
          std::array{-16, 0, 0}, std::array{-4, -4, 64}}) {
        const auto texture =
            createTextureOfImage({.width = 8, .height = 8}, {Pixels(8 * 8 * 4), 8, 8});
        copyImageToTextureRGB(*texture, x, y, 16, 16, image);
        int count = 0;
        const Pixels result = readTextureToImage(*texture);
        for (size_t i = 0; i < result.size(); i += 4) count += result[i] == 200;
        EXPECT_EQ(count, covered) << x << ' ' << y;
    }
}

} // namespace
} // namespace korvane
