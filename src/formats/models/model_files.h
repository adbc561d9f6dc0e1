// Model files by their names.
#pragma once

#include <string>

#include "formats/models/loaded_model.h"

namespace korvane {

// By its ending, in any case.
bool isModelFile(const std::string& path);

// A reason begins with the path.
Result<LoadedModel> readModelByExtension(const std::string& path);

} // namespace korvane
