#include "ray_caster/ray_cast_scene.h"

#include <algorithm>
#include <span>
#include <tuple>
#include <unordered_map>
#include <utility>

#include "platform/parallel.h"
#include "ray_caster/surface.h"

namespace korvane {
namespace {

constexpr int alphaTestThreshold = 150;
constexpr float plantBoxMargin = 0.01f; // more than rounding can move a corner

bool isRoom(const PosedObject& object) { return object.cell && !object.isSeenFromBack; }

// Of the objects for whose number `belongs` holds. Plants have trees of their own. The rooms come
// first, as their floors are seen before the ground in their plane.
template <class Belongs>
ObjectTree buildObjectTree(const std::vector<PosedObject>& objects, Belongs belongs) {
    ObjectTree made;
    uint32_t count = 0;
    for (const bool areRooms : {true, false})
        for (uint32_t i = 0; i < objects.size(); ++i) {
            if (objects[i].plant || !belongs(i) || isRoom(objects[i]) != areRooms) continue;
            made.objects.push_back(i);
            made.firstTriangles.push_back(count);
            count += uint32_t(objects[i].mesh->corners.size());
        }
    std::vector<TriangleCorners> triangles(count);
    parallelFor(made.objects.size(), [&](size_t k) {
        const PosedObject& object = objects[made.objects[k]];
        auto to = triangles.begin() + made.firstTriangles[k];
        for (const auto& [a, b, c] : object.mesh->corners)
            *to++ = object.isSeenFromBack ? TriangleCorners{a, c, b} : TriangleCorners{a, b, c};
    });
    made.tree = RayTree(triangles);
    return made;
}

void arrangeInHalves(std::span<PlantNode> range) {
    if (range.empty()) return;
    Box all = range[0].box;
    for (const PlantNode& node : range) {
        all.include(node.box.low);
        all.include(node.box.high);
    }
    const Vec3 size = all.high - all.low;
    const int axis = size.x >= size.z ? 0 : 2; // plants stand side by side
    const size_t middle = range.size() / 2;
    std::nth_element(
        range.begin(), range.begin() + middle, range.end(),
        [&](const PlantNode& a, const PlantNode& b) { return a.box.low[axis] < b.box.low[axis]; });
    range[middle].rangeBox = all;
    arrangeInHalves(range.first(middle));
    arrangeInHalves(range.subspan(middle + 1));
}

std::vector<PlantNode> buildPlantNodes(const RayCastScene& prepared, const RayCastScene& before) {
    // A mesh of the frame before is compared, never read through: it may be gone.
    std::unordered_map<const Object*, const PlantNode*> known;
    for (const PlantNode& node : before.plants)
        known[before.objects[node.object].mesh->source] = &node;
    const auto treeOf = [&](const PosedMesh& mesh) {
        const PlantNode* old = known[mesh.source];
        const bool fits = old && before.objects[old->object].mesh->corners == mesh.corners;
        return fits ? old->tree : RayTree(mesh.corners);
    };

    std::unordered_map<const PosedMesh*, std::pair<RayTree, Box>> shapes;
    std::vector<PlantNode> nodes;
    for (uint32_t i = 0; i < prepared.objects.size(); ++i) {
        const PosedObject& object = prepared.objects[i];
        if (!object.plant) continue;
        const PosedMesh& mesh = *object.mesh;
        if (!shapes.contains(&mesh))
            shapes[&mesh] = {treeOf(mesh), boundingBox(*mesh.source).grown(plantBoxMargin)};
        const auto& [tree, box] = shapes[&mesh];
        const Vec3 foot = object.plant->position;
        nodes.push_back({i, tree, {box.low + foot, box.high + foot}, {}});
    }
    arrangeInHalves(nodes);
    return nodes;
}

// For each object, whether it was in the resting tree and still is what it was then.
std::vector<uint8_t> findResting(const RayCastScene& prepared, const RayCastScene& before) {
    std::vector<uint8_t> rests(prepared.objects.size());
    parallelFor(before.resting.objects.size(), [&](size_t k) {
        const uint32_t i = before.resting.objects[k];
        if (i >= rests.size()) return;
        const PosedObject &now = prepared.objects[i], &then = before.objects[i];
        rests[i] = !now.plant && now.isSeenFromBack == then.isSeenFromBack &&
                   now.mesh->corners == then.mesh->corners;
    });
    return rests;
}

SceneHit hitIn(const ObjectTree& tree, const RayHit& hit) {
    const auto& firsts = tree.firstTriangles;
    const size_t k = std::upper_bound(firsts.begin(), firsts.end(), hit.triangle) - firsts.begin();
    return {tree.objects[k - 1], hit.triangle - firsts[k - 1], hit.point, hit.parameter};
}

bool touchesSegment(const Box& box, Vec3 from, Vec3 way, float reach) {
    float entry = 0;
    for (int axis = 0; axis < 3; ++axis) {
        const float toLow = box.low[axis] - from[axis], toHigh = box.high[axis] - from[axis];
        if (way[axis] == 0) {
            if (toLow > 0 || toHigh < 0) return false;
            continue;
        }
        const float a = toLow / way[axis], b = toHigh / way[axis];
        entry = std::max(entry, std::min(a, b));
        reach = std::min(reach, std::max(a, b));
    }
    return entry <= reach;
}

// The plants whose boxes the segment touches up to the parameter `reach`, which `visit` may lower.
// It ends the search by returning true.
template <class Visit>
bool visitPlants(std::span<const PlantNode> range, Vec3 from, Vec3 way, const float& reach,
                 const Visit& visit) {
    if (range.empty()) return false;
    const size_t middle = range.size() / 2;
    const PlantNode& node = range[middle];
    return touchesSegment(node.rangeBox, from, way, reach) &&
           ((touchesSegment(node.box, from, way, reach) && visit(node)) ||
            visitPlants(range.first(middle), from, way, reach, visit) ||
            visitPlants(range.subspan(middle + 1), from, way, reach, visit));
}

RayFilter opaquePartsOf(const Scene& scene, const PosedObject& level) {
    if (!level.plant->hasLeaves) return {};
    return [&scene, &level](const RayHit& hit) {
        return texelAlphaAtHit(scene, level, hit.triangle, hit.point) > alphaTestThreshold;
    };
}

} // namespace

RayCastScene prepareRayCastScene(const Scene& scene) {
    RayCastScene prepared = prepareRayCastFrame(scene);
    for (PosedObject& object : prepared.objects) object.isHidden = false;
    return prepared;
}

RayCastScene prepareRayCastFrame(const Scene& scene, const RayCastScene& before) {
    RayCastScene prepared;
    prepared.scene = &scene;
    prepared.objects = poseSceneObjects(scene);
    prepared.plants = buildPlantNodes(prepared, before);
    if (!before.scene) {
        prepared.resting = buildObjectTree(prepared.objects, [](uint32_t) { return true; });
        return prepared;
    }
    const std::vector<uint8_t> rests = findResting(prepared, before);
    const bool allRest =
        size_t(std::count(rests.begin(), rests.end(), 1)) == before.resting.objects.size();
    prepared.resting =
        allRest ? before.resting
                : buildObjectTree(prepared.objects, [&](uint32_t i) { return rests[i]; });
    prepared.moving = buildObjectTree(prepared.objects, [&](uint32_t i) { return !rests[i]; });
    return prepared;
}

std::optional<SceneHit> intersectRayWithScene(const RayCastScene& scene, Vec3 from, Vec3 to,
                                              RayKind kind) {
    std::optional<SceneHit> best;
    float reach = 1;
    const auto offer = [&](const SceneHit& hit) {
        if (best && std::tie(best->parameter, best->object) < std::tie(hit.parameter, hit.object))
            return;
        best = hit;
        reach = hit.parameter;
    };

    for (const ObjectTree* tree : {&scene.resting, &scene.moving}) {
        if (tree->objects.empty()) continue;
        const auto isShown = [&scene, tree](const RayHit& hit) {
            return !scene.objects[hitIn(*tree, hit).object].isHidden;
        };
        // Few rays meet something hidden, and only those pay for the filter.
        auto hit = tree->tree.nearest(from, to, RaySides::front);
        if (!hit) continue;
        const SceneHit first = hitIn(*tree, *hit);
        if (kind == RayKind::mirror || !scene.objects[first.object].isHidden)
            offer(first);
        else if (hit = tree->tree.nearest(from, to, RaySides::front, isShown); hit)
            offer(hitIn(*tree, *hit));
    }

    visitPlants(scene.plants, from, to - from, reach, [&](const PlantNode& node) {
        const PosedObject& level = scene.objects[node.object];
        const Vec3 foot = level.plant->position;
        if (const auto hit = node.tree.nearest(from - foot, to - foot, RaySides::front,
                                               opaquePartsOf(*scene.scene, level)))
            offer({node.object, hit->triangle, hit->point + foot, hit->parameter});
        return false;
    });
    return best;
}

bool isSegmentOccluded(const RayCastScene& scene, Vec3 from, Vec3 to, const SceneHit& start) {
    for (const ObjectTree* tree : {&scene.resting, &scene.moving}) {
        const auto isInTheWay = [&](const RayHit& crossing) {
            const SceneHit hit = hitIn(*tree, crossing);
            return scene.objects[hit.object].castsShadow &&
                   (hit.object != start.object || hit.face != start.face);
        };
        if (!tree->objects.empty() && tree->tree.isBlocked(from, to, RaySides::front, isInTheWay))
            return true;
    }
    return visitPlants(scene.plants, from, to - from, 1, [&](const PlantNode& node) {
        const PosedObject& level = scene.objects[node.object];
        const Vec3 foot = level.plant->position;
        return node.tree.isBlocked(from - foot, to - foot, RaySides::front,
                                   opaquePartsOf(*scene.scene, level));
    });
}

} // namespace korvane
