// Opens a scene file, ready to be drawn with its lights. A game begins with these calls, in this
// order:
//
//     startWorld();
//     if (const auto made = openSceneDevice(theRenderDevice, 800, 600); !made) ...
//     const auto loaded = openSceneFile(theScene, path);
//
// A game that builds its level itself calls resetScene (scene/lifecycle.h) in the place of the
// last: then new objects have a white texture, and plants throw their shadows on them.
//
// Without a device, the scene can still be lit, saved and asked by rays. A device that is opened
// after the scene shows it in wrong colours, until the file is opened again.
#pragma once

#include "lighting/lit_scene.h"
#include "scene/file/scene_file.h"
#include "scene/lifecycle.h"
#include "scene/scene_device.h"

namespace korvane {

// To save a scene as soon as it is open, say in another form.
struct SaveAfterLoad {
    std::string path;
    SaveOptions options{}; // without a thumbnail, that of the opened file is kept
};

// Reads, installs and finishes it; the warnings also tell what could not be lit, or why it was not
// saved. What is refused leaves the scene as it was. A scene that was saved without its lighting
// stays so: see `lightingComputed`, and lightScene.
Result<LoadedScene> openSceneFile(Scene& scene, const std::string& path,
                                  const std::optional<SaveAfterLoad>& save = {});

// The last step, after installSceneFile. Gives what the user should be told.
std::vector<std::string> finishLoadedScene(Scene& scene, const LoadedScene& loaded,
                                           const LightingWatcher& watcher = {});

} // namespace korvane
