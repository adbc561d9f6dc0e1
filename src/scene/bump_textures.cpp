#include "scene/bump_textures.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>
#include <vector>

#include "platform/parallel.h"
#include "render/textures.h"

namespace korvane {

namespace {

constexpr int blurPasses = 4, horizonSteps = 7;

// Heights, or what is made from them; beyond an edge it goes on at the other one.
struct HeightMap {
    const uint8_t* heights;
    int width, height;

    static int wrapped(int place, int size) {
        return place >= 0 && place < size ? place : (place % size + size) % size;
    }
    uint8_t at(int x, int y) const {
        return heights[size_t(wrapped(y, height)) * width + wrapped(x, width)];
    }
    TexelRect whole() const { return {0, 0, width, height}; }

    // A part with a rim around it. What reaches over an edge is a piece of its own at the other.
    std::vector<TexelRect> around(TexelRect part, int rim) const {
        using Runs = std::vector<std::pair<int, int>>;
        const auto runs = [rim](int from, int to, int size) {
            from -= rim, to += rim;
            if (to - from >= size) return Runs{{0, size}};
            if (from < 0) return Runs{{0, to}, {from + size, size}};
            return to > size ? Runs{{from, size}, {0, to - size}} : Runs{{from, to}};
        };
        std::vector<TexelRect> pieces;
        for (const auto& [top, bottom] : runs(part.top, part.bottom, height))
            for (const auto& [left, right] : runs(part.left, part.right, width))
                pieces.push_back({left, top, right, bottom});
        return pieces;
    }
};

HeightMap heightsOf(const TextureSlot& bump) {
    return {bump.pixels.data(), int(bump.width), int(bump.height)};
}

using Texel = std::array<uint8_t, 4>;

template <class TexelAt>
Bytes pixelsOver(TexelRect part, TexelAt texelAt) {
    constexpr size_t texelsOfTask = 1 << 15;
    const size_t width = part.right - part.left, height = part.bottom - part.top;
    Bytes pixels(width * height * 4);
    parallelForRanges(height, texelsOfTask / width + 1, [&](size_t begin, size_t end) {
        uint8_t* out = &pixels[begin * width * 4];
        for (int y = part.top + int(begin); y < part.top + int(end); ++y)
            for (int x = part.left; x < part.right; ++x)
                out = std::ranges::copy(texelAt(x, y), out).out;
    });
    return pixels;
}

Vec3 normalOf(const HeightMap& map, const std::array<float, 256>& levels, int x, int y) {
    const float middle = levels[map.at(x, y)];
    const float left = middle - levels[map.at(x - 1, y)], right = levels[map.at(x + 1, y)] - middle;
    const float up = middle - levels[map.at(x, y - 1)], down = levels[map.at(x, y + 1)] - middle;
    const float steepness = 0.8f;
    return normalizeVec3(
        normalizeVec3({left, up, steepness}) + normalizeVec3({right, up, steepness}) +
        normalizeVec3({right, down, steepness}) + normalizeVec3({left, down, steepness}));
}

Bytes normalPixels(const HeightMap& map, TexelRect part) {
    std::array<float, 256> levels;
    for (int i = 0; i < 256; ++i) levels[i] = 50 * std::sqrt(i / 255.0f);
    return pixelsOver(part, [&](int x, int y) {
        const Vec3 n = normalOf(map, levels, x, y);
        return Texel{uint8_t(n.x * 127 + 128), uint8_t(n.y * 127 + 128), uint8_t(n.z * 127 + 128),
                     uint8_t(std::max(0, map.at(x, y) - 32))};
    });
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

// The neighbours weigh 1 2 1, 2 4 2, 1 2 1. Outside the image is 0.
void filterImage121(Bytes& image, int width, int height) {
    std::vector<uint16_t> across(image.size() + 2 * size_t(width)); // with an empty row at each end
    for (int y = 0; y < height; ++y) {
        const uint8_t* row = &image[size_t(y) * width];
        for (int x = 0; x < width; ++x)
            across[size_t(y + 1) * width + x] =
                uint16_t((x > 0 ? row[x - 1] : 0) + 2 * row[x] + (x + 1 < width ? row[x + 1] : 0));
    }
    for (size_t i = 0; i < image.size(); ++i)
        image[i] = uint8_t((across[i] + 2 * across[i + width] + across[i + 2 * width]) / 16);
}

// As large as the map, but only the pieces are filled.
Bytes softHeights(const HeightMap& map, const std::vector<TexelRect>& pieces) {
    Bytes soft(size_t(map.width) * map.height);
    for (const TexelRect& piece : pieces) {
        // Each pass carries the darkness of a cut edge one texel inwards.
        const int left = std::max(piece.left - blurPasses, 0);
        const int top = std::max(piece.top - blurPasses, 0);
        const int width = std::min(piece.right + blurPasses, map.width) - left;
        const int height = std::min(piece.bottom + blurPasses, map.height) - top;
        Bytes cut(size_t(width) * height);
        for (int y = 0; y < height; ++y)
            std::copy_n(&map.heights[size_t(top + y) * map.width + left], width,
                        &cut[size_t(y) * width]);
        for (int pass = 0; pass < blurPasses; ++pass) filterImage121(cut, width, height);
        for (int y = piece.top; y < piece.bottom; ++y)
            std::copy_n(&cut[size_t(y - top) * width + piece.left - left], piece.right - piece.left,
                        &soft[size_t(y) * map.width + piece.left]);
    }
    return soft;
}

Bytes softHeightPixels(const HeightMap& soft, TexelRect part) {
    return pixelsOver(part, [&](int x, int y) { return Texel{128, 128, 255, soft.at(x, y)}; });
}

// How far the light may lean to each direction before something stands in its way: run by rise, as
// the lightmaps hold the way to the light.
Bytes horizonPixels(const HeightMap& soft, TexelRect part) {
    struct Direction {
        int x, y, sign;
    };
    // The last one looks for dips; scenes are made for that.
    static constexpr Direction directions[]{{1, 0, 1}, {0, 1, 1}, {-1, 0, 1}, {0, -1, -1}};
    static const auto openness = [] {
        std::array<std::array<uint8_t, 256>, horizonSteps> table;
        for (int step = 0; step < horizonSteps; ++step)
            for (int level = 0; level < 256; ++level) {
                const int run = step + 1;
                table[step][level] = uint8_t(run < level ? run * 255 / level : 255);
            }
        return table;
    }();
    return pixelsOver(part, [&](int x, int y) {
        Texel texel{255, 255, 255, 255};
        const int here = soft.at(x, y);
        for (int k = 0; k < 4; ++k)
            for (int j = 1; j <= horizonSteps; ++j) {
                const Direction& d = directions[k];
                const int rise = (soft.at(x + d.x * j, y + d.y * j) - here) * d.sign;
                texel[k] = std::min(texel[k], openness[j - 1][std::max(rise, 0)]);
            }
        return texel;
    });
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

    const HeightMap map = heightsOf(bump);
    derived.push_back(
        {textureSlots::bumpMaps, bump.width, bump.height, normalPixels(map, map.whole())});

    const TextureSlot& texture = scene.textureSlots[slot];
    if (scene.bumpShadedTextures && texture.used)
        derived.push_back({textureSlots::dayShadedTextures, texture.width, texture.height,
                           shadedPixels(scene, texture, map, derived[0].pixels)});

    if (!scene.displacementMapping) return derived;
    const Bytes softened = softHeights(map, {map.whole()});
    const HeightMap soft{softened.data(), map.width, map.height};
    derived.push_back({textureSlots::displacementMaps, bump.width, bump.height,
                       softHeightPixels(soft, map.whole())});
    derived.push_back(
        {textureSlots::horizonMaps, bump.width, bump.height, horizonPixels(soft, map.whole())});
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

void shadeLightmapTexture(Scene& scene, int slot) {
    const TextureSlot &texture = scene.textureSlots[slot], &bump = scene.bumpMapSlots[slot];
    if (!scene.bumpMapping || !scene.bumpShadedTextures || !texture.used || !bump.used) return;
    const HeightMap map = heightsOf(bump);
    const int width = int(texture.width), height = int(texture.height);
    createTextureFromPixels(
        *scene.renderDevice, alphaTexture, textureSlots::dayShadedTextures + slot, width, height,
        {shadedPixels(scene, texture, map, normalPixels(map, map.whole())), width, height});
}

void updateLightmapTextureRect(Scene& scene, int slot, TexelRect changed) {
    if (!scene.bumpMapping || !scene.bumpMapSlots[slot].used) return;
    const HeightMap map = heightsOf(scene.bumpMapSlots[slot]);
    bool replaced = true;
    const auto renew = [&](int firstSlot, int rim, const HeightMap& from, auto pixelsOf) {
        for (const TexelRect& piece : map.around(changed, rim))
            replaced &= replaceTextureRect(*scene.renderDevice, firstSlot + slot, map.width,
                                           map.height, piece, pixelsOf(from, piece));
    };
    renew(textureSlots::bumpMaps, 1, map, normalPixels);
    if (scene.displacementMapping) {
        const Bytes softened = softHeights(map, map.around(changed, blurPasses + 2 * horizonSteps));
        const HeightMap soft{softened.data(), map.width, map.height};
        renew(textureSlots::displacementMaps, blurPasses, soft, softHeightPixels);
        renew(textureSlots::horizonMaps, blurPasses + horizonSteps, soft, horizonPixels);
    }
    if (!replaced) buildLightmapTexture(scene, slot);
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
