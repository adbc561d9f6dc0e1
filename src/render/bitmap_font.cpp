#include "render/bitmap_font.h"

#include <algorithm>
#include <utility>

#include "formats/images/png.h"
#include "platform/files.h"
#include "platform/fonts.h"
#include "platform/window.h"
#include "render/render_log.h"
#include "render/render_modes.h"
#include "render/textures.h"

namespace korvane {
namespace {

constexpr int atlasSize = 256;

struct Atlas {
    Bytes pixels = Bytes(static_cast<size_t>(atlasSize) * atlasSize * 4);

    // The strips are drawn at half strength.
    void add(const GlyphImages::Glyph& glyph, const BitmapFont::GlyphRecord& place, int width,
             int height) {
        for (int y = 0; y < height; ++y) {
            uint8_t* to =
                pixels.data() + ((place.atlasY + y) * size_t{atlasSize} + place.atlasX) * 4;
            std::copy_n(glyph.pixels.data() + size_t(y) * glyph.width * 4, width * 4, to);
            for (int x = 0; x < width; ++x)
                to[x * 4 + 3] = static_cast<uint8_t>(std::min(to[x * 4 + 3] * 2, 255));
        }
    }
};

void buildFont(BitmapFont& font, RenderDevice& device, int firstSlot, const GlyphImages& images,
               int texelsPerPixel = 1) {
    font.device = &device;
    font.texelsPerPixel = texelsPerPixel;
    const int height = std::min(images.height, atlasSize - 1);
    font.glyphHeight = height / texelsPerPixel;

    std::vector<Atlas> atlases(1);
    int x = 0, y = 0;
    for (int g = 0; g < glyphCount; ++g) {
        BitmapFont::GlyphRecord& place = font.glyphs[g];
        const int width = std::min(images.glyphs[g].width, atlasSize - 1);
        place.width = width / texelsPerPixel;
        if (x + width >= atlasSize) {
            x = 0;
            y += height + 1;
        }
        if (y + height >= atlasSize) {
            y = 0;
            atlases.emplace_back();
        }
        place.atlasX = x;
        place.atlasY = y;
        place.textureSlot = firstSlot + static_cast<int>(atlases.size()) - 1;
        atlases.back().add(images.glyphs[g], place, width, height);
        x += width + 1;
    }

    // Letters are drawn at about their own size.
    const bool mipChains = std::exchange(device.settings.mipChains, false);
    for (size_t i = 0; i < atlases.size(); ++i)
        createTextureFromPixels(device, alphaTexture, firstSlot + static_cast<int>(i), atlasSize,
                                atlasSize, {atlases[i].pixels, atlasSize, atlasSize});
    device.settings.mipChains = mipChains;
}

struct ImageStrip {
    PixelImage picture;
    int texelsPerPixel = 1;
};

// Where the desktop enlarges, the same letters in twice as many pixels; users may have replaced
// only the small ones.
Result<ImageStrip> readImageStrip(const RenderDevice& device) {
    const std::string folder = programFolder() + "/Fonts/";
    auto small = readPngFile(folder + "font5.png");
    if (!small) return small.refusal();
    if (device.window && device.window->sizeOnScreen().width > device.window->size().width) {
        const auto inkOf = [](const PixelImage& strip) { return strip.width - glyphCount; };
        auto large = readPngFile(folder + "font5_double.png");
        if (large && large->height == 2 * small->height && inkOf(*large) == 2 * inkOf(*small))
            return ImageStrip{*std::move(large), 2};
    }
    return ImageStrip{*std::move(small)};
}

Result<void> buildImageFont(BitmapFont& font, RenderDevice& device) {
    const auto strip = readImageStrip(device);
    if (!strip) return strip.refusal();
    const auto images = cutImageStrip(strip->picture);
    if (!images) return refused("Fonts/font5.png: " + images.reason());
    buildFont(font, device, textureSlots::imageFont, *images, strip->texelsPerPixel);
    return {};
}

void invertColours(PixelImage& image) {
    for (size_t i = 0; i < image.pixels.size(); ++i)
        if (i % 4 != 3) image.pixels[i] = static_cast<uint8_t>(255 - image.pixels[i]);
}

Result<void> buildTrueTypeFont(BitmapFont& font, RenderDevice& device) {
    const auto file = fontPath("tahoma.ttf");
    if (!file) return file.refusal();
    const auto images = renderTrueTypeStrip({}, *file);
    if (!images) return images.refusal();
    buildFont(font, device, textureSlots::trueTypeFont, *images);
    font.glyphSpacing = 5;
    font.spaceAdvance = 24; // clearly more than the gap that a shadow leaves between letters
    return {};
}

void setPanelFonts(RenderDevice& device, const GlyphImages& dark, const GlyphImages& light,
                   int texelsPerPixel = 1) {
    buildFont(panelFont, device, textureSlots::imageFont, dark, texelsPerPixel);
    buildFont(panelLightFont, device, textureSlots::lightImageFont, light, texelsPerPixel);
    for (BitmapFont* font : {&panelFont, &panelLightFont}) {
        font->glyphSpacing = 0;
        font->spaceAdvance = 4; // with less, words run together
    }
}

const BitmapFont::GlyphRecord& glyphOf(const BitmapFont& font, char character) {
    const int index = static_cast<uint8_t>(character) - firstGlyph;
    return font.glyphs[std::max(index, 0)];
}

int scaled(float length, float scale) { return static_cast<int>(length * scale + 0.5f); }

int addBitmapChar(const BitmapFont& font, char character, int x, int y, float scale,
                  Colour colour) {
    const BitmapFont::GlyphRecord& glyph = glyphOf(font, character);
    const int width = scaled(static_cast<float>(glyph.width), scale);
    const float shift = alternatePixelCenter ? 0.5f : 0.0f;
    const auto coordinate = [&](int texel) { return (texel + shift) / atlasSize; };
    setTextureStage0(*font.device, glyph.textureSlot);
    drawScreenQuadColored(*font.device,
                          {static_cast<float>(x), static_cast<float>(y), static_cast<float>(width),
                           static_cast<float>(static_cast<int>(font.glyphHeight * scale)),
                           coordinate(glyph.atlasX), coordinate(glyph.atlasY),
                           coordinate(glyph.atlasX + glyph.width * font.texelsPerPixel),
                           coordinate(glyph.atlasY + font.glyphHeight * font.texelsPerPixel)},
                          colour);
    return width;
}

} // namespace

void buildFontFromRenderedStrip(BitmapFont& font, RenderDevice& device, int firstSlot,
                                std::string_view charset, const GlyphImages& letters) {
    if (charset.empty()) return buildFont(font, device, firstSlot, letters);
    GlyphImages own{letters.height, std::vector<GlyphImages::Glyph>(glyphCount)};
    const auto indexOf = [](char letter) { return static_cast<uint8_t>(letter) - firstGlyph; };
    std::array<bool, glyphCount> known{};
    int first = -1;
    for (const char letter : charset) {
        const int index = indexOf(letter);
        if (index < 0 || index >= glyphCount) continue;
        own.glyphs[index] = letters.glyphs[index];
        known[index] = true;
        if (first < 0) first = index;
    }
    buildFont(font, device, firstSlot, own);
    for (int index = 0; first >= 0 && index < glyphCount; ++index)
        if (!known[index]) font.glyphs[index] = font.glyphs[first];
}

Result<void> buildFontFromImageStrip(BitmapFont& font, RenderDevice& device, int firstSlot,
                                     std::string_view charset, const PixelImage& strip) {
    Result<GlyphImages> cut = cutImageStrip(strip);
    if (!cut) return cut.refusal();
    GlyphImages byCode{cut->height, std::vector<GlyphImages::Glyph>(glyphCount)};
    for (size_t k = 0; k < std::min(charset.size(), cut->glyphs.size()); ++k) {
        const int index = static_cast<uint8_t>(charset[k]) - firstGlyph;
        if (index >= 0) byCode.glyphs[index] = std::move(cut->glyphs[k]);
    }
    buildFontFromRenderedStrip(font, device, firstSlot, charset, charset.empty() ? *cut : byCode);
    return {};
}

Result<void> buildViewFonts(RenderDevice& device) {
    const auto image = buildImageFont(imageFont, device);
    const auto trueType = buildTrueTypeFont(trueTypeFont, device);
    imageFont.glyphSpacing = 0;
    if (!trueType) writeRenderLog(trueType.reason());
    if (!image) writeRenderLog(image.reason());
    if (!trueType && !image) return refused(trueType.reason() + "; " + image.reason());
    if (!trueType) trueTypeFont = imageFont;
    if (!image) imageFont = trueTypeFont;
    return {};
}

Result<void> buildPanelFonts(RenderDevice& device) {
    auto strip = readImageStrip(device);
    if (!strip) return strip.refusal();
    const auto dark = cutImageStrip(strip->picture);
    if (!dark) return refused("Fonts/font5.png: " + dark.reason());
    invertColours(strip->picture);
    setPanelFonts(device, *dark, *cutImageStrip(strip->picture), strip->texelsPerPixel);
    return {};
}

Result<void> buildPlainPanelFonts(RenderDevice& device) {
    const auto file = fontPath("tahoma.ttf");
    if (!file) return file.refusal();
    const auto lettersIn = [&](GlyphColour colour) {
        return renderTrueTypeStrip({.size = 11,
                                    .topColour = colour,
                                    .bottomColour = colour,
                                    .shadowOffsetX = 1,
                                    .shadowOffsetY = 0,
                                    .shadowAlpha = 0,
                                    .trackingPercent = 0},
                                   *file);
    };
    const auto dark = lettersIn({20, 20, 30}), light = lettersIn({255, 255, 255});
    if (!dark) return dark.refusal();
    setPanelFonts(device, *dark, *light);
    return {};
}

void addBitmapText(const BitmapFont& font, int x, int y, std::string_view text, float scale,
                   Colour colour) {
    for (const char character : text) {
        if (character == ' ')
            x += scaled(font.spaceAdvance, scale);
        else
            x += addBitmapChar(font, character, x, y, scale, colour) +
                 scaled(font.glyphSpacing, scale);
    }
}

void drawBitmapText(const BitmapFont& font, int x, int y, std::string_view text, float scale,
                    Colour colour) {
    if (!font.device) return;
    RenderDevice& device = *font.device;
    setRenderMode(device, blendAlpha);
    const bool batchOpen = std::exchange(device.quadBatchOpen, true);
    addBitmapText(font, x, y, text, scale, colour);
    setRenderMode(device, blendOff); // draws the letters
    device.quadBatchOpen = batchOpen;
}

int drawBitmapChar(const BitmapFont& font, char character, int x, int y, float scale,
                   Colour colour) {
    if (!font.device) return 0;
    setRenderMode(*font.device, blendAlpha);
    const int width = addBitmapChar(font, character, x, y, scale, colour);
    setRenderMode(*font.device, blendOff);
    return width;
}

void drawBitmapTextCentered(const BitmapFont& font, int x, int y, std::string_view text,
                            float scale, Colour colour) {
    const float start = x - getBitmapTextWidth(font, text) * scale / 2;
    drawBitmapText(font, static_cast<int>(start), y, text, scale, colour);
}

// Each letter is rounded by itself, so this is not the width at scale 1 times the scale.
int drawnTextWidth(const BitmapFont& font, std::string_view text, float scale) {
    int width = 0;
    for (const char character : text)
        width += character == ' ' ? scaled(font.spaceAdvance, scale)
                                  : scaled(float(glyphOf(font, character).width), scale) +
                                        scaled(font.glyphSpacing, scale);
    return width;
}

int getBitmapTextWidth(const BitmapFont& font, std::string_view text) {
    int width = 0;
    for (const char character : text)
        width = static_cast<int>(static_cast<float>(width) +
                                 (character == ' '
                                      ? font.spaceAdvance
                                      : glyphOf(font, character).width + font.glyphSpacing));
    return width;
}

} // namespace korvane
