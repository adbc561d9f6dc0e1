// How the faces of an object lie on its texture, as a picture to paint over.
#pragma once

#include <string>

#include "core/object.h"
#include "formats/images/pixel_image.h"
#include "platform/result.h"

namespace korvane {

// Black edges on white, 1024 pixels a side.
PixelImage drawMappingLayout(const Object& object);

// Writes it as "mapping.png" into the current folder, or, where somebody has painted over the last
// one, as "mapping1.png" and so on. Gives the name.
Result<std::string> exportMappingLayoutImage(const Object& object);

} // namespace korvane
