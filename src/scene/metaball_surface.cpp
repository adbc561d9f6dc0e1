#include "scene/metaball_surface.h"

#include <algorithm>
#include <cmath>

#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "render/object_containers.h"

namespace korvane {

MetaballSet gatherMetaballs(const Scene& scene, int divisions) {
    MetaballSet set;
    constexpr float usualCell = 2.75f;
    set.cellSize = 1.5f + float(divisions) * 5 / 100;
    // Cells that are larger than a ball would lose it. Below the usual size they follow the wish.
    const float finer = std::min(set.cellSize / usualCell, 1.0f);
    for (const auto& object : scene.worldObjects) {
        if (!isMetaball(*object)) continue;
        const Metaball ball{object->position, computeBoundingRadius(*object),
                            object->attribute == kindSubMetaball};
        set.balls.push_back(ball);
        if (!ball.negative && ball.strength > 0)
            set.cellSize =
                std::min(set.cellSize, finer * 1.15f * std::sqrt(ball.strength / set.isoLevel));
    }
    return set;
}

Result<int64_t> polygonizeMetaballs(RenderDevice& device, DrawnMetaballSet& set) {
    const auto cells = polygonizeMetaballs(set);
    if (!cells || !set.makeContainer) return cells;
    set.container.device = &device;
    buildContainerFromObject(
        set.container,
        1 | withUv | uvFromVertices |
            (set.containerNormals ? withNormal | environmentMapped : uint32_t(withColour)),
        set.output);
    return cells;
}

} // namespace korvane
