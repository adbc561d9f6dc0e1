// Every vertex and face of the world objects as text, for those who hunt a fault in a mesh.
#pragma once

#include <string>

#include "scene/scene.h"

namespace korvane {

Result<void> dumpObjectsLog(const Scene& scene, const std::string& path);

} // namespace korvane
