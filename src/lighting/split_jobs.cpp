#include "lighting/split_jobs.h"

#include <algorithm>

#include "core/ant_log.h"
#include "lighting/light_slots.h"
#include "lighting/lighting_tasks.h"
#include "modelling/shadow_split.h"
#include "platform/formatted.h"

namespace korvane {
namespace {

struct SplitJobs {
    const Scene& scene;
    const SceneShadows& shadows;
    std::span<const MappedObject> mapped;
    const LightmapAtlas& atlas;
    LightingProgress& progress;
    std::vector<SplitOutcome> outcomes;

    Result<LitPart> cutAlongShadows(int object, bool& shadowSplitFailed) {
        Object cut = duplicateObject(mapped[object].mesh);
        for (int slot = 0; slot < layeredSlotCount; ++slot) {
            const int32_t light = cut.lightIndices[slot];
            if (light == noLight) continue;
            progress.faces.total += cut.faceCount();
            auto next = splitObjectByLightShadows(cut, shadows.of(light), 1u << slot,
                                                  {&progress.stop, &progress.faces.done,
                                                   &progress.regionsFilled, &shadowSplitFailed});
            if (!next) return next.refusal();
            cut = *std::move(next);
        }
        return mergeLitWorldObject(std::move(cut), partTessellationRadius(scene),
                                   atlas.restEntries);
    }

    void runHere(int object) {
        SplitOutcome& outcome = outcomes[object];
        if (outcome.lit.part) return;
        if (!scene.shadowsInLightmap && hasLightmaps(mapped[object])) {
            bool shadowSplitFailed = false;
            if (auto lit = cutAlongShadows(object, shadowSplitFailed))
                outcome.lit = *std::move(lit);
            else
                outcome.failure = "Cut along its shadows, it would have too many faces.";
            if (outcome.lit.part && shadowSplitFailed) {
                outcome.failure = "It has its shadows, but more faces than they need.";
                outcome.looksRight = true;
            }
        }
        if (progress.stop) return;
        if (!outcome.lit.part)
            outcome.lit = buildSingleLayerPart(duplicateObject(mapped[object].mesh));
        ++progress.objects.done;
    }

    bool applyAntTaskResult(int object, ByteView response) {
        if (outcomes[object].lit.part) return true;
        auto cut = readAntTaskResult(response, object, mapped[object].mesh);
        if (!cut || !passesSpotCheck(*cut, mapped[object].mesh, shadows)) return false;
        auto lit =
            mergeLitWorldObject(*std::move(cut), partTessellationRadius(scene), atlas.restEntries);
        if (!lit) return false;
        outcomes[object].lit = *std::move(lit);
        ++progress.objects.done;
        return true;
    }

    SplitTasks tasksFor(const std::vector<int>& objects) {
        SplitTasks tasks;
        for (const int object : objects) {
            if (!hasLightmaps(mapped[object])) continue;
            const auto& slots = mapped[object].mesh.lightIndices;
            std::vector<int> lights(slots.begin(), slots.begin() + layeredSlotCount);
            std::erase(lights, noLight);
            tasks.objects.push_back({object, std::move(lights)});
        }
        tasks.createBspLightTask = [this](int light) { return createBspLightTask(light, shadows); };
        tasks.createWorldObjectTask = [this](int object) {
            return createWorldObjectTask(object, mapped[object].mesh, shadows);
        };
        tasks.runHere = [this](int object) {
            const Object& mesh = mapped[object].mesh;
            writeFccLogLine(
                formatted("Object:%d\nnp:%u  nf:%u", object, mesh.vertexCount(), mesh.faceCount()));
            runHere(object);
        };
        tasks.applyAntTaskResult = [this](int object, ByteView response) {
            return applyAntTaskResult(object, response);
        };
        tasks.stop = &progress.stop;
        return tasks;
    }
};

} // namespace

std::vector<SplitOutcome> runSplitJobs(const Scene& scene, const SceneShadows& shadows,
                                       std::span<const MappedObject> mapped,
                                       const LightmapAtlas& atlas, std::vector<int> objects,
                                       const SplitSharing& sharing, LightingProgress& progress) {
    // Wide objects catch the most shadows; begun last, one would keep all other cores waiting.
    const auto widthOf = [&](int object) {
        const auto [left, right, top, bottom, near, far] = scene.worldObjects[object]->worldBox;
        return right - left + far - near;
    };
    std::stable_sort(objects.begin(), objects.end(),
                     [&](int a, int b) { return widthOf(a) > widthOf(b); });
    progress.objects.total = int64_t(objects.size());

    SplitJobs jobs{scene, shadows,  mapped,
                   atlas, progress, std::vector<SplitOutcome>(mapped.size())};
    if (sharing && !scene.shadowsInLightmap) sharing(jobs.tasksFor(objects));
    parallelFor(
        objects.size(), [&](size_t i) { jobs.runHere(objects[i]); }, &progress.stop);
    return std::move(jobs.outcomes);
}

} // namespace korvane
