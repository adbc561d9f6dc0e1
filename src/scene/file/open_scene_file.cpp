#include "scene/file/open_scene_file.h"

namespace korvane {

Result<LoadedScene> openSceneFile(Scene& scene, const std::string& path) {
    auto file = readSceneFile(path);
    if (!file) return file.refusal();
    auto loaded = installSceneFile(scene, *std::move(file));
    if (!loaded) return loaded.refusal();
    for (std::string& warning : finishLoadedScene(scene, *loaded))
        loaded->warnings.push_back(std::move(warning));
    return loaded;
}

std::vector<std::string> finishLoadedScene(Scene& scene, const LoadedScene& loaded,
                                           const LightingWatcher& watcher) {
    const auto failures =
        rebuildAfterLoading(scene, loaded.lit, loaded.partTessellationRadius, watcher);
    if (!failures) return {failures.reason()};
    std::vector<std::string> warnings;
    for (const auto& [object, reason] : *failures)
        warnings.push_back("World object " + std::to_string(object) + " is not lit: " + reason);
    return warnings;
}

} // namespace korvane
