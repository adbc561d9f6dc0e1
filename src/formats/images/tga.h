// Uncompressed TGA pictures: 24 and 32 bits a pixel, and 8-bit grey.
#pragma once

#include <string>

#include "formats/images/pixel_image.h"
#include "platform/result.h"

namespace korvane {

// The first row is the lowest one of the picture, whichever way the file has them: texture
// loading turns TGA pictures over.
Result<PixelImage> readTgaFile(const std::string& path, AlphaRule alphaRule = AlphaRule::opaque);
Result<PixelImage> decodeTgaFromMemory(ByteView file, AlphaRule alphaRule = AlphaRule::opaque);

} // namespace korvane
