#include "render/glyph_images.h"

#include <algorithm>
#include <cstdlib>
#include <memory>

#include <ft2build.h>
#include FT_FREETYPE_H

#include "platform/windows1252.h"

namespace korvane {
namespace {

// One byte a pixel.
struct Coverage {
    int width, height;
    std::vector<uint8_t> bytes;

    Coverage(int w, int h) : width(w), height(h), bytes(static_cast<size_t>(w) * h) {}
    uint8_t* row(int y) { return bytes.data() + static_cast<size_t>(y) * width; }
    const uint8_t* row(int y) const { return bytes.data() + static_cast<size_t>(y) * width; }
};

struct RenderedLetter {
    Coverage ink;
    int top; // rows above the baseline
};

constexpr uint8_t inked = 255, outlined = 128;

// Makes letters bold, and joins the strokes of one.
void smear(uint8_t* row, int width, int passes) {
    for (int pass = 0; pass < passes; ++pass)
        for (int x = width - 1; x > 0; --x)
            row[x] = static_cast<uint8_t>(std::min(255, row[x] + row[x - 1]));
}

// One more ring around the ink.
Coverage growTrueTypeOutline(const Coverage& coverage) {
    Coverage grown(coverage.width, coverage.height);
    for (int y = 1; y < coverage.height - 1; ++y)
        for (int x = 1; x < coverage.width - 1; ++x) {
            const uint8_t* at = coverage.row(y) + x;
            if (*at == inked)
                grown.row(y)[x] = inked;
            else if (at[1] || at[-1] || at[coverage.width] || at[-coverage.width])
                grown.row(y)[x] = outlined;
        }
    return grown;
}

using Pixel = std::array<uint8_t, 4>;

Pixel mix(const GlyphColour& top, const GlyphColour& bottom, int y, int height) {
    Pixel pixel{0, 0, 0, 255};
    for (int k = 0; k < 3; ++k)
        pixel[k] = static_cast<uint8_t>(top[k] + (bottom[k] - top[k]) * y / height);
    return pixel;
}

std::vector<Pixel> paint(const TrueTypeStripStyle& style, const Coverage& coverage) {
    const int width = coverage.width, height = coverage.height;
    std::vector<Pixel> pixels(coverage.bytes.size());
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            Pixel& pixel = pixels[static_cast<size_t>(y) * width + x];
            const int castX = x - style.shadowOffsetX, castY = y - style.shadowOffsetY;
            if (const uint8_t kind = coverage.row(y)[x]; kind == outlined) {
                pixel = mix(style.outlineTopColour, style.outlineBottomColour, y, height);
            } else if (kind == inked && style.fillTexture) {
                const PixelImage& fill = *style.fillTexture;
                const size_t at = (y % fill.height * size_t{fill.width} + x % fill.width) * 4;
                pixel = {fill.pixels[at], fill.pixels[at + 1], fill.pixels[at + 2], 255};
            } else if (kind == inked) {
                pixel = mix(style.topColour, style.bottomColour, y, height);
            } else if (castX >= 0 && castY >= 0 && castX < width && castY < height &&
                       coverage.row(castY)[castX]) {
                pixel = {0, 0, 0, style.shadowAlpha};
            }
        }
    return pixels;
}

// The inked columns of a picture, from one clear column to the next or from end to end.
GlyphImages::Glyph cutColumns(const uint8_t* pixels, int width, int height, int first, int end) {
    GlyphImages::Glyph glyph{end - first, {}};
    for (int y = 0; y < height; ++y) {
        const uint8_t* row = pixels + static_cast<size_t>(y) * width * 4;
        glyph.pixels.insert(glyph.pixels.end(), row + first * 4, row + end * 4);
    }
    return glyph;
}

bool hasInk(const uint8_t* pixels, int width, int height, int column) {
    for (int y = 0; y < height; ++y)
        if (pixels[(static_cast<size_t>(y) * width + column) * 4 + 3]) return true;
    return false;
}

GlyphImages::Glyph halve(const std::vector<Pixel>& pixels, int width, int height) {
    const int halfWidth = width / 2, halfHeight = height / 2;
    Bytes half;
    half.reserve(static_cast<size_t>(halfWidth) * halfHeight * 4);
    for (int y = 0; y < halfHeight; ++y)
        for (int x = 0; x < halfWidth; ++x) {
            const Pixel* at = &pixels[static_cast<size_t>(y) * 2 * width + x * 2];
            for (int k = 0; k < 4; ++k)
                half.push_back(static_cast<uint8_t>(
                    (at[0][k] + at[1][k] + at[width][k] + at[width + 1][k]) >> 2));
        }
    int first = 0, end = halfWidth;
    while (first < end && !hasInk(half.data(), halfWidth, halfHeight, first)) ++first;
    while (end > first && !hasInk(half.data(), halfWidth, halfHeight, end - 1)) --end;
    return cutColumns(half.data(), halfWidth, halfHeight, first, end);
}

RenderedLetter renderLetter(FT_Face face, int letter) {
    const FT_UInt index = FT_Get_Char_Index(face, fromWindows1252(static_cast<uint8_t>(letter)));
    if (FT_Load_Glyph(face, index, FT_LOAD_DEFAULT) != 0 ||
        FT_Render_Glyph(face->glyph, FT_RENDER_MODE_NORMAL) != 0)
        return {Coverage(0, 0), 0};
    const FT_Bitmap& bitmap = face->glyph->bitmap;
    Coverage ink(static_cast<int>(bitmap.width), static_cast<int>(bitmap.rows));
    for (int y = 0; y < ink.height; ++y)
        std::copy_n(bitmap.buffer + y * bitmap.pitch, ink.width, ink.row(y));
    return {std::move(ink), face->glyph->bitmap_top};
}

// How many rows from its top belong to marks, such as the dots of a "u" or quotation marks. As bold
// as the letters, two dots would be one bar.
int rowsOfMarks(const std::vector<RenderedLetter>& letters, int letter) {
    const RenderedLetter& own = letters[letter - firstGlyph];
    const auto above = [&](char plain) {
        return std::max(own.top - letters[plain - firstGlyph].top, 0);
    };
    switch (fromWindows1252(static_cast<uint8_t>(letter))) {
    case U'"':
    case U'\u201C':
    case U'\u201D':
    case U'\u201E':
    case U'\u00A8': return own.ink.height;
    case U'\u0160':
    case U'\u017D':
    case U'\u0178': return above('O');
    case U'\u0161':
    case U'\u017E': return above('o');
    case U'\u00DF': // these four have no marks
    case U'\u00F0':
    case U'\u00F7':
    case U'\u00FE': return 0;
    default: return letter >= 0xE0 ? above('o') : letter >= 0xC0 ? above('O') : 0;
    }
}

} // namespace

Result<GlyphImages> cutImageStrip(const PixelImage& strip) {
    if (!strip.hasPixels() || strip.grey || !strip.hasAlpha)
        return refused("a picture of letters needs clear columns between them");
    const int width = static_cast<int>(strip.width), height = static_cast<int>(strip.height);
    GlyphImages images{height, std::vector<GlyphImages::Glyph>(glyphCount)};
    const auto inkAt = [&](int column) {
        return hasInk(strip.pixels.data(), width, height, column);
    };
    int column = 0;
    for (GlyphImages::Glyph& glyph : images.glyphs) {
        while (column < width && !inkAt(column)) ++column;
        const int first = column;
        while (column < width && inkAt(column)) ++column;
        glyph = cutColumns(strip.pixels.data(), width, height, first, column);
    }
    return images;
}

Result<GlyphImages> renderTrueTypeStrip(const TrueTypeStripStyle& style,
                                        const std::string& fontFile) {
    if (style.fillTexture && (!style.fillTexture->hasPixels() || style.fillTexture->grey))
        return refused("letters need a picture in colour to be filled with");
    if (style.size < 1 || style.outlinePasses < 0)
        return refused("there are no letters of such a size or outline");
    FT_Library startedLibrary;
    if (FT_Init_FreeType(&startedLibrary) != 0) return refused("fonts cannot be drawn");
    const std::unique_ptr<FT_LibraryRec_, decltype(&FT_Done_FreeType)> library(startedLibrary,
                                                                               FT_Done_FreeType);
    FT_Face openedFace;
    if (FT_New_Face(library.get(), fontFile.c_str(), 0, &openedFace) != 0)
        return refused(fontFile + " is not a font");
    const std::unique_ptr<FT_FaceRec_, decltype(&FT_Done_Face)> face(openedFace, FT_Done_Face);
    // Drawn at twice the size, and halved for smooth edges.
    if (FT_Set_Char_Size(face.get(), style.size * 128, style.size * 128, 0, 0) != 0)
        return refused(fontFile + " has no letters of this size");

    std::vector<RenderedLetter> letters;
    int ascent = 0, descent = 0;
    for (int letter = firstGlyph; letter < firstGlyph + glyphCount; ++letter) {
        letters.push_back(renderLetter(face.get(), letter));
        ascent = std::max(ascent, letters.back().top);
        descent = std::max(descent, letters.back().ink.height - letters.back().top);
    }

    const int smears = std::max(style.size * 2 * style.trackingPercent / 100, 0);
    const int markSmears = smears / 3, border = style.outlinePasses + 1;
    // A shadow to the left or above needs its room there.
    const int left = border + std::max(-style.shadowOffsetX, 0);
    const int above = style.outlinePasses + std::max(-style.shadowOffsetY, 0);
    const int shadowWidth = std::abs(style.shadowOffsetX);
    const int shadowHeight = std::abs(style.shadowOffsetY);
    const auto even = [](int size) { return (size + 1) / 2 * 2; };
    const int height = even(ascent + descent + style.outlinePasses * 2 + shadowHeight + 1);
    GlyphImages images{height / 2, {}};
    for (int letter = firstGlyph; letter < firstGlyph + glyphCount; ++letter) {
        const auto& [ink, top] = letters[letter - firstGlyph];
        const int markRows = rowsOfMarks(letters, letter);
        Coverage coverage(even(ink.width + smears + border * 2 + shadowWidth), height);
        for (int y = 0; y < ink.height; ++y) {
            uint8_t* row = coverage.row(y + ascent - top + above);
            const int passes = y < markRows ? markSmears : smears;
            std::copy_n(ink.row(y), ink.width, row + left + (smears - passes) / 2);
            smear(row, coverage.width, passes);
        }
        for (uint8_t& value : coverage.bytes) value = value > 120 ? inked : 0;
        for (int pass = 0; pass < style.outlinePasses; ++pass)
            coverage = growTrueTypeOutline(coverage);
        images.glyphs.push_back(halve(paint(style, coverage), coverage.width, height));
    }
    return images;
}

} // namespace korvane
