// The file of the open scene. What the scene names, it looks for beside it.
#pragma once

#include <string>

#include "platform/files.h"

namespace korvane {

inline std::string currentScenePath; // absolute; empty until the scene is saved
inline Bytes sceneUserBlock;         // the picture in that file, a PNG; backups get it too
inline std::string titlePath; // what the window's title names: the scene, or a model opened since

// With its separator; empty for a scene without a file.
inline std::string currentSceneFolder() {
    return currentScenePath.empty() ? "" : folderOf(currentScenePath) + "/";
}

} // namespace korvane
