#include "lighting/vegetal_mask.h"

#include <algorithm>
#include <map>

#include "lighting/cell_boxes.h"
#include "platform/random.h"

namespace korvane {
namespace {

constexpr int noiseSide = 128;
constexpr int dark = 700, darkFrom = 351;
constexpr float noiseScale = 0.777f, noiseShift = 1000; // from the world to the table
constexpr float farthestPlant = 20;                     // beside the box of the receiver
constexpr float longestShadow = 100;

// Of the sparse form: two of each four faces.
std::vector<TriangleCorners> shadingLeavesOf(const VegetalGeometry& plant) {
    std::vector<TriangleCorners> leaves;
    if (plant.levels.empty()) return leaves;
    const Object& level = plant.levels.back();
    for (size_t face = 0; face < level.faces.size(); ++face)
        if (face % 4 < 2)
            leaves.push_back(cornersOfFace(level, level.faces[face], &Vertex::localPosition));
    return leaves;
}

int noiseAt(const std::vector<int>& table, Vec3 point) {
    const auto place = [](float coordinate) {
        const int wrapped = int(std::fmod(coordinate * noiseScale + noiseShift, float(noiseSide)));
        return size_t(wrapped < 0 ? wrapped + noiseSide : wrapped);
    };
    return table[place(point.z) * noiseSide + place(point.x)];
}

} // namespace

VegetalMask::VegetalMask(const Scene& scene) : scene_(&scene) {
    std::map<const VegetalGeometry*, RayTree> trees; // equal plants share one
    for (const Vegetal& plant : scene.vegetals) {
        const auto [tree, isNew] = trees.try_emplace(plant.sparse.get());
        if (isNew && plant.sparse) tree->second = RayTree(shadingLeavesOf(*plant.sparse));
        leaves_.push_back(tree->second);
    }
}

std::vector<int> VegetalMask::plantsNear(const Object& object) const {
    const Box around = worldBoxOf(object).grown(farthestPlant);
    std::vector<int> plants;
    for (size_t i = 0; i < leaves_.size(); ++i)
        if (isOverFootprint(scene_->vegetals[i].position, around)) plants.push_back(int(i));
    return plants;
}

bool VegetalMask::isShadowed(Vec3 point, std::span<const int> plants) const {
    if (plants.empty() || noiseAt(scene_->noiseTable, point) < darkFrom) return false;
    const Vec3 toSun = scene_->dayLightDirection * -longestShadow;
    return std::ranges::any_of(plants, [&](int plant) {
        const Vec3 start = point - scene_->vegetals[plant].position;
        return leaves_[plant].isBlocked(start, start + toSun);
    });
}

void createNoiseTable(Scene& scene) {
    std::vector<int>& table = scene.noiseTable;
    if (!table.empty()) return;
    RandomNumbers random; // its own, so that every run gives the same lightmaps
    table.resize(noiseSide * noiseSide);
    for (int i = 0; i < noiseSide * noiseSide; ++i) {
        const bool isOdd = (i / noiseSide + i % noiseSide) % 2 == 1;
        table[i] = random.next() % 1000 > 380 || isOdd ? dark : 0;
    }
    constexpr int passes = 8;
    const auto shuffle = [&](int* line, int step) {
        for (int a = 0; a < noiseSide; ++a)
            for (int b = 0; b < noiseSide; ++b)
                if (random.next() % 1000 > 500) std::swap(line[a * step], line[b * step]);
    };
    for (int pass = 0; pass < passes; ++pass) {
        for (int row = 0; row < noiseSide; ++row) shuffle(&table[row * noiseSide], 1);
        for (int column = 0; column < noiseSide; ++column) shuffle(&table[column], noiseSide);
    }
}

Box computeVegetalBounds(const Vegetal& plant) {
    constexpr float growth = 1.5f;
    constexpr float none = 100'000;
    Box box{{none, none, none}, {-none, -none, -none}};
    if (!plant.full) return box;
    for (const Object& level : plant.full->levels)
        for (const Vertex& vertex : level.vertices)
            box.include(plant.position + vertex.localPosition * growth);
    return box;
}

} // namespace korvane
