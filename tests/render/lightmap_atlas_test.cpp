#include "render/lightmap_atlas.h"

#include <gtest/gtest.h>

#include <set>
#include <tuple>

namespace korvane {
namespace {

using Place = std::tuple<int, int, int, int>; // page, x, y, side

Place placeOf(const LightmapAtlas& atlas, int entry) {
    const LightmapPageEntry& e = atlas.lightmapEntries.at(entry);
    return {e.page, e.x, e.y, e.side};
}

struct AtlasTest : testing::Test {
    LightmapAtlas atlas;
};

TEST_F(AtlasTest, FillsAPageBeforeTheNext) {
    ASSERT_TRUE(resetLightmapAtlasTriple(atlas, 16, 1, {}).ok());
    EXPECT_EQ(placeOf(atlas, 0), Place(8, 0, 0, 16));
    EXPECT_EQ(placeOf(atlas, *allocateLightmapCell(atlas, 1)), Place(8, 16, 0, 4));
    EXPECT_EQ(placeOf(atlas, *allocateLightmapCell(atlas, 1)), Place(8, 20, 0, 4));
    EXPECT_EQ(placeOf(atlas, *allocateLightmapCell(atlas, 2)), Place(8, 24, 0, 8));
    for (int i = 0; i < 62; ++i) ASSERT_TRUE(allocateLightmapCellBlock(atlas));
    EXPECT_EQ(placeOf(atlas, *allocateLightmapCellBlock(atlas)), Place(9, 0, 0, 16));
    EXPECT_EQ(placeOf(atlas, *allocateLightmapCell(atlas, 1)), Place(9, 16, 0, 4));
    releaseLightmapPages(atlas);
    EXPECT_FALSE(allocateLightmapCellBlock(atlas).ok());
}

// The renderer finds the same light without its first lamp one page further down.
TEST_F(AtlasTest, LightmapsOfACellLieOnConsecutivePages) {
    for (const int size : {8, 16, 128}) {
        ASSERT_TRUE(resetLightmapAtlasTriple(atlas, size, 8, {}).ok());
        for (int i = 1; i < 8; ++i) ASSERT_TRUE(allocateLightmapCellBlock(atlas));
        std::set<Place> taken;
        for (int cell = 0; cell < 300; ++cell)
            for (int i = 0; i < 8; ++i) {
                const int entry = *allocateLightmapCellBlock(atlas);
                const auto [page, x, y, side] = placeOf(atlas, entry);
                EXPECT_TRUE(taken.insert({page, x, y, side}).second);
                if (i == 0) continue;
                EXPECT_EQ(placeOf(atlas, entry - 1), Place(page - 1, x, y, side));
            }
    }
}

TEST_F(AtlasTest, KeepsPixelsApart) {
    ASSERT_TRUE(resetLightmapAtlasTriple(atlas, 16, 3, {}).ok());
    std::vector<std::vector<uint8_t>> pixels{{}};
    for (int i = 1; i < 40; ++i) {
        const int size = 1 << i % 3, entry = *allocateLightmapCell(atlas, size);
        pixels.emplace_back(size * size * 16 * 4, static_cast<uint8_t>(i * 5));
        setLightmapEntryPixelsRGBA(atlas, entry, pixels.back());
    }
    for (int i = 1; i < 40; ++i) EXPECT_EQ(lightmapEntryPixelsRGBA(atlas, i), pixels[i]);
    EXPECT_EQ(lightmapEntryPixelsRGBA(atlas, 0), std::vector<uint8_t>(16 * 16 * 4)) << "never set";
}

TEST_F(AtlasTest, RefusesSizesThatWouldNeverFit) {
    for (const int size : {-4, 0, 2, 12, 256}) {
        EXPECT_FALSE(resetLightmapAtlasTriple(atlas, size, 1, {}).ok()) << size;
    }
    for (const int lanes : {-1, 0, 16})
        EXPECT_FALSE(resetLightmapAtlasTriple(atlas, 16, lanes, {}).ok()) << lanes;
    ASSERT_TRUE(resetLightmapAtlasTriple(atlas, 16, 1, {}).ok());
    for (const int quarters : {-1, 0, 3, 5})
        EXPECT_FALSE(allocateLightmapCell(atlas, quarters).ok());
}

} // namespace
} // namespace korvane
