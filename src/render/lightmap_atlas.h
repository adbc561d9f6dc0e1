// The lightmaps of a scene, packed into square pages. Where one lies depends only on the requests
// since the last reset: a scene file holds sizes and pixels, and a reader gets the same layout by
// asking again in the same order.
//
// An atlas belongs to nobody else while it is filled, so a worker thread fills one of its own and
// the main thread moves it into the render device.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "platform/device3d/texture.h"
#include "platform/result.h"

namespace korvane {

constexpr int lightmapPageSize = 128; // texels

// Side of a whole lightmap in texels, for the next reset.
inline int lightmapSize = 16;

// Places count in quarters of a whole lightmap. Four of them make a block.
struct LightmapPageEntry {
    int page;
    int blockX, blockY;
    int subX, subY;
    int size;                    // 1, 2 or 4
    std::vector<uint8_t> pixels; // RGBA; empty before they are set, and when copies are not kept
};

struct LightmapPage {
    std::shared_ptr<DeviceTexture> texture;
    std::vector<bool> occupancy; // empty for a page of one colour
};

struct LightmapAtlas {
    std::vector<LightmapPageEntry> entries; // a face's lightmap number is an index into them
    std::vector<LightmapPage> pages;
    int lightmapSize = 16;
    bool keepPixels = true;

    // Requests go to the lanes in turn, and each fills pages of its own.
    int lane = 0;
    std::vector<int> lanePages;
};

struct LightmapColour {
    float red, green, blue;
};

// An empty atlas with one page of a colour, or with eight pages of three colours and white for the
// tables of ambient light. `lanes` is 1 to 15. Both reserve entry 0, and take `lightmapSize`, which
// must divide 512.
Result<void> resetLightmapAtlas(LightmapAtlas& atlas, int lanes, LightmapColour colour);
Result<void> resetLightmapAtlasTriple(LightmapAtlas& atlas, int lanes,
                                      const std::array<LightmapColour, 3>& colours);
void releaseLightmapPages(LightmapAtlas& atlas);

// Room for a lightmap of 1, 2 or 4 quarters, and the number of its entry.
Result<int> allocateLightmapCell(LightmapAtlas& atlas, int size);
Result<int> allocateLightmapCellBlock(LightmapAtlas& atlas); // a whole one

struct LightmapRect {
    int x, y, side;
};
LightmapRect lightmapEntryRect(const LightmapAtlas& atlas, const LightmapPageEntry& entry);

// As many pixels as the entry has texels.
void setLightmapEntryPixelsRGB(LightmapAtlas& atlas, int entry, std::span<const uint8_t> pixels);
void setLightmapEntryPixelsRGBA(LightmapAtlas& atlas, int entry, std::span<const uint8_t> pixels);
void freeLightmapPagePixels(LightmapAtlas& atlas);

} // namespace korvane
