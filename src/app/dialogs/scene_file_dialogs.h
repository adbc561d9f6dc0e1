// "Load HOV", "Save HOV", and the comment that the first of them shows.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "scene/file/scene_file.h"

namespace korvane {

struct SceneToLoad {
    std::string path;
    LoadOptions options;
};

// Nothing after "Forget".
std::optional<SceneToLoad> askSceneToLoad();

using SceneSaver = std::function<Result<void>(const std::string& path, SaveOptions options)>;

// Stays open until `save` has succeeded or the user gives up. Only a lit scene has a lighting to
// offer. Who would replace what others have saved is told so.
void askToSaveScene(const std::string& scenePath, bool lit, const SceneSaver& save,
                    const std::function<bool(const std::string& path)>& isOfOthers);

// One that a file can hold. `whenPaused` takes what is typed so far.
std::optional<std::string>
askSceneComment(const std::string& comment,
                const std::function<void(const std::string&)>& whenPaused);

} // namespace korvane
