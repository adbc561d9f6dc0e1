// The one road by which a file becomes the open scene, and the one by which that is saved.
#pragma once

#include <string>
#include <vector>

#include "app/backup.h"
#include "scene/file/scene_file.h"

namespace korvane {

class LoadingBar;

// Shows its progress, and tells the user what was refused or repaired. After a refusal the scene,
// its title and its undo steps are as before.
void openSceneOrBankFile(const std::string& path, const LoadOptions& options = {});

// A bank of textures, then the scene that uses them; or, when one is refused, neither.
void openBankAndScene(const std::string& bankPath, const std::string& scenePath);

// What a program left unsaved, over the scene that it was to become, from which it takes the
// textures that a backup of that moment has not. It is unsaved again.
void openUnsavedWork(const UnsavedWork& work);

// When the file of the open scene was written, as it was opened or saved here.
std::optional<int64_t> timeOfOpenSceneFile();

// Whether `path` is the file of the open scene, and somebody else has written it since it was
// opened or saved here.
bool isSceneFileOfOthers(const std::string& path);

// Replaces a file that is there without asking. Only a success changes the title, the recent files
// and the settings; its warnings are shown here, a refusal by the caller.
Result<void> saveOpenScene(const std::string& path, const SaveOptions& options);

// The open scene as a file would hold it now. With a bar it has a thread of its own.
Result<EncodedScene> encodeOpenScene(const SaveOptions& options, LoadingBar* bar = nullptr);

} // namespace korvane
