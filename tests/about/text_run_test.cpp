#include "about/text_run.h"

#include <algorithm>
#include <set>
#include <string>

#include <gtest/gtest.h>

#include "platform/fonts.h"
#include "support/fixtures.h"

using namespace korvane;

namespace {

FontItem& setFace(FontItem& font, uint32_t flags = 0, int size = 16) {
    font.flags = flags;
    font.face = loadFontFace(*fontPath("tahoma.ttf"), size);
    return font;
}

int inkIn(const TextRun& run, int row) {
    const auto begin = run.coverage.begin() + ptrdiff_t(row) * run.width;
    return int(std::count_if(begin, begin + run.width, [](uint8_t alpha) { return alpha != 0; }));
}

} // namespace

TEST(TextRun, MeasuresWhatItDraws) {
    for (const uint32_t flags : {0u, uint32_t(FONT_BOLD), uint32_t(FONT_UNDERLINE)})
        for (const char* text : {"A", "jolly gypsy", "hj", "Wall", "  ", "\"", "f)"}) {
            FontItem font;
            setFace(font, flags);
            const TextRun run = renderTextRun(font, text);
            RunMeasure measure(font);
            for (const char* letter = text; *letter; ++letter) measure.add(*letter);
            EXPECT_EQ(run.width, measure.width()) << text;
            EXPECT_EQ(run.height, measure.height()) << text;
        }
}

TEST(TextRun, KeepsTheLastColumnOfALetter) {
    FontItem font;
    setFace(font);
    // A letter behind another has as much ink as alone.
    const auto ink = [&](const char* text) {
        const TextRun run = renderTextRun(font, text);
        int sum = 0;
        for (const uint8_t alpha : run.coverage) sum += alpha;
        return sum;
    };
    for (const char* pair : {"hj", "Lj", "DT", "IA"})
        EXPECT_EQ(ink(pair), ink(std::string(1, pair[0]).c_str()) + ink(pair + 1)) << pair;
}

TEST(TextRun, AnIndentLeavesTheLineAsItIs) {
    FontItem font;
    setFace(font);
    const auto inkedColumns = [&](const std::string& text) {
        const TextRun run = renderTextRun(font, text);
        std::set<int> columns;
        for (int i = 0; i < int(run.coverage.size()); ++i)
            if (run.coverage[i]) columns.insert(i % run.width);
        return columns;
    };
    for (const std::string line : {"{", "int x;"}) {
        const auto plain = inkedColumns(line), indented = inkedColumns(std::string(16, ' ') + line);
        EXPECT_GT(*indented.begin(), 16) << line;
        EXPECT_NEAR(*indented.rbegin() - *indented.begin(), *plain.rbegin() - *plain.begin(), 1);
    }
}

TEST(TextRun, ShowsTheWindowsLetters) {
    FontItem font;
    setFace(font);
    // Euro, ellipsis, curly quotes, bullet, dash: each has a shape of its own, which the sign
    // for a missing letter would not.
    const std::string letters = "\x80\x85\x93\x94\x95\x97\xE9\x81";
    std::set<std::string> shapes;
    for (const char letter : letters) {
        const TextRun run = renderTextRun(font, {&letter, 1});
        shapes.emplace(run.coverage.begin(), run.coverage.end());
    }
    EXPECT_EQ(shapes.size(), letters.size());
}

TEST(TextRun, UnderlinesExceptWhereLettersReachDown) {
    FontItem font, plain;
    setFace(font, FONT_UNDERLINE);
    setFace(plain);
    RunMeasure measure(font);
    const int line = measure.ascent() + 1;
    const TextRun flat = renderTextRun(font, "nnn");
    EXPECT_EQ(inkIn(flat, line), flat.width - 2);
    const TextRun deep = renderTextRun(font, "ngn");
    EXPECT_GT(inkIn(deep, line), deep.width / 2);
    EXPECT_LT(inkIn(deep, line), deep.width - 2);
    EXPECT_EQ(inkIn(renderTextRun(plain, "nnn"), line), 0);
}

TEST(TextRun, AFileThatIsNoFontGivesAFaceWithoutLetters) {
    FontItem font;
    font.face = loadFontFace(fixture("pages/plain.html"), 16);
    const TextRun run = renderTextRun(font, "text");
    EXPECT_TRUE(std::all_of(run.coverage.begin(), run.coverage.end(),
                            [](uint8_t alpha) { return alpha == 0; }));
}
