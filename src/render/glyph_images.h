// Pictures of the letters 33 to 255, for the fonts of the 3D view and the panels.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "formats/images/pixel_image.h"
#include "platform/result.h"

namespace korvane {

constexpr int firstGlyph = 33, glyphCount = 223;

struct GlyphImages {
    struct Glyph {
        int width = 0; // 0 for a letter without ink
        Bytes pixels;  // R, G, B, A, rows from the top
    };
    int height = 0; // of every glyph
    std::vector<Glyph> glyphs;
};

// A row of glyphs with clear columns between them. Letters that it does not reach stay empty. A
// picture without alpha is refused.
Result<GlyphImages> cutImageStrip(const PixelImage& strip);

using GlyphColour = std::array<int, 3>;

// How letters of a TrueType face look. Colours run from the top of the line to its bottom.
struct TrueTypeStripStyle {
    int size = 48; // pixels
    GlyphColour topColour{255, 255, 255}, bottomColour{255, 255, 255};
    GlyphColour outlineTopColour{0, 0, 0}, outlineBottomColour{0, 0, 0};
    int outlinePasses = 0;                      // half pixels
    const PixelImage* fillTexture = nullptr;    // in place of the colours
    int shadowOffsetX = 10, shadowOffsetY = 10; // half pixels
    uint8_t shadowAlpha = 150;                  // 0 for none
    int trackingPercent = 12;                   // percent of the size
};

Result<GlyphImages> renderTrueTypeStrip(const TrueTypeStripStyle& style,
                                        const std::string& fontFile);

} // namespace korvane
