#include "lighting/light_slots.h"

#include <algorithm>
#include <optional>
#include <span>

#include "core/light.h"
#include "core/object_kinds.h"
#include "lighting/cell_boxes.h"
#include "lighting/cells.h"
#include "lighting/lamp_choice.h"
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

// Where its light begins. Outside all rooms that is every exterior nearby, so that a shed beside
// the lamp does not count as its room. In older files it is only the first cell that fits.
std::vector<int> findCellsAtLight(const Scene& scene, Vec3 light) {
    const ObjectList& cells = scene.worldObjects;
    std::vector<int> found{findLightCellFirstFit(scene, light)};
    const SceneObject* cell = findObject(cells, found[0]);
    if (!cell || isLightInRoom(scene, *cell, light) || scene.lightSlotsVersion < 2) return found;
    for (int i = 0; i < scene.worldObjectCount(); ++i)
        if (isExterior(*cells[i]) && isLightable(*cells[i]) &&
            isCellNearLight(scene, *cells[i], light, scene.lightRadius))
            found.push_back(i);
    return found;
}

std::vector<Candidate> findCellsOfLight(const Scene& scene, Vec3 light) {
    const std::vector<bool> isReached = markCellsReachedByLight(scene, light, lightLinkDepth);
    const std::vector<int> linksToLight =
        measureLinkDepths(scene, findCellsAtLight(scene, light), longestLinkPath);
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

// The rooms that are linked with one in the open air, such as a window, and stand in a house: else
// no ceiling would keep the sun out.
std::vector<bool> markRoomsBehindWindows(const Scene& scene) {
    const ObjectList& cells = scene.worldObjects;
    std::vector<int> open;
    std::vector<const SceneObject*> houses;
    for (int i = 0; i < int(cells.size()); ++i) {
        if (cells[i]->attribute == kindInterior && isInOpenAir(scene, *cells[i])) open.push_back(i);
        if (isExterior(*cells[i]) && isLightable(*cells[i])) houses.push_back(cells[i].get());
    }
    std::vector<bool> isBehindWindow;
    for (const int depth : measureLinkDepths(scene, open, lightLinkDepth)) {
        const SceneObject& room = *cells[isBehindWindow.size()];
        isBehindWindow.push_back(depth != unreached && !isInOpenAir(scene, room) &&
                                 std::ranges::any_of(houses, [&](const SceneObject* house) {
                                     return isObjectInsideObjectBounds(room, *house, 0);
                                 }));
    }
    return isBehindWindow;
}

// In older files. The oldest leave out the lamps with the highest numbers, and with them even the
// one of a room; the next ones do so among those that are equally many links away.
void leaveOutFarthest(const Scene& scene, std::vector<Candidate>& lights) {
    if (lights.size() <= maxCandidates) return;
    if (scene.lightSlotsVersion > 0) std::ranges::stable_sort(lights, {}, &Candidate::depth);
    lights.resize(maxCandidates);
}

void fillSlots(SceneObject& cell, std::vector<Candidate>& lights, bool isOpen,
               bool isBehindWindow) {
    // No other sort leaves equal depths in the order that scene files rely on.
    for (size_t a = 0; a < lights.size(); ++a)
        for (size_t b = a + 1; b < lights.size(); ++b)
            if (lights[b].depth < lights[a].depth) std::swap(lights[a], lights[b]);
    if (isOpen) lights.insert(lights.begin(), {dayLight, 0});
    // Last, so that the lamps keep their places and their moving shadows.
    if (isBehindWindow && lights.size() < lightSlotCount) lights.push_back({dayLight, 0});
    lights.resize(lightSlotCount, {noLight, 0});
    for (int slot = 0; slot < lightSlotCount; ++slot) cell.lightIndices[slot] = lights[slot].number;
}

} // namespace

std::vector<bool> markCellsReachedByLight(const Scene& scene, Vec3 light, int maxDepth) {
    const std::vector<int> starts = findCellsAtLight(scene, light);
    const SceneObject* cell = findObject(scene.worldObjects, starts[0]);
    if (!cell || isLightInRoom(scene, *cell, light))
        return markReachableCells(scene, starts, maxDepth);

    std::vector<bool> isReached;
    for (const int depth : measureLinkDepths(scene, starts, maxDepth))
        isReached.push_back(depth != unreached ||
                            isExterior(*scene.worldObjects[isReached.size()]));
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
    std::vector<bool> isSeen = markReachableCells(scene, std::array{cell}, maxDepth);
    for (size_t i = 0; i < isSeen.size(); ++i)
        isSeen[i] = isSeen[i] && isCellNearLight(scene, *scene.worldObjects[i], point, radius);
    return isSeen;
}

std::vector<std::vector<int>> updateObjectBoundsAndLightCells(Scene& scene) {
    std::vector<std::vector<Candidate>> cellsOf(scene.lights.size());
    parallelFor(cellsOf.size(), [&](size_t light) {
        cellsOf[light] = findCellsOfLight(scene, scene.lights[light].position);
    });
    std::vector<std::vector<Candidate>> lightsOf(scene.worldObjects.size());
    for (int light = 0; light < scene.lightCount(); ++light)
        for (const auto& [cell, depth] : cellsOf[light]) lightsOf[cell].push_back({light, depth});
    const std::vector<bool> isBehindWindow = markRoomsBehindWindows(scene);
    std::optional<LampChoice> choice; // seldom needed
    std::vector<std::vector<int>> withoutSlot(lightsOf.size());
    for (size_t i = 0; i < lightsOf.size(); ++i) {
        std::vector<Candidate>& lights = lightsOf[i];
        const bool isOpen = isInOpenAir(scene, *scene.worldObjects[i]);
        const size_t free = lightSlotCount - isOpen;
        if (scene.lightSlotsVersion < 2) {
            leaveOutFarthest(scene, lights);
        } else if (lights.size() + isBehindWindow[i] > free) {
            if (!choice) choice.emplace(scene);
            std::vector<int> lamps;
            for (const Candidate& light : lights) lamps.push_back(light.number);
            withoutSlot[i] = choice->leaveOutDimmest(int(i), lamps, free, isBehindWindow[i]);
            std::erase_if(lights, [&](const Candidate& light) {
                return std::ranges::count(withoutSlot[i], light.number) > 0;
            });
        }
        fillSlots(*scene.worldObjects[i], lights, isOpen, isBehindWindow[i]);
    }
    return withoutSlot;
}

} // namespace korvane
