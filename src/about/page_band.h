// The rows of a page that are being drawn, and the few ways in which pixels get there. All
// places are page coordinates; what lies outside the band is cut off.
#pragma once

#include <cstdint>
#include <vector>

#include "about/page_items.h"
#include "about/text_run.h"

namespace korvane {

struct PageBand {
    int width = 0;
    int bandFirstRow = 0, bandLastRow = 0; // the last one excluded
    std::vector<uint32_t> pixels;          // 0xAABBGGRR, `width` a row

    uint32_t* row(int y) { return pixels.data() + size_t(y - bandFirstRow) * width; }
};

constexpr uint32_t packColour(PageColour c) { return c.r | c.g << 8 | c.b << 16; }

void fillBandRect(PageBand& band, int x, int y, int width, int height, uint32_t colour);

// The border is two pixels thick.
void drawFramedBox(PageBand& band, int x, int y, int width, int height, uint32_t fill,
                   uint32_t border);

// Copies whole pixels; those with less alpha than `leastAlpha` are left out.
void blitOpaquePixels(PageBand& band, int x, int y, const PixelImage& image, uint8_t leastAlpha);

void blitScaledImage(PageBand& band, int x, int y, int width, int height, const PixelImage& image);

void blitAlphaRun(PageBand& band, int x, int y, const TextRun& run, PageColour colour);
// The same, leaning to the right.
void blitItalicRun(PageBand& band, int x, int y, const TextRun& run, PageColour colour);

} // namespace korvane
