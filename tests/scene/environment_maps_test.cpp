#include "scene/environment_maps.h"

#include <gtest/gtest.h>

#include "scene/picture_files.h"

namespace korvane {

namespace {

// Squares of side 16, each of one colour.
PixelImage squares(const std::vector<std::vector<uint8_t>>& reds) {
    PixelImage image;
    image.width = static_cast<uint32_t>(reds[0].size()) * 16;
    image.height = static_cast<uint32_t>(reds.size()) * 16;
    for (uint32_t y = 0; y < image.height; ++y)
        for (uint32_t x = 0; x < image.width; ++x)
            image.pixels.insert(image.pixels.end(), {reds[y / 16][x / 16], 0, 0, 255});
    return image;
}

} // namespace

TEST(EnvironmentMaps, ShowEachFaceInItsDirection) {
    const struct {
        const char* what;
        PixelImage image;
        std::array<uint8_t, 6> reds; // x, z, -x, -z, up, down
    } cases[]{{"cross",
               squares({{0, 10, 0}, {20, 30, 40}, {0, 50, 0}, {0, 60, 0}}),
               {30, 10, 60, 50, 20, 40}},
              {"strip", squares({{10, 20, 30, 40}}), {30, 30, 10, 30, 20, 40}}};
    for (const auto& c : cases) {
        const int n = 64;
        const EnvironmentMaps maps = mapEnvironment(n, c.image, 128);
        const int horizon = n / 2 * n;
        const int places[]{horizon,   horizon + n / 4, horizon + n / 2, horizon + 3 * n / 4,
                           n + n / 3, (n - 1) * n};
        for (int i = 0; i < 6; ++i) {
            EXPECT_EQ(maps.colour[places[i] * 4], c.reds[i]) << c.what << ' ' << i;
            EXPECT_EQ(maps.squared[places[i] * 4], c.reds[i] * c.reds[i] / 256);
        }
        EXPECT_EQ(maps.colour[3], 128);
        // The seam between x and z shows what is beside it.
        EXPECT_EQ(maps.colour[(horizon + n / 8) * 4], c.reds[0]);
    }
}

// Its last square would reach behind the picture.
TEST(EnvironmentMaps, AStripThatIsTooShortIsStretched) {
    PixelImage strip;
    strip.height = 20;
    strip.width = 70;
    for (uint32_t i = 0; i < strip.width * strip.height; ++i)
        strip.pixels.insert(strip.pixels.end(), {uint8_t(i % strip.width), 0, 0, 255});
    const PixelImage cross = mapEnvironment(8, strip, 128).cross;
    const auto redAt = [&](uint32_t x, uint32_t y) {
        return cross.pixels[(y * cross.width + x) * 4];
    };
    for (const uint32_t y : {20, 39}) {
        EXPECT_EQ(redAt(0, y), 17);
        EXPECT_EQ(redAt(59, y), 69);
    }
}

// The ground's first row touches the front, its last row the back.
TEST(EnvironmentMaps, ContinueTheGroundFromFrontToBack) {
    PixelImage image = squares({{0, 0, 0}, {0, 0, 0}, {0, 10, 0}, {0, 0, 0}});
    for (uint32_t y = 40; y < 48; ++y)
        for (uint32_t x = 16; x < 32; ++x) image.pixels[(y * image.width + x) * 4] = 90;
    const int n = 64, horizon = n / 2 * n;
    const EnvironmentMaps maps = mapEnvironment(n, image, 128);
    EXPECT_EQ(maps.colour[(horizon + n * 3 / 4 + 4) * 4], 10); // towards the front
    EXPECT_EQ(maps.colour[(horizon + n * 3 / 4 - 4) * 4], 90);
}

// The square of -x stands on its head.
TEST(EnvironmentMaps, TheHorizonHasNoStepWhereTwoSquaresMeet) {
    PixelImage cross = squares({{0, 0, 0}, {0, 0, 0}, {0, 0, 0}, {0, 0, 0}});
    for (uint32_t y = 0; y < cross.height; ++y)
        for (uint32_t x = 0; x < cross.width; ++x)
            if (y < 24 || y >= 56) cross.pixels[(y * cross.width + x) * 4] = 200;
    for (const float up : {-0.1f, -0.03f, 0.0f, 0.03f, 0.1f})
        EXPECT_NEAR(lookupEnvironmentCross(cross, {-1, 0.999f, up})[0],
                    lookupEnvironmentCross(cross, {-0.999f, 1, up})[0], 1)
            << up;
}

TEST(EnvironmentMaps, TellAMissingPicture) {
    EXPECT_FALSE(buildEnvironmentMaps(64, "no/such/place.png", 128).ok());
}

} // namespace korvane
