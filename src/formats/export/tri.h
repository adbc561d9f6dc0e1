// TRI: an animation as flat triangles with their texture coordinates, the nearest first.
#pragma once

#include <string>

#include "formats/export/screen_triangles.h"

namespace korvane {

Result<void> writeTriFile(const std::string& path, PictureSize size, const TriangleFrames& frames);

} // namespace korvane
