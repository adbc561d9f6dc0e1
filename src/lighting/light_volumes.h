// Gathers what stands in the way of a light, and builds the trees of its shadows. Lights can be
// built side by side.
#pragma once

#include "modelling/shadow_bsp.h"
#include "scene/scene.h"

namespace korvane {

// For each world object; made once for all lights. Only rooms, plain objects and exteriors without
// a skeleton throw shadows.
using WorldOccluders = std::vector<std::vector<OccluderPolygonGroup>>;
WorldOccluders collectWorldOccluders(const Scene& scene);

// Of the cells near it that it reaches, and of what stands on these. Needs the links.
// Programs may want a light that throws shadows `reachScale` times as far.
ShadowBspSet buildPointLightVolume(const Scene& scene, const WorldOccluders& occluders, int light,
                                   float reachScale = 1);

// Of the exteriors and of what has its position inside their world boxes; where the shadow maps of
// plants show only leaves, also of their branches.
ShadowBspSet buildDaylightVolume(const Scene& scene, const WorldOccluders& occluders);

// Of all lights that act on some object; the others have no trees.
struct SceneShadows {
    std::shared_ptr<const ShadowBspSet> dayLightState;
    std::vector<ShadowBspSet> lightStates;

    // What stands in a light slot that is not empty.
    const ShadowBspSet& of(int light) const {
        return light < 0 ? *dayLightState : lightStates[light];
    }
};

// The texture of a face that lets the day light through in its own colours, or null.
const TextureSlot* findEmittanceTexture(const Scene& scene, const Face& face);

// The slot of the first such texture on an object, or -1.
int findFirstBumpTextureFace(const Scene& scene, const Object& object);

} // namespace korvane
