// Model files by their names.
#pragma once

#include <string>
#include <vector>

#include "formats/models/loaded_model.h"

namespace korvane {

// Each of these goes by the ending, in any case.
bool isModelFile(const std::string& path);
bool isFigureFile(const std::string& path); // its model is one figure with frames

// A reason begins with the path.
Result<LoadedModel> readModelByExtension(const std::string& path);

// "*.3D" and so on, for a list of files.
enum class ModelFiles { all, withoutFigures };
std::vector<std::string> modelFileMasks(ModelFiles files);

} // namespace korvane
