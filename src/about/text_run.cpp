#include "about/text_run.h"

#include <algorithm>
#include <array>

#include <ft2build.h>
#include FT_FREETYPE_H

#include "platform/windows1252.h"

namespace korvane {

namespace {

using Library = std::shared_ptr<FT_LibraryRec_>;

// Started with the first face. Every face holds it, so it lives as long as the last of them.
Library fontLibrary() {
    static const Library library = [] {
        FT_Library started = nullptr;
        if (FT_Init_FreeType(&started) != 0) return Library();
        return Library(started, FT_Done_FreeType);
    }();
    return library;
}

struct Glyph {
    bool loaded = false;
    int left = 0, top = 0; // of the ink, from the pen and the baseline
    int width = 0, height = 0;
    int advance = 0;     // by which lines are broken, in 1/64 pixel
    int faceAdvance = 0; // by which letters stand in a line, in pixels
    std::vector<uint8_t> coverage;
};

bool isBold(const FontItem& font) { return (font.flags & FONT_BOLD) != 0; }
bool isUnderlined(const FontItem& font) { return (font.flags & FONT_UNDERLINE) != 0; }

} // namespace

struct FontFace {
    Library library;
    std::unique_ptr<FT_FaceRec_, decltype(&FT_Done_Face)> face{nullptr, FT_Done_Face};
    int ascent = 0;    // from the top row of a run to its baseline
    int boldExtra = 0; // in 1/64 pixel
    std::array<Glyph, 256> glyphs;

    const Glyph& glyph(char letter) {
        Glyph& glyph = glyphs[uint8_t(letter)];
        if (!glyph.loaded) load(glyph, fromWindows1252(uint8_t(letter)));
        return glyph;
    }

private:
    void load(Glyph& glyph, char32_t character) {
        glyph.loaded = true;
        if (!face || FT_Load_Char(face.get(), character, FT_LOAD_RENDER | FT_LOAD_NO_BITMAP) != 0)
            return;
        const FT_GlyphSlot slot = face->glyph;
        const FT_Bitmap& bitmap = slot->bitmap;
        glyph.width = int(bitmap.width);
        glyph.height = int(bitmap.rows);
        // Letters are spaced by their ink as much as by their face.
        const int inkSpace = glyph.width > 0 ? 128 * (glyph.width + 1) : 384;
        glyph.advance = int(slot->metrics.horiAdvance + inkSpace) / 3;
        glyph.faceAdvance = int(slot->metrics.horiAdvance + 32) / 64;
        glyph.left = slot->bitmap_left;
        glyph.top = slot->bitmap_top;
        for (int row = 0; row < glyph.height; ++row) {
            const uint8_t* pixels = bitmap.buffer + row * bitmap.pitch;
            glyph.coverage.insert(glyph.coverage.end(), pixels, pixels + glyph.width);
        }
    }
};

std::shared_ptr<FontFace> loadFontFace(const std::string& path, int size) {
    auto font = std::make_shared<FontFace>();
    font->library = fontLibrary();
    FT_Face opened = nullptr;
    if (!font->library || FT_New_Face(font->library.get(), path.c_str(), 0, &opened) != 0)
        return font;
    font->face.reset(opened);
    // Sizes of pages are smaller than typographic ones.
    if (FT_Set_Char_Size(opened, 0, size * 54, 0, 0) != 0) {
        font->face.reset();
        return font;
    }
    const FT_Size_Metrics& metrics = opened->size->metrics;
    font->ascent = int(FT_MulFix(opened->bbox.yMax, metrics.y_scale) + 63) / 64;
    font->boldExtra = metrics.y_ppem * 64 / 10;
    return font;
}

// Lines keep their distance whether or not one of their letters reaches below the baseline.
RunMeasure::RunMeasure(const FontItem& font) : font_(font) {
    const Glyph& deep = font.face->glyph('p');
    bottom_ = std::min(deep.top - deep.height, -1);
}

void RunMeasure::add(char letter) {
    const Glyph& glyph = font_.face->glyph(letter);
    const int left = pen() + glyph.left;
    left_ = empty_ ? left : std::min(left_, left);
    right_ = std::max(right_, left + glyph.width);
    bottom_ = std::min(bottom_, glyph.top - glyph.height);
    if (glyph.width > 0) inkRight_ = std::max(inkRight_, 1 + pen() + glyph.width);
    empty_ = false;
    pen_ += glyph.advance + (isBold(font_) ? font_.face->boldExtra : 0);
}

int RunMeasure::width() const {
    const int ink = inkRight_ + (isBold(font_) ? font_.face->boldExtra / 64 : 0);
    return std::max(std::max(right_, pen()) - left_ + 2, ink);
}

int RunMeasure::height() const { return font_.face->ascent - bottom_ + 1 + isUnderlined(font_); }

int RunMeasure::ascent() const { return font_.face->ascent; }

RunMeasure measureTextRun(const FontItem& font, std::string_view text) {
    RunMeasure run(font);
    for (const char letter : text) run.add(letter);
    return run;
}

namespace {

// The column of each letter's ink. A run is as wide as it was measured, but inside it the letters
// keep the distances of their face, and the gaps share what is left over or missing: those
// between words when they stay near their own width, else those between letters.
std::vector<int> placeLetters(const FontItem& font, std::string_view text, int inkEnd) {
    const int bold = isBold(font) ? font.face->boldExtra / 64 : 0;
    const size_t first = text.find_first_not_of(' '), last = text.find_last_not_of(' ');
    std::vector<int> columns(text.size());
    if (last == text.npos) return columns;
    // Blanks at the start are an indent. It is as wide as measured, and so the same in all lines.
    int pen = 1 + measureTextRun(font, text.substr(0, first)).pen(), end = pen;
    pen -= font.face->glyph(text[first]).left;
    for (size_t i = first; i <= last; ++i) {
        const Glyph& glyph = font.face->glyph(text[i]);
        columns[i] = pen + glyph.left;
        if (glyph.width > 0) end = columns[i] + glyph.width;
        pen += glyph.faceAdvance + bold;
    }
    const int spare = inkEnd - end;
    const int blanks = int(std::count(text.begin() + first, text.begin() + last, ' '));
    constexpr int widestGrowth = 2;
    const bool betweenWords = spare > -blanks && spare <= widestGrowth * blanks;
    const int gaps = betweenWords ? blanks : std::max(int(last - first), 1);
    int passed = 0;
    for (size_t i = first + 1; i <= last; ++i) {
        if (!betweenWords || text[i - 1] == ' ') ++passed;
        columns[i] += spare * passed / gaps;
    }
    return columns;
}

} // namespace

TextRun renderTextRun(const FontItem& font, std::string_view text) {
    const RunMeasure whole = measureTextRun(font, text);
    const std::vector<int> columns = placeLetters(font, text, whole.inkEnd());
    TextRun run{whole.width(), whole.height(), {}};
    run.coverage.resize(size_t(run.width) * run.height);
    const auto row = [&run](int y) { return run.coverage.data() + size_t(y) * run.width; };

    const int ascent = font.face->ascent;
    for (size_t i = 0; i < text.size(); ++i) {
        const Glyph& glyph = font.face->glyph(text[i]);
        const int top = ascent - glyph.top;
        for (int y = std::max(0, -top); y < glyph.height; ++y) {
            const uint8_t* source = glyph.coverage.data() + size_t(y) * glyph.width;
            uint8_t* target = row(top + y) + columns[i];
            // Neighbours may overlap by a column; neither may cut the other.
            for (int x = 0; x < glyph.width; ++x) target[x] = std::max(target[x], source[x]);
        }
    }
    if (isUnderlined(font)) {
        // The line stops around letters that reach below the baseline.
        const uint8_t* baseline = row(ascent);
        uint8_t* line = row(ascent + 1);
        for (int x = 1; x < run.width - 1; ++x)
            if (baseline[x - 1] == 0 && baseline[x] == 0 && baseline[x + 1] == 0) line[x] = 255;
    }
    if (isBold(font)) {
        for (int y = 0; y < run.height; ++y)
            for (int pass = 0; pass < font.face->boldExtra / 64; ++pass)
                for (int x = run.width - 1; x > 0; --x)
                    row(y)[x] = uint8_t(std::min(255, row(y)[x - 1] + row(y)[x]));
    }
    return run;
}

} // namespace korvane
