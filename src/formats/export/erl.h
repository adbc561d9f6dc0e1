// ERL: a square grid over x and y, and at each of its points the faces that a line along z crosses,
// each with its height and its colour.
#pragma once

#include <functional>
#include <string>

#include "formats/export/exported_scene.h"
#include "platform/result.h"

namespace korvane {

constexpr int finestErlResolution = 8192;

// `progress` gets 0 to 1.
Result<void> writeErlFile(const std::string& path, const ExportedScene& scene, int resolution,
                          const std::function<void(float)>& progress = {});

} // namespace korvane
