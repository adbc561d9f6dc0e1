#include "about/style_rules.h"

#include <gtest/gtest.h>

#include <cstdio>

using namespace korvane;

namespace {

using Path = std::vector<StyledElement>;

// The text colour that a sheet gives to a path of elements, as hex digits; "-" for none.
std::string colourAt(const StyleRules& rules, const Path& path) {
    const StyleRule* rule = rules.findStyleRuleByPath(path);
    if (!rule || !(rule->flags & RULE_COLOUR)) return "-";
    char text[8];
    std::snprintf(text, sizeof text, "%02x%02x%02x", rule->textColour.r, rule->textColour.g,
                  rule->textColour.b);
    return text;
}

constexpr StyledElement p{STYLE_PARAGRAPH}, box{STYLE_DIV}, about{STYLE_DIV, 2}, a{STYLE_A},
    header{STYLE_HEADER};

} // namespace

TEST(StyleRules, SelectorsReachTheirElements) {
    struct Case {
        std::string sheet;
        Path path;
        std::string colour;
    };
    for (const Case& test : std::vector<Case>{
             {"P { color: #ff0000; }", {p}, "ff0000"},
             {"p\n{\n color: red;\n}", {p}, "ff0000"},
             {"P {color: red; }", {p}, "-"},
             {"DIV.about P { color: #f00; }", {about, p}, "ff0000"},
             {"DIV.about P { color: red; }", {about}, "-"},
             {"DIV.about P { color: red; }", {p}, "-"},
             {"DIV.note { color: red; } P { color: blue; }", {box}, "-"},
             {"DIV.note { color: red; } P { color: blue; }", {p}, "0000ff"},
             {"DIV { color: red; }", {about}, "ff0000"},
             {"DIV { color: red; } DIV.about { color: blue; }", {box}, "ff0000"},
             {"DIV { color: red; } DIV.about { color: blue; }", {about}, "0000ff"},
             {"DIV { color: red; } DIV.about P { color: blue; }", {about}, "ff0000"},
             {"A:hover { color: green; }", {a}, "00ff00"},
             {"H3 { color: black; }", {header}, "000000"},
             {"/* links { } */ A { color: red; } /* open", {a}, "ff0000"},
             {"P { border-color: yellow; }", {p}, "ffff00"},
             {"P { color : red; }", {p}, "-"},
             {"P { color: red; } P { line-height: 150%; }", {p}, "-"},
             {"P {}  H1 { color: red; }", {header}, "ff0000"},
             {"P {}  H1 { color: red; }", {p}, "-"},
             {"DIV.note {} P { color:blue;} H1 { color: red; }", {header}, "ff0000"},
             {"P { color: white", {p}, "ffffff"},
             {"P { color: inherit; }", {p}, "-"},
         })
        EXPECT_EQ(colourAt(StyleRules::loadStyleSheet(test.sheet, ""), test.path), test.colour)
            << test.sheet;
}

TEST(StyleRules, ReadsBoxes) {
    const StyleRules rules =
        StyleRules::loadStyleSheet("P { margin: 0 10% 0 5%; line-height: 150%; }\n"
                                   "DIV { border:solid;}\n"
                                   "B { margin: 5%; }\n"
                                   "TABLE { background-image: url(paper.png); "
                                   "background-color: #102030; }",
                                   "Tutoriaux/");
    const StyleRule* rule = rules.findStyleRuleByPath(Path{p});
    ASSERT_TRUE(rule);
    EXPECT_EQ(rule->flags, RULE_MARGIN | RULE_LINE_HEIGHT);
    EXPECT_EQ(rule->rightMargin, 10);
    EXPECT_EQ(rule->leftMargin, 5);
    EXPECT_EQ(rule->lineHeight, 150);

    rule = rules.findStyleRuleByPath(Path{box});
    ASSERT_TRUE(rule);
    EXPECT_EQ(rule->flags, RULE_BORDER | RULE_MARGIN);
    EXPECT_EQ(rule->leftMargin, 3);
    EXPECT_EQ(rule->rightMargin, 3);

    EXPECT_FALSE(rules.findStyleRuleByPath(Path{{STYLE_B}})) << "one margin for all sides";

    rule = rules.findStyleRuleByPath(Path{{STYLE_TABLE}});
    ASSERT_TRUE(rule);
    EXPECT_EQ(rule->backgroundImage.path, "Tutoriaux/paper.png");
    EXPECT_EQ(rule->backgroundColour, (PageColour{0x10, 0x20, 0x30}));
}
