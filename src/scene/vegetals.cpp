#include "scene/vegetals.h"

#include <algorithm>
#include <utility>

#include "core/mesh_limits.h"
#include "platform/parallel.h"

namespace korvane {
namespace {

void shareVegetalGeometry(const Vegetal& from, Vegetal& to) {
    to.full = from.full;
    to.sparse = from.sparse;
}

} // namespace

Result<int> appendVegetal(Scene& scene, Vegetal vegetal) {
    std::vector<Vegetal>& vegetals = scene.vegetals;
    if (vegetals.size() >= maxSceneVegetals)
        return transformRefused("A scene can have " + std::to_string(maxSceneVegetals) +
                                " plants.");
    if (!vegetal.full) {
        const auto equal = std::ranges::find_if(vegetals, [&](const Vegetal& other) {
            return other.full && vegetalParamsEqual(other.params, vegetal.params);
        });
        if (equal != vegetals.end())
            shareVegetalGeometry(*equal, vegetal);
        else if (const auto grown = buildVegetal(vegetal, false); !grown)
            return grown.refusal();
    }
    vegetals.push_back(std::move(vegetal));
    return int(vegetals.size()) - 1;
}

void growVegetals(std::vector<Vegetal>& vegetals, bool areSwaying) {
    std::vector<Vegetal*> different, models;
    for (Vegetal& vegetal : vegetals) {
        vegetal.full = vegetal.sparse = nullptr;
        const auto equal = std::ranges::find_if(different, [&](const Vegetal* other) {
            return vegetalParamsEqual(other->params, vegetal.params);
        });
        models.push_back(equal == different.end() ? different.emplace_back(&vegetal) : *equal);
    }
    parallelFor(different.size(),
                [&](size_t i) { static_cast<void>(buildVegetal(*different[i], areSwaying)); });
    for (size_t i = 0; i < vegetals.size(); ++i) shareVegetalGeometry(*models[i], vegetals[i]);
}

} // namespace korvane
