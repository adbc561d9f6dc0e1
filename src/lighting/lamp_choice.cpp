#include "lighting/lamp_choice.h"

#include <algorithm>
#include <span>

#include "core/light.h"
#include "core/object_kinds.h"
#include "lighting/cell_boxes.h"
#include "lighting/light_slots.h"
#include "lighting/lightmaps.h"
#include "lighting/lit_parts.h"
#include "platform/parallel.h"

namespace korvane {
namespace {

constexpr size_t raysToObject = 2048; // from all lamps together
constexpr float cubeSide = 2;
constexpr float hair = 1e-3f;       // more than rounding parts walls in one plane
constexpr float preference = 1.25f; // for the lamps it has: no film flickers as they move

// However many there are, they spread evenly.
Vec3 placeIn(const Box& box, int number) {
    constexpr Vec3 steps{0.8191725f, 0.6710436f, 0.5497005f};
    Vec3 place;
    for (int axis = 0; axis < 3; ++axis) {
        const float way = steps[axis] * float(number);
        place[axis] = std::lerp(box.low[axis], box.high[axis], way - std::floor(way));
    }
    return place;
}

} // namespace

LampChoice::LampChoice(const Scene& scene) : scene_(scene) {
    std::vector<TriangleCorners> triangles;
    for (const bool areRooms : {true, false}) // the floor of a room hides the ground in its plane
        for (int i = 0; i < scene.worldObjectCount(); ++i) {
            const SceneObject& object = *scene.worldObjects[i];
            if ((object.attribute == kindInterior) != areRooms || object.attribute > kindExterior ||
                !isLightable(object))
                continue;
            for (const Face& face : object.faces) {
                walls_.push_back({i, &face});
                triangles.push_back(cornersOfFace(object, face));
            }
        }
    tree_ = RayTree(triangles);
}

LampChoice::LitCubes LampChoice::lightOn(int object, int lamp, int rays) const {
    const Object& cell = *scene_.worldObjects[object];
    const Vec3 from = scene_.lights[lamp].position;
    const float reach = scene_.lightRadius;
    const Box whole = worldBoxOf(cell);
    Box near = Box{from, from}.grown(reach);
    for (int axis = 0; axis < 3; ++axis) {
        near.low[axis] = std::max(near.low[axis], whole.low[axis]);
        near.high[axis] = std::min(near.high[axis], whole.high[axis]);
    }
    LitCubes light;
    for (int i = 1; i <= rays; ++i) { // place 0 is a corner, where neighbours meet
        const Vec3 way = normalizeVec3(placeIn(near, i) - from);
        const auto hit = tree_.nearest(from + way * hair, from + way * reach);
        if (!hit) continue;
        // Of those in one plane, the lamp shines on the first that shows its face there.
        size_t seen = walls_.size();
        tree_.isBlocked(hit->point - way * hair, hit->point + way * hair, RaySides::both,
                        [&](const RayHit& each) {
                            const int number = walls_[each.triangle].object;
                            if (each.fromFront ==
                                (scene_.worldObjects[number]->attribute == kindInterior))
                                seen = std::min<size_t>(seen, each.triangle);
                            return false;
                        });
        if (seen == walls_.size() || walls_[seen].object != object) continue;
        const auto [a, b, c] = cornersOfFace(cell, *walls_[seen].face);
        const Vec3 normal = normalizeVec3(crossVec3(b - a, c - a));
        const float facing = -dotVec3(normal, way);
        // Before the face, as those at the back of an edge are lit by others.
        const Vec3 before = normal * std::copysign(cubeSide / 2, facing);
        std::array<int, 3> cube;
        for (int axis = 0; axis < 3; ++axis)
            cube[axis] = int(std::floor((hit->point + before - whole.low)[axis] / cubeSide));
        const Vec3 colour = incidenceOf(scene_, lamp, toPoint3(hit->point)).colour;
        float& brightest = light[cube];
        brightest = std::max(brightest, brightnessOf(colour) * std::abs(facing));
    }
    return light;
}

std::vector<int> LampChoice::leaveOutDimmest(int object, const std::vector<int>& lamps,
                                             size_t slots, bool isSunny) const {
    struct Choice {
        int lamp;
        LitCubes light{};
        float gain = HUGE_VALF; // at most
    };
    std::vector<Choice> left;
    for (const int lamp : lamps) left.push_back({lamp});
    const int rays = 1 + int(raysToObject / lamps.size());
    parallelFor(left.size(),
                [&](size_t i) { left[i].light = lightOn(object, left[i].lamp, rays); });
    const auto taken = std::span(scene_.worldObjects[object]->lightIndices).first(lightSlotCount);
    LitCubes lit;
    while (const size_t open = left.size() + slots - lamps.size()) {
        const auto best = std::ranges::max_element(left, {}, &Choice::gain);
        // The brighter a place is, the less the eye sees of more light. So no lamp gains more than
        // when it was asked before.
        float gain = 0;
        for (const auto& [cube, light] : best->light)
            gain += std::sqrt(lit[cube] + light) - std::sqrt(lit[cube]);
        if (std::ranges::count(taken, best->lamp) > 0) gain *= preference;
        if (gain < std::exchange(best->gain, gain)) continue;
        if (isSunny && gain == 0 && open == 1) break;
        for (const auto& [cube, light] : best->light) lit[cube] += light;
        left.erase(best);
    }
    std::vector<int> numbers;
    for (const Choice& choice : left) numbers.push_back(choice.lamp);
    return numbers;
}

} // namespace korvane
