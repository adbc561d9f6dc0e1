// The file of the open scene. What the scene names, it looks for beside it.
#pragma once

#include <string>

#include "platform/files.h"

namespace korvane {

inline std::string currentScenePath; // absolute; empty until the scene is saved

// With its separator; empty for a scene without a file.
inline std::string currentSceneFolder() {
    return currentScenePath.empty() ? "" : folderOf(currentScenePath) + "/";
}

} // namespace korvane
