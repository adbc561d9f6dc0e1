#include "scene/bump_textures.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "platform/parallel.h"
#include "render/textures.h"

namespace korvane {

namespace {

// Heights, or what is made from them; beyond an edge it goes on at the other one.
struct HeightMap {
    Bytes heights;
    int width, height;

    uint8_t at(int x, int y) const {
        return heights[size_t((y + height) % height) * width + (x + width) % width];
    }
};

Vec3 normalOf(const HeightMap& map, const std::array<float, 256>& levels, int x, int y) {
    const float middle = levels[map.at(x, y)];
    const float left = middle - levels[map.at(x - 1, y)], right = levels[map.at(x + 1, y)] - middle;
    const float up = middle - levels[map.at(x, y - 1)], down = levels[map.at(x, y + 1)] - middle;
    const float steepness = 0.8f;
    return normalizeVec3(
        normalizeVec3({left, up, steepness}) + normalizeVec3({right, up, steepness}) +
        normalizeVec3({right, down, steepness}) + normalizeVec3({left, down, steepness}));
}

Bytes normalPixels(const HeightMap& map) {
    std::array<float, 256> levels;
    for (int i = 0; i < 256; ++i) levels[i] = 50 * std::sqrt(i / 255.0f);

    Bytes pixels;
    pixels.reserve(map.heights.size() * 4);
    for (int y = 0; y < map.height; ++y)
        for (int x = 0; x < map.width; ++x) {
            const Vec3 n = normalOf(map, levels, x, y);
            for (const float component : {n.x, n.y, n.z})
                pixels.push_back(static_cast<uint8_t>(component * 127 + 128));
            pixels.push_back(static_cast<uint8_t>(std::max(0, map.at(x, y) - 32)));
        }
    return pixels;
}

// How brightly the day light shines on each texel of the normal map.
std::vector<float> dayLightOn(const Bytes& normals, Vec3 direction) {
    const Vec3 light = normalizeVec3({-direction.x, -direction.z, direction.y + 1});
    std::vector<float> shades;
    shades.reserve(normals.size() / 4);
    for (size_t i = 0; i < normals.size(); i += 4) {
        const Vec3 n = normalizeVec3({(128 - normals[i]) / 127.0f, (128 - normals[i + 1]) / 127.0f,
                                      (normals[i + 2] - 128) / 127.0f});
        shades.push_back(std::clamp(dotVec3(n, light) * 1.1f, 0.0f, 1.0f));
    }
    return shades;
}

Bytes shadedPixels(const Scene& scene, const TextureSlot& texture, const HeightMap& map,
                   const Bytes& normals) {
    const std::vector<float> shades = dayLightOn(normals, scene.dayLightDirection);
    Bytes pixels = texture.pixels;
    uint8_t* pixel = pixels.data();
    for (uint32_t y = 0; y < texture.height; ++y) {
        const float* row =
            &shades[size_t(uint64_t(y) * (map.height - 1) / texture.height) * map.width];
        for (uint32_t x = 0; x < texture.width; ++x, pixel += 4) {
            const float shade = row[uint64_t(x) * (map.width - 1) / texture.width];
            for (int k = 0; k < 3; ++k)
                pixel[k] = static_cast<uint8_t>(std::min(pixel[k] / 255.0f * 2 * shade, 1.0f) *
                                                scene.ambientColor[k] * 255);
        }
    }
    return pixels;
}

// The neighbours weigh 1 2 1, 2 4 2, 1 2 1. Outside the map is 0.
void filterImage121(HeightMap& map) {
    Bytes result(map.heights.size());
    for (int y = 0; y < map.height; ++y)
        for (int x = 0; x < map.width; ++x) {
            int sum = 0;
            for (int j = std::max(0, y - 1); j <= std::min(map.height - 1, y + 1); ++j)
                for (int i = std::max(0, x - 1); i <= std::min(map.width - 1, x + 1); ++i)
                    sum += map.heights[size_t(j) * map.width + i] * (i == x ? 2 : 1) *
                           (j == y ? 2 : 1);
            result[size_t(y) * map.width + x] = static_cast<uint8_t>(sum / 16);
        }
    map.heights = std::move(result);
}

Bytes softHeightPixels(const HeightMap& soft) {
    Bytes pixels;
    pixels.reserve(soft.heights.size() * 4);
    for (const uint8_t height : soft.heights) pixels.insert(pixels.end(), {128, 128, 255, height});
    return pixels;
}

// How high the surroundings rise before the sky, one channel for each direction.
Bytes horizonPixels(const HeightMap& soft) {
    struct Direction {
        int x, y, sign;
    };
    // The last one looks for dips; scenes are made for that.
    constexpr Direction directions[]{{1, 0, 1}, {0, 1, 1}, {-1, 0, 1}, {0, -1, -1}};
    Bytes pixels;
    pixels.reserve(soft.heights.size() * 4);
    for (int y = 0; y < soft.height; ++y)
        for (int x = 0; x < soft.width; ++x)
            for (const Direction& d : directions) {
                float best = 1;
                for (int j = 1; j <= 7; ++j) {
                    const int px = (x + d.x * j + 7 * soft.width) % soft.width;
                    const int py = (y + d.y * j + 7 * soft.height) % soft.height;
                    const float rise = (soft.at(px, py) - soft.at(x, y)) / 255.0f * d.sign;
                    const float run = j / 255.0f;
                    if (rise > 0) best = std::min(best, run / std::sqrt(rise * rise + run * run));
                }
                pixels.push_back(static_cast<uint8_t>(best * 255));
            }
    return pixels;
}

struct DerivedTexture {
    int firstSlot;
    uint32_t width, height;
    Bytes pixels;
};

// Needs no device.
std::vector<DerivedTexture> deriveTextures(const Scene& scene, int slot) {
    const TextureSlot& bump = scene.bumpMapSlots[slot];
    std::vector<DerivedTexture> derived;
    if (!scene.bumpMapping || !bump.used) return derived;

    HeightMap map{bump.pixels, static_cast<int>(bump.width), static_cast<int>(bump.height)};
    derived.push_back({textureSlots::bumpMaps, bump.width, bump.height, normalPixels(map)});

    const TextureSlot& texture = scene.textureSlots[slot];
    if (scene.bumpShadedTextures && texture.used)
        derived.push_back({textureSlots::dayShadedTextures, texture.width, texture.height,
                           shadedPixels(scene, texture, map, derived[0].pixels)});

    if (!scene.displacementMapping) return derived;
    for (int i = 0; i < 4; ++i) filterImage121(map);
    derived.push_back(
        {textureSlots::displacementMaps, bump.width, bump.height, softHeightPixels(map)});
    derived.push_back({textureSlots::horizonMaps, bump.width, bump.height, horizonPixels(map)});
    return derived;
}

void upload(RenderDevice& device, int slot, const std::vector<DerivedTexture>& derived) {
    if (derived.empty()) return;
    releaseTextureSlot(device.textureTable, textureSlots::displacementMaps + slot);
    releaseTextureSlot(device.textureTable, textureSlots::horizonMaps + slot);
    for (const auto& [firstSlot, width, height, pixels] : derived) {
        const int w = static_cast<int>(width), h = static_cast<int>(height);
        createTextureFromPixels(device, alphaTexture, firstSlot + slot, w, h, {pixels, w, h});
    }
}

} // namespace

void buildLightmapTexture(Scene& scene, int slot) {
    upload(*scene.renderDevice, slot, deriveTextures(scene, slot));
}

void rebuildAllLightmapTextures(Scene& scene) {
    // A few at a time: all together could take gigabytes.
    constexpr int batch = 16;
    for (int first = 0; first < sceneTextureCount; first += batch) {
        const auto bumpMaps = std::span(scene.bumpMapSlots).subspan(first, batch);
        if (std::ranges::none_of(bumpMaps, &TextureSlot::used)) continue;
        std::array<std::vector<DerivedTexture>, batch> derived;
        parallelFor(batch, [&](size_t i) { derived[i] = deriveTextures(scene, first + int(i)); });
        for (int i = 0; i < batch; ++i) upload(*scene.renderDevice, first + i, derived[i]);
    }
}

} // namespace korvane
