// SWF, version 5: each frame is one shape of flat triangles, the farthest first.
#pragma once

#include <string>

#include "formats/export/screen_triangles.h"

namespace korvane {

Result<void> writeSwfAnimationFile(const std::string& path, PictureSize size,
                                   const TriangleFrames& frames);

} // namespace korvane
