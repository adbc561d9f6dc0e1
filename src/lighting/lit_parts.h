// The part of a world object: the mesh that the lit scene draws in its place.
//
// A lightmapped face owns eight entries of the atlas from its `lightmap` B on. Under BSP shadows
// the tag of a face is its layer, with one bit for each of the first three light slots that reaches
// it, and the face shows the entry that holds just these lights. Without any of the three it shows
// the further lights, if there are some, by an entry of its own.
#pragma once

#include <map>

#include "scene/scene.h"

namespace korvane {

constexpr int entriesPerCell = 8;
constexpr uint32_t directionEntry = 1; // from where the light comes
constexpr uint32_t allLayers = 7;

// For the layers 1 to 7.
constexpr uint32_t entryOfLayer(uint32_t layer) { return layer == 1 ? 0 : layer; }

// Loose pivots, and a skeleton that is not yet bound to the mesh, move nothing.
inline bool isDrawnSkinned(const SceneObject& object) {
    return object.skeleton && object.skeleton->converted;
}

// Objects that move by bones or frames have no lightmaps and no part.
inline bool isLightable(const SceneObject& object) {
    return !isDrawnSkinned(object) && object.morphFrames.empty();
}

struct LitPart {
    std::shared_ptr<const Object> part, groupedPart;
};

// The longest edges of a part for displacement mapping; 0 leaves it as it is.
inline float partTessellationRadius(const Scene& scene) {
    return scene.displacementMapping && !scene.shadowsInLightmap ? 4 : 0;
}

// Of a lightmapped copy of the world object: with all lights in a single layer, and, once it is cut
// along the shadows, with a layer for each tag. The second is refused when it gets too large.
LitPart buildSingleLayerPart(Object mapped);
// `restEntries` are those of the atlas.
Result<LitPart> mergeLitWorldObject(Object lit, float tessellationRadius,
                                    const std::map<uint32_t, uint32_t>& restEntries = {});

// Of a part that has its layers and lightmaps. One that would get too large stays untessellated.
LitPart deriveLitPart(Object plainPart, float tessellationRadius);

// Whether a corner of the face lies before the first plane of the part, which is its mirror.
bool isFaceMirrored(const Object& part, const Face& face);

} // namespace korvane
