#include "scene/texture_loading.h"

#include <algorithm>

#include "core/file_names.h"
#include "formats/images/jpeg2000.h"
#include "formats/images/mean_colour.h"
#include "formats/images/png.h"
#include "formats/images/texture_script.h"
#include "platform/files.h"
#include "render/textures.h"
#include "scene/bump_textures.h"
#include "scene/picture_files.h"
#include "scene/slot_pairs.h"

namespace korvane {

namespace {

uint32_t nextTextureSize(uint32_t size) {
    if (size < 2) return size;
    uint32_t result = 2;
    while (result < size && result < 2048) result *= 2;
    return result;
}

void setLook(TextureSlot& slot, const TextureLook& look) {
    slot.opacity = static_cast<uint8_t>(std::clamp(look.opacity, 0, 100));
    slot.overglowMode = static_cast<uint8_t>(look.overglowMode);
    slot.overglowFactors = 0;
    for (int k = 0; k < 3; ++k)
        slot.overglowFactors |= std::clamp(look.overglowFactors[k], 0, 15) << 4 * k;
}

Bytes overglowPixels(const TextureSlot& slot) {
    // Every rule takes a channel by itself.
    std::array<std::array<uint8_t, 3>, 256> table;
    for (int value = 0; value < 256; ++value) {
        const auto v = static_cast<uint8_t>(value);
        table[value] = overglowColour({v, v, v}, slot);
    }
    Bytes pixels = slot.pixels;
    for (size_t i = 0; i < pixels.size(); i += 4)
        for (int k = 0; k < 3; ++k) pixels[i + k] = table[pixels[i + k]][k];
    return pixels;
}

bool isSeenThrough(const PixelImage& image) {
    for (size_t i = 3; image.hasAlpha && i < image.pixels.size(); i += 4)
        if (image.pixels[i] != 255) return true;
    return false;
}

void setAlpha(Bytes& pixels, uint8_t alpha) {
    for (size_t i = 3; i < pixels.size(); i += 4) pixels[i] = alpha;
}

// Takes a slot over when its picture can be decoded.
Result<void> fillSlot(Scene& scene, int number, TextureSlot filled) {
    if (const auto decoded = decodePicture(filled); !decoded) return decoded;
    filled.used = true;
    scene.textureSlots[number] = std::move(filled);
    uploadTexture(scene, number);
    if (texturesChanged) texturesChanged();
    return {};
}

Result<TextureSlot> readTexture(const std::string& path) {
    TextureSlot slot;
    slot.fileName = path;
    if (isTextureScript(path)) {
        Result<TextureGenResult> made = loadTextureGenScript(path);
        if (!made) return made.refusal();
        Result<Bytes> script = readFile(path);
        if (!script) return script.refusal();
        std::string doubts;
        for (const std::string& warning : made->warnings) doubts += "\n" + warning;
        if (!doubts.empty() && textureScriptDoubted) textureScriptDoubted(path + ":" + doubts);
        slot.scriptText = std::move(made->script);
        slot.scriptFile = *std::move(script);
        storePicture(slot, made->image);
    } else {
        Result<PixelImage> image = loadImageFileByType(path);
        if (!image) return image.refusal();
        if (!image->damage.empty()) return refused(path + ": " + image->damage);
        expandGrey(*image);
        resizeImageToPowerOfTwo(*image);
        storePicture(slot, *image);
    }
    return slot;
}

} // namespace

PixelImage imageOfSlot(const TextureSlot& slot) {
    PixelImage image;
    image.pixels = slot.pixels;
    image.width = slot.width;
    image.height = slot.height;
    image.hasAlpha = slot.storesAlpha;
    if (slot.storesAlpha && !slot.hasAlpha) setAlpha(image.pixels, 255);
    return image;
}

void storePicture(TextureSlot& slot, const PixelImage& image) {
    slot.pngBytes =
        image.hasAlpha ? encodePngRgbaToMemory(image) : encodePngRgbToMemory(PngFilter::up, image);
    slot.jpeg2000Bytes.clear();
}

Result<void> decodePicture(TextureSlot& slot) {
    Result<PixelImage> image = slot.pngBytes.empty() ? decodeJpeg2000FromMemory(slot.jpeg2000Bytes)
                                                     : decodePngFromMemory(slot.pngBytes);
    if (!image) return image.refusal();
    if (!image->damage.empty()) return refused(image->damage);
    if (!image->hasPixels()) return refused("the picture is empty");
    expandGrey(*image);
    slot.storesAlpha = image->hasAlpha;
    slot.hasAlpha = isSeenThrough(*image);
    if (!slot.hasAlpha) setAlpha(image->pixels, static_cast<uint8_t>(slot.opacity * 255 / 100));
    slot.pixels = std::move(image->pixels);
    slot.width = image->width;
    slot.height = image->height;
    return {};
}

void uploadTexture(Scene& scene, int number) {
    const TextureSlot& slot = scene.textureSlots[number];
    const int width = static_cast<int>(slot.width), height = static_cast<int>(slot.height);
    const int flags = slot.opacity == 100 && !slot.hasAlpha ? opaqueTexture : alphaTexture;
    createTextureFromPixels(*scene.renderDevice, flags, textureSlots::sceneTextures + number, width,
                            height, {slot.pixels, width, height});
    createTextureFromPixels(*scene.renderDevice, alphaTexture,
                            textureSlots::tintedTextures + number, width, height,
                            {overglowPixels(slot), width, height});
    buildLightmapTexture(scene, number);
}

Result<int> loadTextureFile(Scene& scene, const std::string& path, const TextureLook& look) {
    const std::optional<int> slot = findFreeTextureSlot(scene);
    if (!slot) return refused(path + ": all textures of the scene are in use");
    if (const auto loaded = loadTextureIntoSlot(scene, *slot, path, look); !loaded)
        return loaded.refusal();
    return *slot;
}

std::map<int, std::array<float, 3>> picturesOf(const Scene& scene, const Object& object) {
    std::map<int, std::array<float, 3>> pictures;
    for (const Face& face : object.faces)
        if (checkSlotNumber(face.texture) && scene.textureSlots[face.texture].used &&
            !pictures.contains(face.texture))
            pictures[face.texture] = meanColourOf(scene.textureSlots[face.texture]);
    return pictures;
}

bool arePicturesStill(const std::map<int, std::array<float, 3>>& pictures, const Scene& scene) {
    constexpr float sameColour = 0.02f;
    return std::ranges::all_of(pictures, [&](const auto& known) {
        const auto present = meanColourOf(scene.textureSlots[known.first]);
        return std::ranges::equal(present, known.second, [](float now, float then) {
            return std::abs(now - then) <= sameColour;
        });
    });
}

Result<void> loadTextureIntoSlot(Scene& scene, int slot, const std::string& path,
                                 const TextureLook& look) {
    if (auto valid = checkSlotNumber(slot); !valid) return valid;
    Result<TextureSlot> read = readTexture(path);
    if (!read) return read.refusal();
    read->role = scene.textureSlots[slot].role;
    setLook(*read, look);
    if (const auto filled = fillSlot(scene, slot, *std::move(read)); !filled)
        return refused(path + ": " + filled.reason());
    return {};
}

std::optional<int> findTextureLike(const Scene& scene, const std::string& path) {
    const Result<TextureSlot> read = readTexture(path);
    for (int slot = 0; read && slot < sceneTextureCount; ++slot)
        if (scene.textureSlots[slot].pngBytes == read->pngBytes) return slot;
    return {};
}

Result<void> setTextureFromImage(Scene& scene, int slot, PixelImage image) {
    if (auto valid = checkSlotNumber(slot); !valid) return valid;
    if (!image.hasPixels()) return refused("the picture is empty");
    TextureSlot made;
    made.role = scene.textureSlots[slot].role;
    expandGrey(image);
    resizeImageToPowerOfTwo(image);
    storePicture(made, image);
    setLook(made, {});
    return fillSlot(scene, slot, std::move(made));
}

Result<int> addTextureFromImage(Scene& scene, PixelImage image) {
    const std::optional<int> slot = findFreeTextureSlot(scene);
    if (!slot) return refused("All textures of the scene are in use.");
    if (const auto set = setTextureFromImage(scene, *slot, std::move(image)); !set)
        return set.refusal();
    return *slot;
}

TextureSlot whiteTextureSlot(int size) {
    PixelImage image;
    image.width = image.height = static_cast<uint32_t>(size);
    image.pixels.assign(size_t(size) * size * 4, 255);
    TextureSlot white;
    white.isWhite = true;
    storePicture(white, image);
    setLook(white, {});
    white.used = decodePicture(white).ok();
    return white;
}

void createWhiteTexture(Scene& scene, int size, int slot) {
    static_cast<void>(fillSlot(scene, slot, whiteTextureSlot(size)));
}

TextureLook lookOf(const TextureSlot& slot) {
    TextureLook look{slot.opacity, slot.overglowMode};
    for (int k = 0; k < 3; ++k) look.overglowFactors[k] = slot.overglowFactors >> 4 * k & 15;
    return look;
}

Result<void> buildTextureFromSlot(Scene& scene, int slot, const TextureLook& look) {
    if (auto valid = checkSlotNumber(slot); !valid) return valid;
    TextureSlot built = scene.textureSlots[slot];
    setLook(built, look);
    return fillSlot(scene, slot, std::move(built));
}

void storePaintedPicture(TextureSlot& slot) {
    storePicture(slot, imageOfSlot(slot));
    slot.scriptText.clear();
    slot.scriptFile.clear();
    slot.isWhite = false;
}

void reuploadTextureSlot(Scene& scene, int slot) {
    TextureSlot painted = scene.textureSlots[slot];
    storePaintedPicture(painted);
    static_cast<void>(fillSlot(scene, slot, std::move(painted)));
}

void resizeImageToPowerOfTwo(PixelImage& image) {
    resampleImage(image, nextTextureSize(image.width), nextTextureSize(image.height));
}

void resampleImage(PixelImage& image, uint32_t width, uint32_t height) {
    if (width == image.width && height == image.height) return;
    const uint32_t bytes = image.bytesPerPixel();
    Bytes pixels;
    pixels.reserve(size_t(width) * height * bytes);
    for (uint32_t y = 0; y < height; ++y) {
        const size_t row = uint64_t(y) * image.height / height * image.width;
        for (uint32_t x = 0; x < width; ++x) {
            const uint8_t* pixel = &image.pixels[(row + uint64_t(x) * image.width / width) * bytes];
            pixels.insert(pixels.end(), pixel, pixel + bytes);
        }
    }
    image.pixels = std::move(pixels);
    image.width = width;
    image.height = height;
}

std::array<uint8_t, 3> overglowColour(std::array<uint8_t, 3> colour, const TextureSlot& slot) {
    for (int k = 0; k < 3; ++k) {
        const float v = colour[k] / 255.0f;
        switch (slot.overglowMode) {
        case overglowFourthPower: colour[k] = static_cast<uint8_t>(v * v * v * v * 255); break;
        case overglowCube: colour[k] = static_cast<uint8_t>(v * v * v * 255); break;
        case overglowSquare: colour[k] = static_cast<uint8_t>(v * v * 255); break;
        case overglowByFactors:
            colour[k] = static_cast<uint8_t>(
                std::min(colour[k] * (slot.overglowFactors >> 4 * k & 15), 255));
            break;
        }
    }
    return colour;
}

} // namespace korvane
