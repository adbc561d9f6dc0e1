#include "scene/picture_files.h"

#include <algorithm>

#include "core/file_names.h"
#include "formats/images/jpeg2000.h"
#include "formats/images/png.h"
#include "formats/images/texture_script.h"
#include "formats/images/tga.h"
#include "platform/files.h"

namespace korvane {

namespace {

Result<PixelImage> readTga(const std::string& path, AlphaRule rule) {
    Result<PixelImage> image = readTgaFile(path, rule);
    if (image) turnUpsideDown(*image);
    return image;
}

Result<PixelImage> readPng(const std::string& path, AlphaRule rule) {
    return readPngFile(path, rule);
}

Result<PixelImage> generateImageFromTextureScript(const std::string& path, AlphaRule) {
    Result<TextureGenResult> made = loadTextureGenScript(path);
    if (!made) return made.refusal();
    return std::move(made->image);
}

// What is listed can be chosen in the dialogs, and becomes a texture when it is dropped or named at
// the start.
struct PictureFormat {
    const char* extension;
    Result<PixelImage> (*read)(const std::string& path, AlphaRule rule);
    bool isListed = true;
};

// In the order in which files of one name are tried.
constexpr PictureFormat formats[]{{"PNG", readPng},
                                  {"JP2", readJpeg2000File},
                                  {"TGA", readTga},
                                  {"TX", generateImageFromTextureScript, false},
                                  {"J2K", readJpeg2000File, false}};

const PictureFormat* findFormat(const std::string& path) {
    const std::string extension = getFileExtensionUpper(path);
    for (const PictureFormat& format : formats)
        if (extension == format.extension) return &format;
    return nullptr;
}

} // namespace

bool isPictureFile(const std::string& path) {
    const PictureFormat* format = findFormat(path);
    return format && format->isListed;
}

std::vector<std::string> pictureFileMasks() {
    std::vector<std::string> masks;
    for (const PictureFormat& format : formats)
        if (format.isListed) masks.push_back("*." + std::string(format.extension));
    return masks;
}

bool isTextureScript(const std::string& path) {
    const std::string extension = getFileExtensionUpper(path);
    return extension == "TX" || extension == "TXT";
}

Result<PixelImage> loadImageFileByType(const std::string& path, AlphaRule alphaRule) {
    if (isTextureScript(path)) return generateImageFromTextureScript(path, alphaRule);
    if (const PictureFormat* format = findFormat(path)) return format->read(path, alphaRule);
    return refused(path + ": not a picture of a known kind");
}

bool hasKnownImageType(const std::string& path) {
    return isTextureScript(path) || findFormat(path);
}

std::vector<std::string> filesOfPicture(const std::string& name) {
    const size_t dot = name.find_last_of("./\\");
    const bool hasExtension = dot != std::string::npos && dot > 0 && name[dot] == '.';
    const std::string base = hasExtension ? name.substr(0, dot) : name;
    std::vector<std::string> files;
    for (const PictureFormat& format : formats) files.push_back(base + "." + format.extension);
    return files;
}

Result<PixelImage> loadImageWithAnyExtension(const std::string& name, AlphaRule alphaRule) {
    for (const std::string& path : filesOfPicture(name))
        if (isRegularFile(path)) return loadImageFileByType(path, alphaRule);
    return refused(name + ": no picture of this name");
}

void expandGrey(PixelImage& image) {
    if (!image.grey) return;
    Bytes pixels;
    pixels.reserve(image.pixels.size() * 4);
    for (const uint8_t value : image.pixels) pixels.insert(pixels.end(), 4, value);
    image.pixels = std::move(pixels);
    image.grey = false;
    image.hasAlpha = false;
}

void turnUpsideDown(PixelImage& image) {
    const size_t row = size_t(image.width) * image.bytesPerPixel();
    for (uint32_t top = 0, bottom = image.height; top + 1 < bottom; ++top) {
        --bottom;
        std::swap_ranges(image.pixels.begin() + top * row, image.pixels.begin() + (top + 1) * row,
                         image.pixels.begin() + bottom * row);
    }
}

} // namespace korvane
