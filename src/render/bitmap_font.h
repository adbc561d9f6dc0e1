// Texts of the 3D view and the panels. Texts are Windows-1252; a character that a font does not
// have shows as '!'.
#pragma once

#include <string_view>

#include "render/glyph_images.h"
#include "render/primitives.h"

namespace korvane {

struct BitmapFont {
    struct GlyphRecord {
        int width = 0, atlasX = 0, atlasY = 0;
        int textureSlot = 0;
    };
    RenderDevice* device = nullptr;
    int glyphHeight = 0;
    int texelsPerPixel = 1;                   // at scale 1
    float glyphSpacing = 1, spaceAdvance = 4; // at scale 1
    std::array<GlyphRecord, glyphCount> glyphs;
};

inline BitmapFont trueTypeFont, imageFont; // of the 3D view
// Of the side panel: dark letters, and the same ones light for dark grounds.
inline BitmapFont panelFont, panelLightFont;

// Some graphics cards want texture coordinates at the middle of a texel.
inline bool alternatePixelCenter = true;

// The fonts of the 3D view. One that is missing is replaced by the other and told in the log;
// without any the reason is for the user.
Result<void> buildViewFonts(RenderDevice& device);

// The fonts of the panels, and what serves when their picture is missing or damaged.
Result<void> buildPanelFonts(RenderDevice& device);
Result<void> buildPlainPanelFonts(RenderDevice& device);

// From the upper left corner on; centred texts have `x` in their middle.
void drawBitmapText(const BitmapFont& font, int x, int y, std::string_view text, float scale,
                    Colour colour);
void drawBitmapTextCentered(const BitmapFont& font, int x, int y, std::string_view text,
                            float scale, Colour colour);
int getBitmapTextWidth(const BitmapFont& font, std::string_view text); // at scale 1
int drawnTextWidth(const BitmapFont& font, std::string_view text, float scale);

// For many texts in one draw: the caller has alpha blending on and the quad batch open.
void addBitmapText(const BitmapFont& font, int x, int y, std::string_view text, float scale,
                   Colour colour);

// --- For programs on the engine. The modeller calls none of these. ---

// One letter from its upper left corner on. Gives its width on the screen.
int drawBitmapChar(const BitmapFont& font, char character, int x, int y, float scale,
                   Colour colour);

// A font with the letters of `charset` alone, or with all from 33 to 255 when it is empty, at
// texture slots from `firstSlot` on. Any other one shows as the first of them. The strip is a row
// of them with clear columns between, drawn at half strength; rendered letters come from
// renderTrueTypeStrip.
Result<void> buildFontFromImageStrip(BitmapFont& font, RenderDevice& device, int firstSlot,
                                     std::string_view charset, const PixelImage& strip);
void buildFontFromRenderedStrip(BitmapFont& font, RenderDevice& device, int firstSlot,
                                std::string_view charset, const GlyphImages& letters);

} // namespace korvane
