// Every flat patch of a world object is one cell of lightmaps, with eight entries in the atlas.
#pragma once

#include <optional>
#include <span>

#include "core/lightmap_patches.h"
#include "core/ray_tree.h"
#include "core/texture_directions.h"
#include "platform/bytes.h"
#include "render/lightmap_atlas.h"

namespace korvane {

// How a face lies in its patch, and how the texture runs over it.
struct TexturedFace {
    std::array<Vec2, 3> corners;  // in the patch, 0 to 1
    std::array<float, 3> heights; // over the rectangle of the patch: hills bend a little
    TextureDirections directions;
};

struct LightmapCell {
    LightmapPatchFrame frame;
    std::vector<TexturedFace> faces{}; // only the first of those that lie and run alike
    bool hasGaps = false;              // there are places in the rectangle without a face
    std::optional<RayTree> mesh{};     // then the whole object in the world, for soft shadows
    int size = 0; // 1, 2 or 4 quarters of a whole lightmap; 0 for a patch without area
    int side = 0; // texels
    uint32_t firstEntry = 0;
    uint32_t litSlots = 0; // a bit for each slot of the object whose light falls on a texel
    Bytes texels{};        // R, G, B, A of one entry after the other, the last for its rest
};

struct MappedObject {
    Object mesh; // the tag of a face is the number of its cell
    std::vector<LightmapCell> cells;
};

// On a copy, with lightmap coordinates that run from the middle of the first texel to that of the
// last. Small patches take a quarter or half of the side, or the whole.
MappedObject mapWorldObject(const Object& object, int wholeSide, bool downsamples = true);

// Gives the cells of a room that need it their `mesh`.
void findFacesBesideCells(MappedObject& mapped);

// Takes the ambient light alone.
MappedObject mapWithoutLightmaps(const Object& object);

bool hasLightmaps(const MappedObject& mapped);

// Scene files rely on the order of the entries: call it object after object. The entries of
// `oldPart` are used again when they fit. An object for which the atlas would grow beyond all
// reason is refused.
Result<void> allocateLightmapCells(MappedObject& mapped, LightmapAtlas& atlas,
                                   const Object* oldPart = nullptr);

// For the lights beyond the first three, where BSP shadows cut the others away. When all cells are
// painted: only those on which such a light falls need one, and keep it the next time.
void allocateRestEntries(std::span<const MappedObject> objects, LightmapAtlas& atlas);

// Gives the faces the first entries of their cells, 0 where they have none, and clears their tags.
void assignLightmapEntries(MappedObject& mapped);

void storeLightmapCells(std::span<const MappedObject> objects, LightmapAtlas& atlas);

} // namespace korvane
