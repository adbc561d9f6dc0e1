#include "scene/bump_maps.h"

#include <algorithm>
#include <array>
#include <utility>

#include "core/box.h"
#include "core/file_names.h"
#include "formats/compression/block_stream.h"
#include "platform/files.h"
#include "render/software_rasterizer.h"
#include "scene/bump_textures.h"
#include "scene/picture_files.h"
#include "scene/slot_pairs.h"
#include "scene/texture_loading.h"

namespace korvane {
namespace {

PixelImage greyImage(uint32_t width, uint32_t height, Bytes pixels) {
    PixelImage image;
    image.pixels = std::move(pixels);
    image.width = width;
    image.height = height;
    image.grey = true;
    return image;
}

Result<PixelImage> readRawHeights(const std::string& path) {
    constexpr uint32_t longestSide = 1024, headerSize = 8;
    const Result<Bytes> file = readBeginningOfFile(path, headerSize + longestSide * longestSide);
    if (!file) return file.refusal();
    BlockStreamReader in{*file};
    const uint32_t width = readBlockStreamU32(in), height = readBlockStreamU32(in);
    if (width == 0 || height == 0 || width > longestSide || height > longestSide)
        return refused(path + ": the sides of a raw bump map must be 1 to 1024");
    const ByteView heights = readBlockStreamBytes(in, width * height);
    if (heights.size() != width * height) return refused(path + ": the file ends too early");
    return greyImage(width, height, {heights.begin(), heights.end()});
}

PixelImage reliefOf(PixelImage image) {
    if (image.grey) return image;
    const Bytes& rgba = image.pixels;
    const bool hasChannel = image.hasAlpha && !image.hasClearColours;
    bool shapedByAlpha = false;
    for (size_t i = 3; hasChannel && i < rgba.size(); i += 4) shapedByAlpha |= rgba[i] != rgba[3];
    Bytes heights;
    heights.reserve(rgba.size() / 4);
    for (size_t i = 0; i < rgba.size(); i += 4)
        heights.push_back(shapedByAlpha
                              ? rgba[i + 3]
                              : uint8_t((3 * rgba[i] + 6 * rgba[i + 1] + rgba[i + 2]) / 10));
    return greyImage(image.width, image.height, std::move(heights));
}

} // namespace

Result<void> setBumpMap(Scene& scene, int slot, PixelImage picture) {
    if (auto valid = checkSlotNumber(slot); !valid) return valid;
    if (!picture.hasPixels()) return refused("the picture is empty");
    PixelImage heights = reliefOf(std::move(picture));
    TextureSlot& bump = scene.bumpMapSlots[slot] = {};
    bump.used = true;
    bump.pixels = std::move(heights.pixels);
    bump.width = heights.width;
    bump.height = heights.height;
    bump.pixels.resize(size_t(bump.width) * bump.height); // files go by the sides
    buildLightmapTexture(scene, slot);
    return {};
}

PixelImage imageOfBumpMap(const TextureSlot& bump) {
    return greyImage(bump.width, bump.height, bump.pixels);
}

bool isFlatBumpMap(const TextureSlot& bump) {
    return std::ranges::min(bump.pixels) == std::ranges::max(bump.pixels);
}

Result<PixelImage> loadBumpMapFile(const std::string& path) {
    const std::string kind = getFileExtensionUpper(path);
    Result<PixelImage> image =
        kind == "PNG" || kind == "JP2" ? loadImageFileByType(path) : readRawHeights(path);
    if (!image) return image;
    if (!image->damage.empty()) return refused(path + ": " + image->damage);
    if (!image->hasPixels()) return refused(path + ": the picture is empty");
    resizeImageToPowerOfTwo(*image);
    return reliefOf(*std::move(image));
}

Result<PixelImage> renderObjectHeightToBumpMap(const Object& object, uint32_t width,
                                               uint32_t height) {
    const Box box = boundingBox(object);
    const Vec3 size = box.high - box.low;
    if (!(size.x > 0 && size.z > 0)) return refused("Seen from above, the object covers nothing.");

    // The y axis points down, and from above one sees z grow towards the top. Depths run from 1 to
    // 2, for the rasterizer draws none near 0.
    SoftRenderTarget target{int(width), int(height)};
    for (const Face& face : object.faces) {
        std::array<SoftVertex, 3> corners;
        for (int k = 0; k < 3; ++k) {
            const Vec3 p = object.corner(face, k).localPosition - box.low;
            corners[k] = {p.x / size.x * float(width), (1 - p.z / size.z) * float(height),
                          1 + (size.y > 0 ? p.y / size.y : 0)};
        }
        rasterizeTriangle(target, corners, 0);
        rasterizeTriangle(target, {corners[0], corners[2], corners[1]}, 0);
    }
    Bytes heights;
    heights.reserve(target.texels.size());
    for (const SoftTexel& texel : target.texels)
        heights.push_back(uint8_t(std::clamp((2 - texel.depth) * 255, 0.0f, 255.0f)));
    return greyImage(width, height, std::move(heights));
}

void fitTextureToBumpMap(Scene& scene, int slot) {
    TextureSlot& texture = scene.textureSlots[slot];
    const TextureSlot& bump = scene.bumpMapSlots[slot];
    if (!texture.used || !bump.used) return;
    if (texture.width == bump.width && texture.height == bump.height) return;
    if (bump.width != bump.height || isFlatBumpMap(bump)) {
        PixelImage heights = imageOfBumpMap(bump);
        resampleImage(heights, texture.width, texture.height);
        static_cast<void>(setBumpMap(scene, slot, std::move(heights)));
        return;
    }
    PixelImage picture = imageOfSlot(texture);
    resampleImage(picture, bump.width, bump.height);
    texture.pixels = std::move(picture.pixels);
    texture.width = bump.width;
    texture.height = bump.height;
    reuploadTextureSlot(scene, slot);
}

} // namespace korvane
