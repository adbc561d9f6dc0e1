// The one road by which a file becomes the open scene, and the one by which that is saved.
#pragma once

#include <string>
#include <vector>

#include "scene/file/scene_file.h"

namespace korvane {

// Shows its progress, and tells the user what was refused or repaired. After a refusal the scene,
// its title and its undo steps are as before.
void openSceneOrBankFile(const std::string& path, const LoadOptions& options = {});

// A bank of textures, then the scene that uses them; or, when one is refused, neither.
void openBankAndScene(const std::string& bankPath, const std::string& scenePath);

// Replaces a file that is there without asking. Only a success changes the title, the recent files
// and the settings; its warnings are shown here, a refusal by the caller.
Result<void> saveOpenScene(const std::string& path, const SaveOptions& options);

// The open scene as a file would hold it now.
Result<EncodedScene> encodeOpenScene(const SaveOptions& options);

} // namespace korvane
