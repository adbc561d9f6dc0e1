#include "lighting/lit_scene.h"

#include <cmath>

#include "lighting/cells.h"
#include "lighting/light_slots.h"
#include "lighting/links.h"
#include "lighting/lit_parts.h"
#include "lighting/projectors.h"
#include "lighting/render_data.h"
#include "lighting/vegetal_shadows.h"
#include "platform/watched_work.h"
#include "scene/bump_textures.h"
#include "scene/slot_pairs.h"

namespace korvane {
namespace {

// Side by side.
void forEachWithPart(Scene& scene, const std::function<void(SceneObject&)>& step) {
    scene.renderDevice->currentContainer = nullptr;
    parallelFor(scene.worldObjects.size(), [&](size_t i) {
        if (scene.worldObjects[i]->part) step(*scene.worldObjects[i]);
    });
}

void derivePart(const Scene& scene, SceneObject& object) {
    Object plain = duplicateObject(object.groupedPart ? *object.groupedPart : *object.part);
    plain.lightIndices = object.lightIndices;
    LitPart lit = deriveLitPart(std::move(plain), partTessellationRadius(scene));
    object.part = std::move(lit.part);
    object.groupedPart = std::move(lit.groupedPart);
}

} // namespace

void finishLitScene(Scene& scene, const LightingWatcher& watcher) {
    const auto tell = [&](const char* stage, float part) {
        if (watcher) watcher(stage, std::lerp(litSceneFinishBegins, 1.0f, part));
    };
    const LowPrecisionEpsilons lowPrecision;
    tell("bump map void", 0);
    rebuildAllLightmapTextures(scene); // the day light may have turned
    ensureLightmapsForTextures(scene);
    tell("vertex buffer creations", 0.3f);
    forEachWithPart(scene, [&](SceneObject& object) { buildWorldObjectRenderData(scene, object); });
    buildAllAddedObjectRenderData(scene);
    tell("exterior shadow maps processing", 0.8f);
    computeVegetalShadows(scene);
    computeSceneLighting(scene);
    scene.lightingComputed = true;
    scene.litCounts = countsOfScene(scene);
}

std::array<int, 3> countsOfScene(const Scene& scene) {
    return {scene.worldObjectCount(), scene.addedObjectCount(), scene.lightCount()};
}

Result<LightingFailures> rebuildAfterLoading(Scene& scene, bool hasLighting,
                                             const LightingWatcher& watcher) {
    scene.dayLightState = nullptr;
    if (!hasLighting && scene.lightingShown) {
        auto lit = lightScene(scene, {}, watcher);
        scene.lightingShown = lit.ok();
        return lit;
    }
    const LowPrecisionEpsilons lowPrecision;
    if (watcher) watcher("bounds, links", 0);
    runWatched([&] {
        buildWorldObjectLinks(scene);
        updateObjectBoundsAndLightCells(scene);
    });
    if (hasLighting) {
        if (watcher) watcher("ligthing and shadows", litSceneFinishBegins / 3);
        forEachWithPart(scene, [&](SceneObject& object) {
            if (isLightable(object))
                derivePart(scene, object);
            else
                object.part = object.groupedPart = nullptr;
        });
        finishLitScene(scene, watcher);
    } else {
        for (const auto& added : scene.addedObjects)
            added->cellIndex = findAddedObjectCell(scene, added->position);
    }
    return LightingFailures{};
}

void setDisplacementMapping(Scene& scene, bool isOn) {
    if (scene.displacementMapping == isOn) return;
    scene.displacementMapping = isOn;
    rebuildAllLightmapTextures(scene);
    forEachWithPart(scene, [&](SceneObject& object) {
        derivePart(scene, object);
        buildWorldObjectRenderData(scene, object);
    });
}

} // namespace korvane
