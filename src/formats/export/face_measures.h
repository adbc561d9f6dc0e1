// The text that lists the sides and angles of every face of the world objects, to build them in
// wood or paper.
#pragma once

#include <string>

#include "formats/export/exported_scene.h"
#include "platform/result.h"

namespace korvane {

Result<void> writeFaceMeasureList(const std::string& path, const ExportedScene& scene);

} // namespace korvane
