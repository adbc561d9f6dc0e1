#include "scene/bump_textures.h"

#include <random>

#include "render/textures.h"
#include "scene/texture_loading.h"
#include "scene_test.h"

namespace korvane {

struct BumpTextures : SceneTest {
    void setHeights(uint32_t width, uint32_t height, Bytes heights) {
        TextureSlot& bump = theScene.bumpMapSlots[0];
        bump.used = true;
        bump.width = width;
        bump.height = height;
        bump.pixels = std::move(heights);
        buildLightmapTexture(theScene, 0);
    }
    // R, G, B and A; nothing without a texture.
    Bytes pixels(int slot) {
        const auto texture = findTexture(theRenderDevice, slot);
        if (!texture) return {};
        const uint8_t* texels = texture->lockRect(0).bytes;
        Bytes result(texels, texels + texture->width() * texture->height() * 4);
        for (size_t i = 0; i < result.size(); i += 4) std::swap(result[i], result[i + 2]);
        return result;
    }
};

TEST_F(BumpTextures, AFlatMapFacesTheViewerUnderAnOpenSky) {
    theScene.displacementMapping = true;
    setHeights(1, 1, {200});
    EXPECT_EQ(pixels(textureSlots::bumpMaps), (Bytes{128, 128, 255, 200 - 32}));
    setHeights(16, 16, Bytes(256, 0));
    EXPECT_EQ(pixels(textureSlots::horizonMaps), Bytes(16 * 16 * 4, 255));

    theScene.displacementMapping = false;
    setHeights(16, 16, Bytes(256, 0));
    EXPECT_TRUE(pixels(textureSlots::displacementMaps).empty());
    EXPECT_TRUE(pixels(textureSlots::horizonMaps).empty());
}

TEST_F(BumpTextures, ASlopeLeansAndCatchesTheDayLight) {
    // Rises to the right, and falls in the second half.
    Bytes heights;
    for (int i = 0; i < 64; ++i)
        heights.push_back(static_cast<uint8_t>(60 * std::min(i % 8, 7 - i % 8)));
    setHeights(8, 8, heights);
    const Bytes normals = pixels(textureSlots::bumpMaps);
    EXPECT_GT(normals[2 * 4], 200);
    EXPECT_EQ(normals[2 * 4 + 1], 128);
    EXPECT_LT(normals[5 * 4], 60);

    const auto brightness = [&](float x) {
        theScene.dayLightDirection = {x, -1, 0};
        theScene.ambientColor = {1, 1, 1, 1};
        buildLightmapTexture(theScene, 0);
        return pixels(textureSlots::dayShadedTextures)[(64 * 128 + 40) * 4];
    };
    EXPECT_GT(brightness(1), brightness(-1) + 50);
}

TEST_F(BumpTextures, AChangedPartLooksAsAfterAWholeBuildFromAnyDistance) {
    theScene.displacementMapping = true;
    theRenderDevice.settings.mipChains = true;
    constexpr int width = 128, height = 64, levels = 7;
    const auto allLevels = [] {
        Bytes all;
        for (const int slot :
             {textureSlots::bumpMaps, textureSlots::displacementMaps, textureSlots::horizonMaps})
            for (int level = 0; level < levels; ++level) {
                const auto [texels, pitch] = findTexture(theRenderDevice, slot)->lockRect(level);
                all.insert(all.end(), texels, texels + pitch * (height >> level));
            }
        return all;
    };
    setHeights(width, height, Bytes(width * height, 200));
    std::mt19937 random(5);
    for (const TexelRect part : {TexelRect{50, 25, 59, 33},
                                 {0, 0, 3, 5},
                                 {121, 60, 128, 64},
                                 {13, 20, 14, 21},
                                 {30, 2, 100, 62}}) {
        for (int y = part.top; y < part.bottom; ++y)
            for (int x = part.left; x < part.right; ++x)
                theScene.bumpMapSlots[0].pixels[y * width + x] = uint8_t(random());
        updateLightmapTextureRect(theScene, 0, part);
        const Bytes updated = allLevels();
        buildLightmapTexture(theScene, 0);
        EXPECT_TRUE(updated == allLevels()) << part.left;
    }
}

} // namespace korvane
