#include "lighting/light_slots.h"

#include <algorithm>
#include <span>

#include "core/light.h"
#include "core/object_kinds.h"
#include "lighting/cell_boxes.h"
#include "lighting/cells.h"
#include "lighting/links.h"
#include "lighting/lit_parts.h"
#include "platform/parallel.h"

namespace korvane {
namespace {

constexpr int lightLinkDepth = 4;
constexpr int longestLinkPath = 5, withoutPath = 100;
constexpr size_t maxCandidates = 15;
constexpr float storeyHeight = 0.65f; // in light radii

struct Candidate {
    int number; // of a light, or of an object
    int depth;
};

// The length of the path through the last link that leads to the target at all, which is often not
// the shortest. The layers in scene files rely on the order of slots that follows from it.
int findObjectLinkPath(const Scene& scene, const std::vector<int>& linksToTarget, int previous,
                       int cell, int depth) {
    if (linksToTarget[cell] == unreached || depth + linksToTarget[cell] > longestLinkPath)
        return withoutPath;
    if (linksToTarget[cell] == 0) return depth;
    const std::vector<int32_t>& links = scene.worldObjects[cell]->links;
    for (auto link = links.rbegin(); link != links.rend(); ++link) {
        if (*link == previous) continue;
        const int found = findObjectLinkPath(scene, linksToTarget, cell, *link, depth + 1);
        if (found != withoutPath) return found;
    }
    return withoutPath;
}

std::vector<Candidate> findCellsOfLight(const Scene& scene, Vec3 light) {
    const std::vector<bool> isReached = markCellsReachedByLight(scene, light, lightLinkDepth);
    const std::vector<int> linksToLight =
        measureLinkDepths(scene, findLightCellFirstFit(scene, light), longestLinkPath);
    std::vector<Candidate> cells;
    for (int i = 0; i < scene.worldObjectCount(); ++i)
        if (isReached[i] &&
            isCellNearLight(scene, *scene.worldObjects[i], light, scene.lightRadius))
            cells.push_back({i, findObjectLinkPath(scene, linksToLight, noCell, i, 0)});
    return cells;
}

// What moves by bones or frames stands in a room and opens none.
bool isInOpenAir(const Scene& scene, const SceneObject& cell) {
    return isExterior(cell) || std::any_of(cell.links.begin(), cell.links.end(), [&](int link) {
               const SceneObject& neighbour = *scene.worldObjects[link];
               return isExterior(neighbour) && isLightable(neighbour);
           });
}

// Older files leave out those with the highest numbers, and with them even the lamp of a room.
void leaveOutFarthest(const Scene& scene, std::vector<Candidate>& lights) {
    if (lights.size() <= maxCandidates) return;
    if (!scene.hasOldLightSlots) std::ranges::stable_sort(lights, {}, &Candidate::depth);
    lights.resize(maxCandidates);
}

void fillSlots(const Scene& scene, SceneObject& cell, std::vector<Candidate>& lights) {
    leaveOutFarthest(scene, lights);
    // No other sort leaves equal depths in the order that scene files rely on.
    for (size_t a = 0; a < lights.size(); ++a)
        for (size_t b = a + 1; b < lights.size(); ++b)
            if (lights[b].depth < lights[a].depth) std::swap(lights[a], lights[b]);
    if (isInOpenAir(scene, cell)) lights.insert(lights.begin(), {dayLight, 0});
    lights.resize(lightSlotCount, {noLight, 0});
    for (int slot = 0; slot < lightSlotCount; ++slot) cell.lightIndices[slot] = lights[slot].number;
}

} // namespace

std::vector<bool> markCellsReachedByLight(const Scene& scene, Vec3 light, int maxDepth) {
    const int cell = findLightCellFirstFit(scene, light);
    std::vector<bool> isReached = markReachableCells(scene, cell, maxDepth);
    if (cell == noCell || isLightInRoom(scene, *scene.worldObjects[cell], light)) return isReached;
    for (size_t i = 0; i < isReached.size(); ++i)
        if (scene.worldObjects[i]->attribute == kindExterior) isReached[i] = true;
    return isReached;
}

bool isCellNearLight(const Scene& scene, const Object& cell, Vec3 light, float radius) {
    const Vec3 offset = offsetFromBox(light, worldBoxOf(cell));
    return !cell.vertices.empty() && lengthVec3(offset) <= radius &&
           std::abs(offset.y) < storeyHeight * scene.lightRadius;
}

std::vector<int> findLampsLeftOut(const Scene& scene, const std::vector<bool>& lightsFaces) {
    std::vector<int> leftOut;
    for (int light = 0; light < scene.lightCount(); ++light) {
        const auto isTakenBy = [&](const Object& object) {
            const auto slots = std::span(object.lightIndices).first(lightSlotCount);
            return std::ranges::find(slots, light) != slots.end();
        };
        const Vec3 place = scene.lights[light].position;
        const SceneObject* cell =
            findObject(scene.worldObjects, findLightCellFirstFit(scene, place));
        if (!lightsFaces[light] ||
            (cell && isLightInRoom(scene, *cell, place) && !isTakenBy(*cell)))
            leftOut.push_back(light);
    }
    return leftOut;
}

std::vector<bool> markCellsVisibleFromPoint(const Scene& scene, int cell, Vec3 point, float radius,
                                            int maxDepth) {
    std::vector<bool> isSeen = markReachableCells(scene, cell, maxDepth);
    for (size_t i = 0; i < isSeen.size(); ++i)
        isSeen[i] = isSeen[i] && isCellNearLight(scene, *scene.worldObjects[i], point, radius);
    return isSeen;
}

void updateObjectBoundsAndLightCells(Scene& scene) {
    std::vector<std::vector<Candidate>> cellsOf(scene.lights.size());
    parallelFor(cellsOf.size(), [&](size_t light) {
        cellsOf[light] = findCellsOfLight(scene, scene.lights[light].position);
    });
    std::vector<std::vector<Candidate>> lightsOf(scene.worldObjects.size());
    for (int light = 0; light < scene.lightCount(); ++light)
        for (const auto& [cell, depth] : cellsOf[light]) lightsOf[cell].push_back({light, depth});
    for (size_t i = 0; i < lightsOf.size(); ++i)
        fillSlots(scene, *scene.worldObjects[i], lightsOf[i]);
}

} // namespace korvane
