#include "lighting/light_volumes.h"

#include "core/light.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "lighting/cell_boxes.h"
#include "lighting/light_slots.h"
#include "platform/parallel.h"
#include "scene/texture_loading.h"

namespace korvane {
namespace {

constexpr int shadowLinkDepth = 7;
constexpr float shadowReach = 2; // in light radii; the light itself ends at one

using Groups = std::vector<OccluderPolygonGroup>;

// What bones or frames move throws its shadow where it is shown, in each picture.
bool throwsShadows(const SceneObject& object) {
    return object.attribute <= kindExterior && !object.skeleton && object.morphFrames.empty();
}

Groups occludersOf(const Object& object) {
    return collectObjectFacesForLight(object, composePlacement(object).positions,
                                      object.attribute != kindInterior);
}

bool isWithin(const OccluderPolygonGroup& group, Vec3 light, float reach) {
    Box box{toVec3(group.corners[0]), toVec3(group.corners[0])};
    for (const Point3& corner : group.corners) box.include(toVec3(corner));
    const Vec3 offset = offsetFromBox(light, box);
    return dotVec3(offset, offset) <= reach * reach;
}

bool standsOnReachedCell(const Scene& scene, const Object& object,
                         const std::vector<bool>& isReached) {
    for (size_t i = 0; i < isReached.size(); ++i)
        if (isReached[i] && isObjectOverObjectFootprint(object, *scene.worldObjects[i]))
            return true;
    return false;
}

bool blocksDayLight(const Scene& scene, const SceneObject& object) {
    return object.attribute == kindExterior && throwsShadows(object) &&
           findFirstBumpTextureFace(scene, object) < 0;
}

// The last two levels are twigs and leaves, which the shadow map has.
Groups collectBranches(const Vegetal& plant) {
    Groups groups;
    if (plant.leavesOnly || !plant.sparse) return groups;
    Matrix4 placement;
    translateMatrix4(placement, plant.position);
    const std::vector<Object>& levels = plant.sparse->levels;
    for (int level = 0; level < std::min(plant.params.depth - 1, int(levels.size())); ++level)
        for (auto& group : collectObjectFacesForLight(levels[level], placement, false))
            groups.push_back(std::move(group));
    return groups;
}

} // namespace

const TextureSlot* findEmittanceTexture(const Scene& scene, const Face& face) {
    if (face.texture < 0 || face.texture >= sceneTextureCount) return nullptr;
    const TextureSlot& slot = scene.textureSlots[face.texture];
    return slot.used && slot.role == emittanceRole ? &slot : nullptr;
}

int findFirstBumpTextureFace(const Scene& scene, const Object& object) {
    const auto found = std::ranges::find_if(
        object.faces, [&](const Face& face) { return findEmittanceTexture(scene, face); });
    return found == object.faces.end() ? -1 : found->texture;
}

WorldOccluders collectWorldOccluders(const Scene& scene) {
    WorldOccluders occluders(scene.worldObjects.size());
    parallelFor(occluders.size(), [&](size_t i) {
        const SceneObject& object = *scene.worldObjects[i];
        if (throwsShadows(object)) occluders[i] = occludersOf(object);
    });
    return occluders;
}

ShadowBspSet buildPointLightVolume(const Scene& scene, const WorldOccluders& occluders, int light,
                                   float reachScale) {
    const Vec3 position = scene.lights[light].position;
    const float reach = shadowReach * reachScale * scene.lightRadius;
    const std::vector<bool> isReached = markCellsReachedByLight(scene, position, shadowLinkDepth);
    std::vector<const OccluderPolygonGroup*> gathered;
    for (size_t i = 0; i < occluders.size(); ++i) {
        const Object& object = *scene.worldObjects[i];
        if (!isCellNearLight(scene, object, position, reach)) continue;
        if (!isReached[i] && !standsOnReachedCell(scene, object, isReached)) continue;
        for (const OccluderPolygonGroup& group : occluders[i])
            if (isWithin(group, position, reach)) gathered.push_back(&group);
    }
    return {{false, toPoint3(position)}, gathered};
}

ShadowBspSet buildDaylightVolume(const Scene& scene, const WorldOccluders& occluders) {
    std::vector<const OccluderPolygonGroup*> gathered;
    const auto gather = [&](const Groups& groups) {
        for (const OccluderPolygonGroup& group : groups) gathered.push_back(&group);
    };
    std::vector<Box> exteriors;
    for (size_t i = 0; i < occluders.size(); ++i) {
        if (!blocksDayLight(scene, *scene.worldObjects[i])) continue;
        exteriors.push_back(worldBoxOf(*scene.worldObjects[i]));
        gather(occluders[i]);
    }
    std::vector<Groups> framesOfPanes;
    for (size_t i = 0; i < occluders.size(); ++i) {
        const Object& object = *scene.worldObjects[i];
        const auto holdsIt = [&](const Box& box) { return isInsideBox(object.position, box); };
        if (object.attribute == kindExterior || occluders[i].empty() ||
            std::none_of(exteriors.begin(), exteriors.end(), holdsIt))
            continue;
        if (findFirstBumpTextureFace(scene, object) < 0) {
            gather(occluders[i]);
            continue;
        }
        Object frame = copyWholeObject(object);
        std::erase_if(frame.faces,
                      [&](const Face& face) { return findEmittanceTexture(scene, face); });
        gather(framesOfPanes.emplace_back(occludersOf(frame)));
    }
    std::vector<Groups> branches(scene.treeShadows ? 0 : scene.vegetals.size());
    parallelFor(branches.size(),
                [&](size_t i) { branches[i] = collectBranches(scene.vegetals[i]); });
    for (const Groups& groups : branches) gather(groups);
    return {{true, toPoint3(scene.dayLightDirection)}, gathered};
}

} // namespace korvane
