#include "about/page_band.h"

#include <algorithm>
#include <cstring>

namespace korvane {

namespace {

// The part of a span of rows or columns that can be seen, counted from the span's start.
struct Visible {
    int from, to;
};

Visible visiblePart(int start, int size, int low, int high) {
    return {std::max(0, low - start), std::min(size, high - start)};
}

uint32_t blend(uint32_t below, PageColour colour, uint32_t alpha) {
    const auto mix = [alpha](uint32_t old, uint32_t fresh) {
        return ((255 - alpha) * old >> 8) + (alpha * fresh >> 8);
    };
    return mix(below & 255, colour.r) | mix(below >> 8 & 255, colour.g) << 8 |
           mix(below >> 16 & 255, colour.b) << 16 | 0xFF000000u;
}

void blendRunRow(PageBand& band, int x, int y, const TextRun& run, int row, PageColour colour) {
    const auto [from, to] = visiblePart(x, run.width, 0, band.width);
    const uint8_t* alpha = run.coverage.data() + size_t(row) * run.width;
    uint32_t* pixels = band.row(y + row);
    for (int i = from; i < to; ++i)
        if (alpha[i] != 0) pixels[x + i] = blend(pixels[x + i], colour, alpha[i]);
}

} // namespace

void fillBandRect(PageBand& band, int x, int y, int width, int height, uint32_t colour) {
    const auto [left, right] = visiblePart(x, width, 0, band.width);
    const auto [top, bottom] = visiblePart(y, height, band.bandFirstRow, band.bandLastRow);
    if (left >= right) return;
    for (int row = top; row < bottom; ++row)
        std::fill(band.row(y + row) + x + left, band.row(y + row) + x + right, colour);
}

void drawFramedBox(PageBand& band, int x, int y, int width, int height, uint32_t fill,
                   uint32_t border) {
    // The frame of a box that is wider than the page still shows all its edges.
    const int right = std::min(x + width, band.width);
    x = std::max(x, 0);
    width = right - x;
    fillBandRect(band, x, y, width, height, border);
    fillBandRect(band, x + 2, y + 2, width - 4, height - 4, fill);
}

void blitOpaquePixels(PageBand& band, int x, int y, const PixelImage& image, uint8_t leastAlpha) {
    const auto [left, right] = visiblePart(x, image.width, 0, band.width);
    const auto [top, bottom] = visiblePart(y, image.height, band.bandFirstRow, band.bandLastRow);
    for (int row = top; row < bottom; ++row) {
        const uint8_t* source = image.pixels.data() + size_t(row) * image.width * 4;
        uint32_t* target = band.row(y + row) + x;
        for (int column = left; column < right; ++column)
            if (source[column * 4 + 3] >= leastAlpha)
                std::memcpy(target + column, source + column * 4, 4);
    }
}

void blitScaledImage(PageBand& band, int x, int y, int width, int height, const PixelImage& image) {
    if (width <= 0 || height <= 0) return;
    const uint64_t step = uint64_t(image.width) * 256 / width;
    const auto [left, right] = visiblePart(x, width, 0, band.width);
    const auto [top, bottom] = visiblePart(y, height, band.bandFirstRow, band.bandLastRow);
    for (int row = top; row < bottom; ++row) {
        const uint64_t sourceRow = uint64_t(row) * image.height / height;
        const uint8_t* source = image.pixels.data() + sourceRow * image.width * 4;
        uint32_t* target = band.row(y + row) + x;
        for (int column = left; column < right; ++column)
            std::memcpy(target + column, source + (column * step >> 8) * 4, 4);
    }
}

void blitAlphaRun(PageBand& band, int x, int y, const TextRun& run, PageColour colour) {
    const auto [top, bottom] = visiblePart(y, run.height, band.bandFirstRow, band.bandLastRow);
    for (int row = top; row < bottom; ++row) blendRunRow(band, x, y, run, row, colour);
}

void blitItalicRun(PageBand& band, int x, int y, const TextRun& run, PageColour colour) {
    const auto [top, bottom] = visiblePart(y, run.height, band.bandFirstRow, band.bandLastRow);
    // One pixel less every four rows, counted from the top of the run and not of the band: the
    // letters must not change their slant while they scroll out.
    for (int row = top; row < bottom; ++row)
        blendRunRow(band, x + run.height / 3 - (row + 3) / 4, y, run, row, colour);
}

} // namespace korvane
