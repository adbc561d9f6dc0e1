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

TEST(TexturePixels, TakesTheFormatThatTheDeviceHas) {
    const Pixels image = picture(4, 4, [](int, int) { return std::array{0xff, 0x87, 0x3c, 0x99}; });
    struct Case {
        TextureWish wish;
        std::vector<DeviceFormat> missing;
        DeviceFormat expected;
        Pixels pixel;
    };
    const TextureWish wide{.width = 4, .height = 4},
        narrow{.width = 4, .height = 4, .sixteenBits = true};
    TextureWish alpha = wide, narrowAlpha = narrow;
    alpha.alpha = narrowAlpha.alpha = true;
    const DeviceCaps all = deviceCaps();
    for (const auto& [wish, missing, expected, pixel] :
         std::vector<Case>{{wide, {}, FMT_X8R8G8B8, {0xff, 0x87, 0x3c, 255}},
                           {alpha, {}, FMT_A8R8G8B8, {0xff, 0x87, 0x3c, 255}},
                           {wide, {FMT_X8R8G8B8}, FMT_A8R8G8B8, {0xff, 0x87, 0x3c, 255}},
                           {narrow, {}, FMT_R5G6B5, {0xf8, 0x84, 0x38, 255}},
                           {narrow, {FMT_R5G6B5}, FMT_X1R5G5B5, {0xf8, 0x80, 0x38, 255}},
                           {narrowAlpha, {}, FMT_A4R4G4B4, {0xf0, 0x80, 0x30, 0x90}}}) {
        for (const DeviceFormat format : missing) deviceCaps().formats[format] = false;
        const auto texture = createTextureOfImage(wish, {image, 4, 4});
        deviceCaps() = all;
        ASSERT_TRUE(texture);
        EXPECT_EQ(texture->format(), expected);
        EXPECT_EQ(pixelOf(*texture, 1, 1), pixel) << expected;
    }
    EXPECT_FALSE(createTextureOfImage(wide, {image, 40, 40})) << "too few pixels";
}

TEST(TexturePixels, DithersWhatTheFormatCutsOff) {
    const auto red = [](int value) {
        const Pixels image = picture(2, 2, [&](int, int) { return std::array{value, 0x42, 0, 0}; });
        const auto texture = createTextureOfImage(
            {.width = 2, .height = 2, .sixteenBits = true, .dither = true}, {image, 2, 2});
        std::array<int, 4> cells; // by rows
        for (int i = 0; i < 4; ++i) cells[i] = pixelOf(*texture, i % 2, i / 2)[0];
        EXPECT_EQ(pixelOf(*texture, 0, 0)[1], 0x44);
        EXPECT_EQ(pixelOf(*texture, 1, 0)[1], 0x40);
        return cells;
    };
    EXPECT_EQ(red(0x0b), (std::array{0x10, 0x08, 0x10, 0x10}));
    EXPECT_EQ(red(0xfd), (std::array{0xf8, 0xf8, 0xf8, 0xf8}));
    EXPECT_EQ(red(0x10), (std::array{0x10, 0x10, 0x10, 0x10}));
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
