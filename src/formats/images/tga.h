// Uncompressed TGA pictures.
#pragma once

#include <string>

#include "formats/images/pixel_image.h"
#include "platform/result.h"

namespace korvane {

// Rows as the file has them, which is from the bottom unless it says otherwise.
Result<PixelImage> readTgaFile(const std::string& path, AlphaRule alphaRule = AlphaRule::opaque);

} // namespace korvane
