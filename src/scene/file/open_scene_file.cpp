#include "scene/file/open_scene_file.h"

#include <algorithm>
#include <iterator>

namespace korvane {
namespace {

void append(std::vector<std::string>& warnings, std::vector<std::string> more) {
    std::ranges::move(more, std::back_inserter(warnings));
}

std::vector<std::string> saveLoadedScene(const Scene& scene, const LoadedScene& loaded,
                                         const SaveAfterLoad& save) {
    SaveOptions options = save.options;
    if (options.thumbnail.empty()) options.thumbnail = loaded.thumbnail;
    auto saved =
        writeSceneFile(scene, save.path, options, loaded.editorState.value_or(StoredEditorState()));
    if (!saved) return {saved.reason()};
    return *std::move(saved);
}

} // namespace

Result<LoadedScene> openSceneFile(Scene& scene, const std::string& path,
                                  const std::optional<SaveAfterLoad>& save) {
    auto file = readSceneFile(path);
    if (!file) return file.refusal();
    auto loaded = installSceneFile(scene, *std::move(file));
    if (!loaded) return loaded.refusal();
    append(loaded->warnings, finishLoadedScene(scene, *loaded));
    if (save) append(loaded->warnings, saveLoadedScene(scene, *loaded, *save));
    return loaded;
}

std::vector<std::string> finishLoadedScene(Scene& scene, const LoadedScene& loaded,
                                           const LightingWatcher& watcher) {
    const auto failures = rebuildAfterLoading(scene, loaded.lit, watcher);
    if (!failures) return {failures.reason()};
    return explainLightingFailures(*failures);
}

} // namespace korvane
