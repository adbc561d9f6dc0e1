// How the faces of an object lie on its texture, as a picture to paint over.
#pragma once

#include "core/object.h"
#include "formats/images/pixel_image.h"
#include "platform/result.h"

namespace korvane {

// Black edges on white, 1024 pixels a side.
PixelImage drawMappingLayout(const Object& object);

constexpr const char* mappingLayoutFile = "mapping.png"; // in the current folder
Result<void> exportMappingLayoutImage(const Object& object);

} // namespace korvane
