// PNG pictures: 8 bits a channel; grey, RGB, palette and RGBA. Transparency beside the
// pixels (tRNS) has no effect.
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

// Grey and RGBA pictures keep every bit. RGB pictures keep the top 5, 6 and 5 bits of red,
// green and blue, which is what textures and exports are tuned to.
Result<void> writePngFile(PngFilter filterType, const PixelImage& image, const std::string& path);
// Always RGB and quickly packed, for screen captures.
Result<void> writePngFileFast(PngFilter filterType, const PixelImage& image,
                              const std::string& path);
// The same in memory, and quickly packed. An empty picture gives no bytes.
Bytes encodePngRgbToMemory(PngFilter filterType, const PixelImage& image);
Bytes encodePngRgbaToMemory(const PixelImage& image);

} // namespace korvane
