// The shadows of plants in the day light of lightmaps: those of single leaves, with gaps, since a
// whole crown would be one dark spot.
#pragma once

#include "core/box.h"
#include "core/ray_tree.h"
#include "scene/scene.h"

namespace korvane {

class VegetalMask {
public:
    VegetalMask() = default; // without plants

    // The scene must outlive it, and have its noise table.
    explicit VegetalMask(const Scene& scene);

    // The numbers of the plants whose shadow may reach an object, by its `worldBox`.
    std::vector<int> plantsNear(const Object& object) const;

    bool isShadowed(Vec3 point, std::span<const int> plants) const;

private:
    const Scene* scene_ = nullptr;
    std::vector<RayTree> leaves_; // of each plant, around its position
};

// Fills `noiseTable`, unless it is there.
void createNoiseTable(Scene& scene);

// --- For programs on the engine. The modeller calls none of these. ---

// In the world, with room for half as much growth; inside out when the plant has no mesh.
Box computeVegetalBounds(const Vegetal& plant);

} // namespace korvane
