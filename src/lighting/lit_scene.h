// Makes a scene ready to be drawn with its lights. All of it belongs to the thread of the 3D
// device.
#pragma once

#include "lighting/lighting_run.h"

namespace korvane {

// When the world objects have their links, light slots and parts, and the atlas its lightmaps:
// builds all that is drawn from them, and sets `lightingComputed`. The watcher is told the rest of
// the way, from `litSceneFinishBegins`.
constexpr float litSceneFinishBegins = 0.6f;
void finishLitScene(Scene& scene, const LightingWatcher& watcher = {});

// What `litCounts` is compared with, to tell that a lighting is stale.
std::array<int, 3> countsOfScene(const Scene& scene);

// After a file was opened. With `hasLighting` it has brought parts and lightmaps. Without, a scene
// with `lightingShown` is lit anew.
Result<LightingFailures> rebuildAfterLoading(Scene& scene, bool hasLighting,
                                             const LightingWatcher& watcher = {});

// With the textures and, in a lit scene, the parts and buffers that depend on it.
void setDisplacementMapping(Scene& scene, bool isOn);

} // namespace korvane
