// Which lights shine on each object. They are found in a copy of the level: the slots of the scene
// itself belong to its lightmaps, and stay.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "lighting/light_slots.h"
#include "ray_caster/ray_cast_scene.h"

namespace korvane {

// None for what lies in no cell.
using LightsOfObjects = std::vector<std::optional<std::array<int32_t, lightSlotCount>>>;

class CellLights {
public:
    // The cells are linked anew only when world objects or lights differ from the last call.
    LightsOfObjects findFor(const RayCastScene& prepared);

private:
    std::unique_ptr<Scene> level_;
    std::vector<Vec3> lightPlaces_;
};

} // namespace korvane
