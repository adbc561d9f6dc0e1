#include "scene/mapping_layout.h"

#include <gtest/gtest.h>

#include <limits>

namespace korvane {
namespace {

Object faceOn(Vec2 a, Vec2 b, Vec2 c) {
    Object object;
    for (const Vec2 uv : {a, b, c}) object.vertices.emplace_back().uv = uv;
    object.faces.push_back({.indices = {0, 1, 2}});
    return object;
}

bool isBlack(const PixelImage& image, int x, int y) {
    return image.pixels[(size_t(y) * image.width + x) * 4] == 0;
}

size_t countBlack(const PixelImage& image) {
    size_t count = 0;
    for (int y = 0; y < 1024; ++y)
        for (int x = 0; x < 1024; ++x) count += isBlack(image, x, y);
    return count;
}

TEST(MappingLayout, ShowsTheEdgesOfAFace) {
    const PixelImage image = drawMappingLayout(faceOn({0, 0}, {1, 0}, {0, 1}));
    for (int i = 0; i < 1024; ++i) {
        EXPECT_TRUE(isBlack(image, i, 0));
        EXPECT_TRUE(isBlack(image, 0, i));
        EXPECT_TRUE(i == 0 || isBlack(image, i, 1024 - i));
    }
    EXPECT_EQ(countBlack(image), 1024u + 2 * 1023);
}

TEST(MappingLayout, TakesCoordinatesFromAnywhere) {
    EXPECT_EQ(countBlack(drawMappingLayout(faceOn({0.5f, 0.5f}, {0.5f, 0.5f}, {0.5f, 0.5f}))), 0u);
    // A line through the whole picture, there and back.
    EXPECT_EQ(countBlack(drawMappingLayout(faceOn({-9e5f, 0.5f}, {9e5f, 0.5f}, {9e5f, 0.5f}))),
              1024u);
    const float none = std::numeric_limits<float>::quiet_NaN();
    EXPECT_EQ(countBlack(drawMappingLayout(faceOn({none, 0}, {1e30f, 0}, {0, 0}))), 0u);
}

} // namespace
} // namespace korvane
