// Any bytes as a scene file. What is accepted must be written in a form that is accepted again.
#include <cstdlib>

#include "scene/file/animation_file.h"
#include "scene/file/scene_file.h"

using namespace korvane;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    auto file = decodeSceneFile({data, size});
    if (!file) return 0;
    Scene scene;
    scene.worldObjects = std::move(file->worldObjects);
    scene.addedObjects = std::move(file->addedObjects);
    scene.lightingComputed = file->loaded.lit;
    if (file->animation) applyAnimation(scene, *file->animation);
    const auto encoded =
        encodeSceneFile(scene, {.form = SceneForm(size % 4), .saveLighting = true});
    if (!encoded || !decodeSceneFile(encoded->bytes)) std::abort();
    return 0;
}
