// From a file that was read into the scene and its device.
#include <algorithm>
#include <iterator>

#include "core/light.h"
#include "platform/watched_work.h"
#include "render/lights.h"
#include "scene/file/animation_file.h"
#include "scene/file/file_header.h"
#include "scene/file/scene_file.h"
#include "scene/lifecycle.h"
#include "scene/scene_device.h"
#include "scene/slot_pairs.h"
#include "scene/texture_loading.h"

namespace korvane {
namespace {

Result<void> checkRoom(const Scene& scene, const SceneFile& file) {
    const struct {
        const char* what;
        size_t count, most;
    } tables[] = {
        {"world objects", scene.worldObjects.size() + file.worldObjects.size(), maxSceneObjects},
        {"added objects", scene.addedObjects.size() + file.addedObjects.size(), maxSceneObjects},
        {"plants", scene.vegetals.size() + file.vegetals.size(), maxSceneVegetals},
        {"lights", scene.lights.size() + file.lights.size(), maxRenderLights},
    };
    for (const auto& table : tables)
        if (table.count > table.most)
            return refused("the scene would have more than " + std::to_string(table.most) + " " +
                           table.what + ".");
    return {};
}

template <class T>
void moveBehind(std::vector<T>& list, std::vector<T>& more) {
    list.insert(list.end(), std::make_move_iterator(more.begin()),
                std::make_move_iterator(more.end()));
}

void shareGrownPlants(const Scene& scene, std::vector<Vegetal>& vegetals) {
    for (Vegetal& vegetal : vegetals) {
        const auto equal = std::ranges::find_if(scene.vegetals, [&](const Vegetal& old) {
            return vegetalParamsEqual(old.params, vegetal.params);
        });
        if (equal == scene.vegetals.end()) continue;
        vegetal.full = equal->full;
        vegetal.sparse = equal->sparse;
    }
}

void appendContents(Scene& scene, SceneFile& file) {
    moveBehind(scene.worldObjects, file.worldObjects);
    moveBehind(scene.addedObjects, file.addedObjects);
    shareGrownPlants(scene, file.vegetals);
    moveBehind(scene.vegetals, file.vegetals);
    moveBehind(scene.lights, file.lights);
    giveLightsToDevice(scene);
}

void takeSettings(Scene& scene, SceneFile& file) {
    const SceneSettings& stored = file.settings;
    takeSwitches(scene, stored);
    setScenePrecision(scene, stored.highPrecision);
    if (file.hasGlow) scene.viewDisplayMode = stored.viewDisplayMode;
    scene.sceneComment = std::move(file.comment);
    scene.sceneScript = std::move(file.script);
    scene.scriptParameterWords = file.scriptParameterWords;
    if (file.hasColours) {
        scene.ambientColor = stored.ambientColor;
        scene.dayLightColor = stored.dayLightColor;
        scene.lightColor = stored.lightColor;
        scene.dayLightDirection = stored.dayLightDirection;
    }
    const auto& ambient = scene.ambientColor;
    setAmbientLight(*scene.renderDevice, {ambient[0], ambient[1], ambient[2]});
}

// Also the textures that stay are made anew: the day light and the displacement shade them.
void takeTextures(Scene& scene, SceneFile& file) {
    if (file.replacesTextures) {
        scene.textureSlots = std::move(file.textureSlots);
        scene.bumpMapSlots = std::move(file.bumpMapSlots);
    }
    if (!scene.textureSlots[0].used) scene.textureSlots[0] = whiteTextureSlot();
    for (int slot = 0; slot < sceneTextureCount; ++slot) {
        if (!scene.textureSlots[slot].used) continue;
        if (!scene.bumpMapSlots[slot].used) scene.bumpMapSlots[slot] = flatBumpMap();
        uploadTexture(scene, slot);
        lookMeanwhile();
    }
    if (texturesChanged) texturesChanged();
}

void replaceScene(Scene& scene, SceneFile& file) {
    if (beforeSceneIsEmptied) beforeSceneIsEmptied(scene);
    takeSettings(scene, file);
    clearSceneForLoading(scene, file.replacesTextures);
    appendContents(scene, file);
    if (!applyAnimation(scene, std::move(file.animation).value_or(AnimationBlock())))
        file.loaded.warnings.push_back("The animation was made for another number of objects.");
    if (file.loaded.lit) {
        scene.lightmapSize = file.lightmapAtlas.lightmapSize;
        scene.renderDevice->lightmapAtlas = std::move(file.lightmapAtlas);
    } else if (file.lightingShown && fillsLightmapPage(file.settings.lightmapSize)) {
        scene.lightmapSize = file.settings.lightmapSize; // it is lit anew
    }
    scene.lightingComputed = file.loaded.lit;
    scene.lightSlotsVersion = file.loaded.lit ? file.lightSlotsVersion : newestLightSlots;
    scene.lightingShown = file.lightingShown;
    takeTextures(scene, file);
}

} // namespace

Result<LoadedScene> installSceneFile(Scene& scene, SceneFile file) {
    if (!file.options.addObjectsOnLoad) {
        replaceScene(scene, file);
        return std::move(file.loaded);
    }
    if (const auto room = checkRoom(scene, file); !room) return room.refusal();
    appendContents(scene, file);
    scene.lightingShown = scene.lightingComputed = false;
    file.loaded.editorState.reset();
    return std::move(file.loaded);
}

} // namespace korvane
