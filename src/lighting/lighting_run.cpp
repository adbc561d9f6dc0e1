#include "lighting/lighting_run.h"

#include <algorithm>
#include <map>

#include "core/light.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/short_list.h"
#include "lighting/dark_faces.h"
#include "lighting/light_slots.h"
#include "lighting/lightmaps.h"
#include "lighting/links.h"
#include "lighting/lit_scene.h"
#include "lighting/render_data.h"
#include "lighting/split_jobs.h"
#include "scene/lifecycle.h"

namespace korvane {
namespace {

int installedRuns = 0;

constexpr size_t cellsPerStep = 8;
constexpr float farthestCoordinate = 1e9f;

bool isWithinTheWorld(const Object& object) {
    const auto isSound = [](Vec3 v) {
        return std::abs(v.x) + std::abs(v.y) + std::abs(v.z) < farthestCoordinate;
    };
    return isSound(object.position) && isSound(object.rotation) &&
           std::all_of(object.vertices.begin(), object.vertices.end(),
                       [&](const Vertex& vertex) { return isSound(vertex.localPosition); });
}

bool downsamples(const Scene& scene, const Object& object) {
    return scene.lightmapDownsampling == LightmapDownsampling::all ||
           (scene.lightmapDownsampling == LightmapDownsampling::notOfExteriors &&
            object.attribute != kindExterior);
}

std::unique_ptr<SceneObject> copyForLighting(const SceneObject& source) {
    auto copy = std::make_unique<SceneObject>(Object());
    copyObjectState(source, *copy);
    copy->vertices = source.vertices;
    copy->faces = source.faces;
    copy->skeleton = source.skeleton;
    copy->part = source.part;
    copy->morphFrames.resize(source.morphFrames.empty() ? 0 : 1); // it is not lightable either
    return copy;
}

} // namespace

class LightingRun::Work {
public:
    Work(const Scene& scene, LightingOptions options, LightingProgress& progress)
        : options_(std::move(options)), progress_(progress) {
        copySettings(scene);
        scene_.worldObjects.resize(scene.worldObjects.size());
        parallelFor(scene.worldObjects.size(), [&](size_t i) {
            scene_.worldObjects[i] = copyForLighting(*scene.worldObjects[i]);
            scene_.worldObjects[i]->lightIndices = Object().lightIndices; // as in an opened file
        });
        for (int i = 0; i < scene.worldObjectCount(); ++i)
            if (isLightable(*scene.worldObjects[i]) && options_.singleObject.value_or(i) == i)
                objects_.push_back(i);
        // The pages of a copied atlas are those of the scene, and are written only at the end.
        if (options_.singleObject)
            atlas_ = scene.renderDevice->lightmapAtlas;
        else
            hasAtlas_ = createAmbientTexture(atlas_, scene.lightmapSize,
                                             {scene.ambientColor, scene.ambientFactors});
    }

    Result<void> compute() {
        if (!hasAtlas_) return hasAtlas_;
        leaveOutUnsoundObjects();
        buildWorldObjectLinks(scene_);
        const std::vector<std::vector<int>> lampsWithoutSlot =
            updateObjectBoundsAndLightCells(scene_);
        if (!mapObjects() || !buildShadows() || !computeLightmaps() || !buildParts())
            return refused("Aborted.");
        const std::vector<bool> lightsFaces = findLampsOnFaces();
        lampsLeftOut_ = findLampsLeftOut(scene_, lightsFaces);
        findObjectsShortOfLights(lampsWithoutSlot, lightsFaces);
        return {};
    }

    const std::vector<int>& lampsLeftOut() const { return lampsLeftOut_; }
    const std::vector<int>& objectsShortOfLights() const { return objectsShortOfLights_; }

    LightingFailures install(Scene& scene, const LightingWatcher& watcher) {
        if (!options_.singleObject) releaseAllLightingData(scene);
        scene.renderDevice->lightmapAtlas = std::move(atlas_);
        storeLightmapCells(mapped_, scene.renderDevice->lightmapAtlas);
        scene.dayLightState = shadows_.dayLightState;
        scene.lightSlotsVersion = scene_.lightSlotsVersion;
        scene.noiseTable = std::move(scene_.noiseTable);
        parallelFor(scene.worldObjects.size(), [&](size_t i) {
            SceneObject &object = *scene.worldObjects[i], &lit = *scene_.worldObjects[i];
            computeObjectWorldGeometry(object);
            measureWorldBox(object);
            object.links = std::move(lit.links);
            if (!object.part || outcomes_[i].lit.part) // else as its lightmaps were painted
                object.lightIndices = lit.lightIndices;
            if (LitPart& made = outcomes_[i].lit; made.part) {
                object.part = std::move(made.part);
                object.groupedPart = std::move(made.groupedPart);
            }
            // Freed here, by all cores.
            mapped_[i] = {};
            scene_.worldObjects[i] = nullptr;
        });
        if (!options_.singleObject) {
            finishLitScene(scene, watcher);
        } else if (!objects_.empty()) {
            scene.renderDevice->currentContainer = nullptr;
            buildWorldObjectRenderData(scene, *scene.worldObjects[objects_[0]]);
        }
        LightingFailures failures;
        for (auto& [object, failure] : failures_) failures.push_back(std::move(failure));
        return failures;
    }

private:
    void copySettings(const Scene& scene) {
        scene_.renderDevice = nullptr; // the copy is never drawn
        scene_.lights = scene.lights;
        scene_.vegetals = scene.vegetals;
        for (int16_t slot = 0; slot < sceneTextureCount; ++slot)
            if (const TextureSlot* texture = findEmittanceTexture(scene, {.texture = slot}))
                scene_.textureSlots[slot] = *texture;
        scene_.settings() = scene;
        if (options_.singleObject) scene_.lightSlotsVersion = scene.lightSlotsVersion;
        scene_.noiseTable = scene.noiseTable;
        if (scene.vegetalShadowsInLightmap) createNoiseTable(scene_);
    }

    void leaveOutUnsoundObjects() {
        std::vector<uint8_t> isSound(scene_.worldObjects.size());
        parallelFor(isSound.size(),
                    [&](size_t i) { isSound[i] = isWithinTheWorld(*scene_.worldObjects[i]); });
        for (int i = 0; i < scene_.worldObjectCount(); ++i) {
            if (isSound[i]) continue;
            static_cast<Object&>(*scene_.worldObjects[i]) = Object();
            if (options_.singleObject.value_or(i) == i)
                failures_[i] = {i, "Its coordinates are no numbers, or lie too far out."};
        }
    }

    bool mapObjects() {
        mapped_.resize(scene_.worldObjects.size());
        const auto map = [&](size_t i) {
            const Object& object = *scene_.worldObjects[objects_[i]];
            mapped_[objects_[i]] =
                mapWorldObject(object, atlas_.lightmapSize, downsamples(scene_, object));
            if (scene_.shadowsInLightmap || object.lightIndices[layeredSlotCount] != noLight)
                findFacesBesideCells(mapped_[objects_[i]]);
        };
        if (!parallelFor(objects_.size(), map, &progress_.stop)) return false;

        for (const int object : objects_) {
            if (progress_.stop) return false;
            MappedObject& mapped = mapped_[object];
            const Object* oldPart =
                options_.singleObject ? scene_.worldObjects[object]->part.get() : nullptr;
            if (auto placed = allocateLightmapCells(mapped, atlas_, oldPart); !placed) {
                failures_[object] = {object, placed.reason(), true};
                mapped = mapWithoutLightmaps(*scene_.worldObjects[object]);
                ++progress_.withoutLightmaps;
            }
        }
        return parallelFor(
            objects_.size(), [&](size_t i) { assignLightmapEntries(mapped_[objects_[i]]); },
            &progress_.stop);
    }

    bool buildShadows() {
        std::vector<bool> isUsed(scene_.lights.size());
        for (const int object : objects_)
            for (int slot = 0; slot < lightSlotCount; ++slot)
                if (const int light = scene_.worldObjects[object]->lightIndices[slot]; light >= 0)
                    isUsed[light] = true;
        const WorldOccluders occluders = collectWorldOccluders(scene_);
        shadows_.lightStates.resize(isUsed.size());
        progress_.lights.total = int64_t(isUsed.size()) + 1;
        const auto build = [&](size_t step) {
            const int light = int(step) - 1;
            if (step == 0)
                shadows_.dayLightState =
                    std::make_shared<ShadowBspSet>(buildDaylightVolume(scene_, occluders));
            else if (isUsed[light])
                shadows_.lightStates[light] = buildPointLightVolume(scene_, occluders, light);
            ++progress_.lights.done;
        };
        return parallelFor(isUsed.size() + 1, build, &progress_.stop);
    }

    bool computeLightmaps() {
        std::vector<std::pair<const Object*, LightmapCell*>> cells;
        for (const int object : objects_)
            for (LightmapCell& cell : mapped_[object].cells)
                if (cell.size > 0) cells.push_back({&mapped_[object].mesh, &cell});

        const LightmapPainter painter(scene_, shadows_);
        progress_.lightmaps.total = int64_t(cells.size());
        const auto paint = [&](size_t begin, size_t end) {
            for (const auto& [object, cell] : std::span(cells).subspan(begin, end - begin))
                painter.computeWorldObjectLightmap(*object, *cell);
            progress_.lightmaps.done += int64_t(end - begin);
        };
        return parallelForRanges(cells.size(), cellsPerStep, paint, &progress_.stop);
    }

    std::vector<bool> findLampsOnFaces() const {
        std::vector<bool> lightsFaces(scene_.lights.size());
        for (const int object : objects_) {
            const auto failure = failures_.find(object);
            const bool isUnknown = failure != failures_.end() && failure->second.lacksLightmaps;
            for (int slot = 0; slot < lightSlotCount; ++slot) {
                const int light = scene_.worldObjects[object]->lightIndices[slot];
                const auto isLit = [&](const LightmapCell& cell) {
                    return (cell.litSlots & 1u << slot) != 0;
                };
                if (light >= 0 && (isUnknown || std::ranges::any_of(mapped_[object].cells, isLit)))
                    lightsFaces[light] = true;
            }
        }
        return lightsFaces;
    }

    // A lamp that lights no face has no shadows either, and is told of anyway.
    void findObjectsShortOfLights(const std::vector<std::vector<int>>& lampsWithoutSlot,
                                  const std::vector<bool>& lightsFaces) {
        std::vector<uint8_t> isShort(objects_.size());
        parallelFor(objects_.size(), [&](size_t i) {
            const int object = objects_[i];
            isShort[i] =
                !failures_.contains(object) &&
                std::ranges::any_of(lampsWithoutSlot[object], [&](int lamp) {
                    return lightsFaces[lamp] &&
                           isDarkBesideLamp(scene_, shadows_, *scene_.worldObjects[object], lamp);
                });
        });
        for (size_t i = 0; i < objects_.size(); ++i)
            if (isShort[i]) objectsShortOfLights_.push_back(objects_[i]);
    }

    bool buildParts() {
        if (!scene_.shadowsInLightmap) allocateRestEntries(mapped_, atlas_);
        outcomes_ =
            runSplitJobs(scene_, shadows_, mapped_, atlas_, objects_, options_.sharing, progress_);
        for (const int object : objects_)
            if (const SplitOutcome& outcome = outcomes_[object]; !outcome.failure.empty())
                failures_.emplace(object, LightingFailure{.object = object,
                                                          .reason = outcome.failure,
                                                          .looksRight = outcome.looksRight});
        return !progress_.stop;
    }

    LightingOptions options_;
    LightingProgress& progress_;
    Scene scene_;
    LightmapAtlas atlas_;
    Result<void> hasAtlas_;
    std::vector<int> objects_; // those to be lit, in ascending order
    SceneShadows shadows_;
    std::vector<MappedObject> mapped_;
    std::vector<SplitOutcome> outcomes_;
    std::map<int, LightingFailure> failures_;
    std::vector<int> lampsLeftOut_, objectsShortOfLights_;
};

LightingRun::LightingRun(const Scene& scene, LightingOptions options)
    : work_(std::make_unique<Work>(scene, std::move(options), progress_)),
      end_(std::async(std::launch::async, [this]() -> Result<void> {
          try {
              return work_->compute();
          } catch (const std::bad_alloc&) {
              return refused("There is not enough memory to light this scene.");
          }
      })) {}

LightingRun::~LightingRun() {
    progress_.stop = true;
    if (end_.valid()) end_.wait();
}

bool LightingRun::waitFor(std::chrono::milliseconds time) const {
    return !end_.valid() || end_.wait_for(time) == std::future_status::ready;
}

Result<LightingFailures> LightingRun::install(Scene& scene, const LightingWatcher& watcher) {
    if (const Result<void> computed = end_.get(); !computed) return computed.refusal();
    ++installedRuns;
    return work_->install(scene, watcher);
}

const std::vector<int>& LightingRun::lampsLeftOut() const { return work_->lampsLeftOut(); }

const std::vector<int>& LightingRun::objectsShortOfLights() const {
    return work_->objectsShortOfLights();
}

int lightingRunCount() { return installedRuns; }

std::vector<std::string> explainLightingFailures(const LightingFailures& failures) {
    std::vector<std::pair<std::string, std::vector<std::string>>> objectsOf;
    for (const LightingFailure& failure : failures) {
        auto known =
            std::ranges::find(objectsOf, failure.reason, [](auto& row) { return row.first; });
        if (known == objectsOf.end()) known = objectsOf.insert(known, {failure.reason, {}});
        known->second.push_back(std::to_string(failure.object));
    }
    std::vector<std::string> lines;
    for (const auto& [reason, objects] : objectsOf)
        lines.push_back(reason + " World objects: " + shortList(objects) + '.');
    return lines;
}

Result<LightingFailures> lightScene(Scene& scene, LightingOptions options,
                                    const LightingWatcher& watcher) {
    LightingRun run(scene, std::move(options));
    if (!watcher) return run.install(scene);

    // The day light is the first of the lights. A stage that was over too soon is told all the
    // same.
    constexpr const char* stages[] = {"bounds, links", "BSP day light processing",
                                      "BSP light processing", "lightmaps", "ligthing and shadows"};
    const LightingProgress& progress = run.progress();
    int stage = 0;
    const auto tell = [&](int reached) {
        const float fraction = (progress.lights.fraction() + progress.lightmaps.fraction() +
                                progress.objects.fraction()) /
                               3;
        while (stage < reached) watcher(stages[stage++], fraction * litSceneFinishBegins);
        watcher(stages[stage], fraction * litSceneFinishBegins);
    };
    do {
        tell(progress.objects.total > 0     ? 4
             : progress.lightmaps.total > 0 ? 3
             : progress.lights.done > 0     ? 2
             : progress.lights.total > 0    ? 1
                                            : 0);
    } while (!run.waitFor(std::chrono::milliseconds(50)));
    tell(4);
    return run.install(scene, watcher);
}

} // namespace korvane
