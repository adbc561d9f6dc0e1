// The lightmaps of a scene, packed into square pages. Where one lies depends only on the requests
// since the last reset: a scene file holds sizes and pixels, and a reader gets the same layout by
// asking again in the same order.
//
// An atlas belongs to nobody else while it is filled, so a worker thread fills one of its own and
// the main thread moves it into the render device.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <span>
#include <vector>

#include "platform/device3d/texture.h"
#include "platform/result.h"

namespace korvane {

struct RenderDevice;

constexpr int lightmapPageSize = 128; // texels
constexpr bool fillsLightmapPage(int lightmapSize) {
    return lightmapSize >= 4 && lightmapPageSize % lightmapSize == 0;
}
constexpr int maxLightmapLanes = 15;

struct LightmapPageEntry {
    int page;
    int size;       // 1, 2 or 4 quarters of a whole lightmap
    int x, y, side; // texels
};

struct LightmapPage {
    std::shared_ptr<DeviceTexture> texture;
    std::vector<bool> lightmapOccupancy; // by quarters; empty for a page of one colour
    std::array<int, 3> firstOpenRow{};   // above it no block of 1, 2 or 4 quarters is free
};

struct LightmapAtlas {
    std::vector<LightmapPageEntry>
        lightmapEntries; // a face's lightmap number is an index into them
    std::vector<LightmapPage> lightmapTable;
    int lightmapSize = 16; // side of a whole lightmap in texels

    // Requests go to the lanes in turn, and each fills pages of its own. So entries that are asked
    // for together lie at the same place of consecutive pages.
    int lightmapLane = 0;
    std::vector<int> lightmapLanePages;

    // The entries of lighting/lightmap_cells.h that hold the lights beyond the first three, by the
    // `lightmapCell` of their faces.
    std::map<uint32_t, uint32_t> restEntries;
};

struct LightmapColour {
    float red = 1, green = 1, blue = 1;
};

// An empty atlas with eight pages of one colour each: these three, and white. `lanes` is 1 to 15.
// Entry 0 is reserved. A `lightmapSize` that does not fill a page evenly is refused.
Result<void> resetLightmapAtlasTriple(LightmapAtlas& atlas, int lightmapSize, int lanes,
                                      const std::array<LightmapColour, 3>& colours);

// No entries and no pages, until the next reset.
void releaseLightmapPages(LightmapAtlas& atlas);

// Room for a lightmap of 1, 2 or 4 quarters, or for a whole one. Gives the number of its entry.
// Refused while the atlas has no pages.
Result<int> allocateLightmapCell(LightmapAtlas& atlas, int size);
Result<int> allocateLightmapCellBlock(LightmapAtlas& atlas);

// Rows from the top, 3 or 4 bytes a texel. Texels that were never set are zero.
void setLightmapEntryPixelsRGB(LightmapAtlas& atlas, int entry, std::span<const uint8_t> pixels);
void setLightmapEntryPixelsRGBA(LightmapAtlas& atlas, int entry, std::span<const uint8_t> pixels);
std::vector<uint8_t> lightmapEntryPixelsRGBA(const LightmapAtlas& atlas, int entry);

// --- For programs on the engine. The modeller calls none of these. ---

// The same for the atlas of a device, with one page of one colour and as many lanes as the render
// mode lightmapLanes says.
Result<void> resetLightmapAtlas(RenderDevice& device, int lightmapSize, LightmapColour colour);

} // namespace korvane
