#include "core/text_scanners.h"

#include <gtest/gtest.h>

#include <vector>

#include "core/script_source.h"
#include "core/text_tests.h"

namespace korvane {
namespace {

using Pieces = std::vector<std::string>;

template <class Reader>
Pieces readAll(const std::string& text, Reader reader) {
    Pieces pieces;
    size_t position = 0;
    while (const auto piece = reader(text, position)) pieces.push_back(*piece);
    EXPECT_EQ(position, text.size());
    return pieces;
}

TEST(TextScanners, EmptyPiecesCountAndOnlyTheEndReturnsNothing) {
    const auto outsideParens = [](const std::string& text, size_t& position) {
        return readUntilCharOutsideParens(' ', text, position);
    };
    EXPECT_EQ(readAll("  ab\tcd", readNextWord), (Pieces{"ab", "cd"}));
    EXPECT_EQ(readAll("ab  ", readNextWord), (Pieces{"ab", ""}));
    EXPECT_EQ(readAll("a;;b", readUntilSemicolon), (Pieces{"a", "", "b"}));
    EXPECT_EQ(readAll("one\r\ntwo", readTextLine), (Pieces{"one\r", "two"}));
    EXPECT_EQ(readAll("MOVE (1, 2) 3", outsideParens), (Pieces{"MOVE", "(1, 2)", "3"}));
    EXPECT_EQ(readAll("a) b", outsideParens), (Pieces{"a)", "b"}));
    EXPECT_EQ(readAll("", readTextLine), Pieces{});
    EXPECT_EQ(readAll(std::string(5000, 'x') + ";", readUntilSemicolon),
              Pieces{std::string(5000, 'x')});
}

TEST(TextScanners, BracketsAreMatchedWithTheirPartner) {
    EXPECT_EQ(extractBracketed("key = [a[b]c] tail"), "a[b]c");
    EXPECT_EQ(extractParenthesized("f(g(1), [)"), "g(1), [");
    EXPECT_FALSE(extractParenthesized("f(x"));
    EXPECT_FALSE(extractBracketed("none"));
    EXPECT_TRUE(isWrappedInParentheses("((a)+(b))"));
    EXPECT_FALSE(isWrappedInParentheses("(a)+(b)"));
    EXPECT_FALSE(isWrappedInParentheses(""));
    EXPECT_TRUE(checkBracketBalance(")(]["));
    EXPECT_FALSE(checkBracketBalance("(]"));
    EXPECT_TRUE(containsOpenBrace("a{") && !containsOpenBrace("a}"));
    EXPECT_TRUE(containsCloseBrace("a}") && !containsCloseBrace("a{"));
    EXPECT_TRUE(textStartsWith("cosine", "cos") && textStartsWith("cos", ""));
    EXPECT_FALSE(textStartsWith("co", "cos"));
}

TEST(TextScanners, NumbersAreReadFromTheStartOfAText) {
    EXPECT_EQ(scanInt(" +12px"), 12);
    EXPECT_EQ(scanInt("-7"), -7);
    EXPECT_EQ(scanFloat("\t.5 m"), 0.5f);
    EXPECT_EQ(scanFloat("-1.2e-60"), 0.0f);
    for (const char* text : {"", "  ", "px", "+-3", "nan", "inf", "1e99"}) {
        EXPECT_FALSE(scanInt(text) && scanFloat(text)) << text;
        EXPECT_FALSE(scanFloat(text)) << text;
    }
    EXPECT_EQ(readCommaSeparatedFloats("1.5,,2"), (std::array<float, 4>{1.5f, 0, 2, 0}));
    EXPECT_EQ(readCommaSeparatedFloats("1,2,3,4,5"), (std::array<float, 4>{1, 2, 3, 4}));
}

TEST(ScriptSource, CountsEachLineBreakOnce) {
    for (const char* text : {"one two\n\nthree", "one two\r\n\r\nthree", "one two\r\rthree"}) {
        EXPECT_EQ(ScriptSource(text).text, "one two\n\nthree");
    }
}

} // namespace
} // namespace korvane
