#include "render/lightmap_atlas.h"

#include <cstring>
#include <optional>

#include "render/colour.h"
#include "render/render_device.h"
#include "render/texture_pixels.h"

namespace korvane {
namespace {

constexpr int wholeLightmap = 4; // quarters

// Quarters along the side of a page.
int gridSide(const LightmapAtlas& atlas) { return 4 * lightmapPageSize / atlas.lightmapSize; }

LightmapPage createLightmapPage(const LightmapAtlas& atlas) {
    const int side = gridSide(atlas);
    return {nullptr, std::vector<bool>(static_cast<size_t>(side) * side)};
}

// Made when the first texels are set: those who fill the pages side by side make them so too.
DeviceTexture& textureOfPage(LightmapAtlas& atlas, int page) {
    std::shared_ptr<DeviceTexture>& texture = atlas.lightmapTable[page].texture;
    if (!texture)
        texture = DeviceTexture::create(lightmapPageSize, lightmapPageSize, 1, FMT_X8R8G8B8);
    return *texture;
}

LightmapPage createSolidLightmapPage(LightmapColour colour) {
    return {createSolidTexture(packColour(colour.red, colour.green, colour.blue)), {}};
}

// Blocks lie on multiples of their size, and nothing inside a page is ever freed: where the first
// quarter is free, the whole block is.
std::optional<LightmapPageEntry> takeCell(LightmapAtlas& atlas, int page, int size) {
    std::vector<bool>& occupancy = atlas.lightmapTable[page].lightmapOccupancy;
    const int side = gridSide(atlas);
    for (int& y = atlas.lightmapTable[page].firstOpenRow[size / 2]; y < side; y += size)
        for (int x = 0; x < side; x += size) {
            if (occupancy[y * side + x]) continue;
            for (int row = y; row < y + size; ++row)
                for (int column = x; column < x + size; ++column)
                    occupancy[row * side + column] = true;
            const int quarter = atlas.lightmapSize / 4;
            return LightmapPageEntry{page, size, x * quarter, y * quarter, size * quarter};
        }
    return std::nullopt;
}

int allocate(LightmapAtlas& atlas, int size) {
    const int lanes = static_cast<int>(atlas.lightmapLanePages.size());
    int& page = atlas.lightmapLanePages[atlas.lightmapLane];
    auto entry = takeCell(atlas, page, size);
    if (!entry) {
        page += lanes;
        if (page >= static_cast<int>(atlas.lightmapTable.size()))
            atlas.lightmapTable.resize(page + 1);
        atlas.lightmapTable[page] = createLightmapPage(atlas);
        entry = takeCell(atlas, page, size);
    }
    atlas.lightmapLane = (atlas.lightmapLane + 1) % lanes;
    atlas.lightmapEntries.push_back(*entry);
    return static_cast<int>(atlas.lightmapEntries.size()) - 1;
}

Result<void> reset(LightmapAtlas& atlas, int lightmapSize, int lanes,
                   std::span<const LightmapColour> solidPages) {
    if (!fillsLightmapPage(lightmapSize))
        return refused("lightmaps of " + std::to_string(lightmapSize) +
                       " texels do not fill a page");
    if (lanes < 1 || lanes > maxLightmapLanes)
        return refused("lightmaps cannot go to " + std::to_string(lanes) + " pages in turn");

    releaseLightmapPages(atlas);
    atlas.lightmapSize = lightmapSize;
    for (const LightmapColour& colour : solidPages)
        atlas.lightmapTable.push_back(createSolidLightmapPage(colour));
    for (int lane = 0; lane < lanes; ++lane) {
        atlas.lightmapLanePages.push_back(static_cast<int>(atlas.lightmapTable.size()));
        atlas.lightmapTable.push_back(createLightmapPage(atlas));
    }
    allocate(atlas, wholeLightmap);
    return {};
}

} // namespace

Result<void> resetLightmapAtlas(RenderDevice& device, int lightmapSize, LightmapColour colour) {
    return reset(device.lightmapAtlas, lightmapSize, device.settings.lightmapLanes, {&colour, 1});
}

Result<void> resetLightmapAtlasTriple(LightmapAtlas& atlas, int lightmapSize, int lanes,
                                      const std::array<LightmapColour, 3>& colours) {
    std::array<LightmapColour, 8> pages;
    pages[0] = colours[0];
    pages[1] = colours[1];
    pages[3] = colours[2];
    return reset(atlas, lightmapSize, lanes, pages);
}

void releaseLightmapPages(LightmapAtlas& atlas) { atlas = {}; }

Result<int> allocateLightmapCell(LightmapAtlas& atlas, int size) {
    if (size != 1 && size != 2 && size != wholeLightmap)
        return refused("no lightmap has " + std::to_string(size) + " quarters");
    if (atlas.lightmapLanePages.empty()) return refused("the lightmaps have no pages");
    return allocate(atlas, size);
}

Result<int> allocateLightmapCellBlock(LightmapAtlas& atlas) {
    return allocateLightmapCell(atlas, wholeLightmap);
}

void setLightmapEntryPixelsRGB(LightmapAtlas& atlas, int entry, std::span<const uint8_t> pixels) {
    const LightmapPageEntry& place = atlas.lightmapEntries[entry];
    copyImageToTextureRGB(textureOfPage(atlas, place.page), place.x, place.y, place.side,
                          place.side, pixels);
}

void setLightmapEntryPixelsRGBA(LightmapAtlas& atlas, int entry, std::span<const uint8_t> pixels) {
    const LightmapPageEntry& place = atlas.lightmapEntries[entry];
    copyImageToTextureRGBA(textureOfPage(atlas, place.page), place.x, place.y, place.side,
                           place.side, pixels);
}

std::vector<uint8_t> lightmapEntryPixelsRGBA(const LightmapAtlas& atlas, int entry) {
    const LightmapPageEntry& place = atlas.lightmapEntries[entry];
    std::vector<uint8_t> pixels(static_cast<size_t>(place.side) * place.side * 4);
    if (auto& texture = atlas.lightmapTable[place.page].texture) {
        const auto [texels, pitch] = texture->lockRect(0);
        uint8_t* out = pixels.data();
        for (int y = place.y; y < place.y + place.side; ++y)
            for (int x = place.x; x < place.x + place.side; ++x, out += 4) {
                const uint8_t* texel = texels + y * pitch + x * 4; // B, G, R, A
                const uint8_t pixel[]{texel[2], texel[1], texel[0], texel[3]};
                std::memcpy(out, pixel, 4);
            }
    }
    return pixels;
}

} // namespace korvane
