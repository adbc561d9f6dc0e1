#include "lighting/links.h"

#include <deque>

#include "core/face_hits.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/objects_touch.h"
#include "lighting/cell_boxes.h"
#include "lighting/lit_parts.h"
#include "platform/parallel.h"

namespace korvane {
namespace {

constexpr float nearBoxes = 0.2f; // more than the distance at which vertices touch
constexpr float spillMargin = 1;
constexpr float smallFootprint = 18;

// Figures, projectors and metaballs stand in the level, and nothing spreads through them.
bool isOfLevel(const SceneObject& object) {
    return object.attribute <= kindExterior && isLightable(object);
}

bool holdsCentreOf(const Object& holder, const Object& object) {
    return !object.vertices.empty() &&
           isInsideBox(centreOf(worldBoxOf(object)), worldBoxOf(holder));
}

// Two pieces of ground are joined when there is no gap on the straight way between their middles.
bool areGroundCellsJoined(const Object& a, const Object& b) {
    if (!isExterior(a) || !isExterior(b)) return true;
    const Box boxA = worldBoxOf(a), boxB = worldBoxOf(b);
    const Vec3 probe{0, std::max(boxA.high.y - boxA.low.y, boxB.high.y - boxB.low.y), 0};
    const auto baseOf = [](const Box& box) {
        return Vec3{centreOf(box).x, box.low.y - 1, centreOf(box).z};
    };
    const auto meets = [&](const Object& ground, Vec3 from) {
        return findFirstFaceHit(ground, from, from + probe, from).has_value();
    };
    const Vec3 from = baseOf(boxA), to = baseOf(boxB);
    if (!meets(a, from) || !meets(b, to)) return true;
    constexpr int samples = 16;
    for (int k = 0; k < samples; ++k) {
        const Vec3 p = from + (to - from) * (float(k) / samples);
        if (!meets(a, p) && !meets(b, p)) return false;
    }
    return true;
}

bool areLinked(const Object& a, const Object& b) {
    const bool isSmaller = a.vertices.size() <= b.vertices.size(); // only the first is sorted
    if (objectsTouch(isSmaller ? a : b, isSmaller ? b : a)) return areGroundCellsJoined(a, b);
    return isExterior(a) == isExterior(b) && (holdsCentreOf(a, b) || holdsCentreOf(b, a));
}

std::vector<std::pair<int, int>> findNearPairs(const ObjectList& cells) {
    std::vector<Box> boxes;
    for (const auto& cell : cells) boxes.push_back(worldBoxOf(*cell));
    constexpr size_t cellsPerStep = 32;
    std::vector<std::vector<int>> nearOnes(boxes.size()); // those with higher numbers
    parallelForRanges(boxes.size(), cellsPerStep, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Box around = boxes[i].grown(nearBoxes);
            for (size_t j = i + 1; j < boxes.size(); ++j)
                if (around.touches(boxes[j])) nearOnes[i].push_back(int(j));
        }
    });
    std::vector<std::pair<int, int>> pairs;
    for (size_t i = 0; i < boxes.size(); ++i)
        for (const int j : nearOnes[i]) pairs.push_back({int(i), j});
    return pairs;
}

bool isSmall(const Object& cell) {
    const Box box = worldBoxOf(cell);
    return (box.high.x - box.low.x) * (box.high.z - box.low.z) < smallFootprint;
}

} // namespace

void buildWorldObjectLinks(Scene& scene) {
    const ObjectList& cells = scene.worldObjects;
    parallelFor(cells.size(), [&](size_t i) {
        computeObjectWorldGeometry(*cells[i]);
        measureWorldBox(*cells[i]);
        cells[i]->links.clear();
    });
    const auto link = [&](int a, int b) {
        cells[a]->links.push_back(b);
        cells[b]->links.push_back(a);
    };

    // The order of the links decides that of the light slots, on which stored layers rely.
    const auto pairs = findNearPairs(cells);
    std::vector<uint8_t> isLinked(pairs.size());
    parallelFor(pairs.size(), [&](size_t k) {
        isLinked[k] = areLinked(*cells[pairs[k].first], *cells[pairs[k].second]);
    });
    for (size_t k = 0; k < pairs.size(); ++k)
        if (isLinked[k]) link(pairs[k].first, pairs[k].second);

    for (int i = 0; i < int(cells.size()); ++i) {
        const std::vector<int32_t>& links = cells[i]->links;
        const auto counts = [&](int other) { // in older files figures do, too
            return scene.lightSlotsVersion < 2 || isOfLevel(*cells[other]);
        };
        if (std::ranges::any_of(links, counts)) continue;
        for (int j = 0; j < int(cells.size()); ++j)
            if (j != i && cells[j]->attribute != kindPlain && holdsCentreOf(*cells[j], *cells[i]) &&
                std::ranges::find(links, j) == links.end())
                link(j, i);
    }
}

std::vector<int> measureLinkDepths(const Scene& scene, std::span<const int> cells, int maxDepth) {
    std::vector<int> depths(scene.worldObjects.size(), unreached);
    std::vector<int> queue;
    const auto reach = [&](int cell, int depth) {
        if (depths[cell] != unreached) return;
        depths[cell] = depth;
        queue.push_back(cell);
    };
    for (const int cell : cells)
        if (findObject(scene.worldObjects, cell)) reach(cell, 0);
    for (size_t next = 0; next < queue.size() && depths[queue[next]] < maxDepth; ++next) {
        const SceneObject& here = *scene.worldObjects[queue[next]];
        const int depth = depths[queue[next]];
        if (depth == 0 || isOfLevel(here))
            for (const int neighbour : here.links) reach(neighbour, depth + 1);
    }
    return depths;
}

std::vector<bool> markReachableCells(const Scene& scene, std::span<const int> cells, int maxDepth) {
    const ObjectList& objects = scene.worldObjects;
    std::vector<bool> isReached;
    std::vector<Box> outdoors;
    for (const int depth : measureLinkDepths(scene, cells, maxDepth)) {
        const SceneObject& object = *objects[isReached.size()];
        isReached.push_back(depth != unreached);
        if (isReached.back() && isExterior(object) && isOfLevel(object))
            outdoors.push_back(worldBoxOf(object).grown(spillMargin));
    }
    // From a house to its ground, and on to what stands there.
    for (int step = 0; step < 2; ++step) {
        std::vector<Box> next;
        for (size_t i = 0; i < objects.size() && !outdoors.empty(); ++i) {
            if (isReached[i] || !isExterior(*objects[i])) continue;
            const Box box = worldBoxOf(*objects[i]);
            isReached[i] = std::ranges::any_of(
                outdoors, [&](const Box& reached) { return reached.touches(box); });
            if (isReached[i] && isOfLevel(*objects[i])) next.push_back(box.grown(spillMargin));
        }
        outdoors = std::move(next);
    }
    return isReached;
}

std::vector<int> floodVisibleCells(const Scene& scene, std::span<const int> cells, int maxDepth) {
    const ObjectList& objects = scene.worldObjects;
    std::vector<int> floodMarks(objects.size());
    std::deque<std::pair<int, int>> open; // cell and depth, the lesser depths first
    for (const int cell : cells)
        if (findObject(objects, cell)) open.push_back({cell, 0});
    while (!open.empty()) {
        const auto [cell, depth] = open.front();
        open.pop_front();
        if (floodMarks[cell] || depth > maxDepth) continue;
        floodMarks[cell] = depth + 1;
        const SceneObject& here = *objects[cell];
        for (const int neighbour : here.links) {
            if (isSmall(here) && isSmall(*objects[neighbour]))
                open.push_front({neighbour, depth});
            else
                open.push_back({neighbour, depth + 1});
        }
        for (int i = 0; i < int(objects.size()); ++i)
            if (!floodMarks[i] && isObjectOverObjectFootprint(*objects[i], here))
                open.push_front({i, depth});
    }
    return floodMarks;
}

} // namespace korvane
