#include "lighting/lit_scene.h"

#include "lighting/cells.h"
#include "lighting/light_slots.h"
#include "lighting/links.h"
#include "lighting/lit_parts.h"
#include "lighting/projectors.h"
#include "lighting/render_data.h"
#include "lighting/vegetal_shadows.h"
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

void derivePart(SceneObject& object, float tessellationRadius) {
    Object plain = duplicateObject(object.groupedPart ? *object.groupedPart : *object.part);
    plain.lightIndices = object.lightIndices;
    LitPart lit = deriveLitPart(std::move(plain), tessellationRadius);
    object.part = std::move(lit.part);
    object.groupedPart = std::move(lit.groupedPart);
}

} // namespace

void finishLitScene(Scene& scene) {
    const LowPrecisionEpsilons lowPrecision;
    rebuildAllLightmapTextures(scene); // the day light may have turned
    ensureLightmapsForTextures(scene);
    forEachWithPart(scene, [&](SceneObject& object) { buildWorldObjectRenderData(scene, object); });
    buildAllAddedObjectRenderData(scene);
    computeVegetalShadows(scene);
    computeSceneLighting(scene);
    scene.lightingComputed = true;
    scene.litCounts = countsOfScene(scene);
}

std::array<int, 3> countsOfScene(const Scene& scene) {
    return {scene.worldObjectCount(), scene.addedObjectCount(), scene.renderDevice->lightCount};
}

Result<LightingFailures> rebuildAfterLoading(Scene& scene, bool hasLighting,
                                             float tessellationRadius,
                                             const LightingWatcher& watcher) {
    scene.dayLightState = nullptr;
    if (!hasLighting && scene.lightingShown) {
        auto lit = lightScene(scene, {}, watcher);
        scene.lightingShown = lit.ok();
        return lit;
    }
    const LowPrecisionEpsilons lowPrecision;
    buildWorldObjectLinks(scene);
    updateObjectBoundsAndLightCells(scene);
    if (hasLighting) {
        forEachWithPart(scene, [&](SceneObject& object) {
            if (isLightable(object))
                derivePart(object, scene.displacementMapping ? tessellationRadius : 0);
            else
                object.part = object.groupedPart = nullptr;
        });
        finishLitScene(scene);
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
        derivePart(object, partTessellationRadius(scene));
        buildWorldObjectRenderData(scene, object);
    });
}

} // namespace korvane
