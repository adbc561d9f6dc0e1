// PNG pictures: 8 bits a channel; grey, RGB, palette and RGBA. What is clear in the palette, or by
// its colour, makes an RGBA picture.
#pragma once

#include <string>

#include "formats/images/pixel_image.h"
#include "platform/result.h"

namespace korvane {

// `defaultImageAlpha` is what alpha rules 1, 6 and 7 give to opaque pixels.
Result<PixelImage> readPngFile(const std::string& path, AlphaRule alphaRule = AlphaRule::opaque,
                               uint8_t defaultImageAlpha = 255);
Result<PixelImage> decodePngFromMemory(ByteView file, AlphaRule alphaRule = AlphaRule::opaque,
                                       uint8_t defaultImageAlpha = 255);

enum class PngFilter : uint8_t { none = 0, sub = 1, up = 2, average = 3 };

// Of RGB pictures. Grey and RGBA ones keep every bit.
enum class PngColours {
    forTextures, // the top 5, 6 and 5 bits of red, green and blue
    forPeople,   // all; soft light would show steps
};

Result<void> writePngFile(PngFilter filterType, const PixelImage& image, const std::string& path,
                          PngColours colours = PngColours::forTextures);
// Always RGB and quickly packed, for screen captures.
Result<void> writePngFileFast(PngFilter filterType, const PixelImage& image,
                              const std::string& path,
                              PngColours colours = PngColours::forTextures);
// In memory, and quickly packed. An empty picture gives no bytes.
Bytes encodePngRgbToMemory(PngFilter filterType, const PixelImage& image);
Bytes encodePngRgbaToMemory(const PixelImage& image);

} // namespace korvane
