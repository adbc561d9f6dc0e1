#include "about/html_parser.h"

#include "support/fixtures.h"
#include <gtest/gtest.h>

using namespace korvane;

namespace {

// The items on one line: marks as <id> </id> <id/>, texts in quotes (centred ones with "^"),
// links as [href|text], pictures as (path), those that flow in a table cell as (path~).
std::string itemsOf(const PageDocument& page) {
    std::string result;
    for (const auto& item : page.items) {
        if (const auto* text = dynamic_cast<const TextItem*>(item.get())) {
            result += (text->alignment == Alignment::center ? "^\"" : "\"") + text->text + '"';
        } else if (const auto* link = dynamic_cast<const LinkItem*>(item.get())) {
            result += '[' + link->href + '|' + link->text + ']';
        } else if (const auto* image = dynamic_cast<const ImageItem*>(item.get())) {
            result += '(' + image->path + (image->ownLine ? ")" : "~)");
        } else if (const auto* mark = dynamic_cast<const StyleItem*>(item.get())) {
            result += mark->mark == MarkKind::close ? "</" : "<";
            result += std::to_string(mark->style);
            if (mark->classIndex >= 0) result += '.' + std::to_string(mark->classIndex);
            result += mark->mark == MarkKind::standalone ? "/>" : ">";
        }
    }
    return result;
}

std::string parsed(std::string_view html) {
    PageDocument page;
    parseHtmlText(page, html);
    return itemsOf(page);
}

} // namespace

TEST(HtmlParser, TurnsElementsIntoItems) {
    for (const auto& [html, items] : std::vector<std::pair<std::string, std::string>>{
             {"<p>one\ntwo<br>three</p>", "<1>\"one two\"<4/>\"three\"</1>"},
             {"<P>a<STRONG>b</Strong><b>c</b>", "<1>\"a\"<9>\"b\"</9><9>\"c\"</9>"},
             {"<h1>a</h1><h9>b</h9><h0>c", "<0>\"a\"</0><0>\"b\"</0>\"c\""},
             {"<a href=\"x.html\">go</a>", "[x.html|go]"},
             {"<a href=x.html><b>bold</b></a>", "[x.html|bold]"},
             {"<a href=x>plain <b>bold</b> <i>i</i> tail</a>!", "[x|plain bold i tail]\"!\""},
             {"<a href=x>one<br>two</a>", "[x|one two]<4/>"},
             {"<a href=x>never <b>closed</b><a href=y>go</a>", "[x|]\"never \"\"closed\"[y|go]"},
             {"<a name=x>one</a> two", "[|]\"one\"\" two\""},
             {"<a href=x><p>one</p>two<img src=p></a>", "[x|]<1>\"one\"</1>\"two\"(p)"},
             {"<a href='x.html'>lost<img src=\"p.png\"></a>", "[x.html|](p.png)"},
             {"<p>kept<img src=p.png>too", "<1>\"kept\"(p.png)\"too\""},
             {"<td><img src=a.png></td><img src=b.png>", "<19>(a.png~)</19>(b.png)"},
             {"<ol><li>x</li><li>y</li></ol><ul><li>z",
              "<15><17>\"1. \"\"x\"</17><17>\"2. \"\"y\"</17></15><16><17>\"*  \"\"z\""},
             {"<div class=\"Section\"><div class=\"note\">a</div></div></div>",
              "<6.1><6>\"a\"</6></6.1></6>"},
             {"<p>a<br/>b<nonsense>c", "<1>\"a\"\"b\"\"c\""},
             {"<p> \n&nbsp;<p>&#160;</p>", "<1><1></1>"},
             {"nothing<p>before, nothing behind</html><p>it", "<1>\"before, nothing behind\""},
         })
        EXPECT_EQ(parsed(html), items) << html;
}

TEST(HtmlParser, OnlyTheBareWordInCapitalsAligns) {
    EXPECT_EQ(parsed("<p align=CENTER class=x>a"), "<1>^\"a\"");
    for (const char* other : {"align=\"CENTER\"", "align=center", "align=CENTERED"})
        EXPECT_EQ(parsed("<p " + std::string(other) + ">a"), "<1>\"a\"") << other;
    EXPECT_EQ(parsed("<p align=CENTER>a<p>b<td>c</td>d"), "<1>^\"a\"<1>^\"b\"<19>^\"c\"</19>\"d\"");
}

TEST(HtmlParser, ReadsAttributesInAnyCommonWriting) {
    for (const char* tag :
         {"<img src=\"p q.png\">", "<img  alt='a \"b\"'   src = 'p q.png' />",
          "<img\nalign=\"left\"\nsrc=\"p q.png\">", "<img border alt=\"\" SRC=\"p q.png\" width=3>",
          "<img align=LEFT src=\"p q.png>"})
        EXPECT_EQ(parsed(tag), "(p q.png)") << tag;
}

TEST(HtmlParser, CommentsStylesAndScriptsAreNoText) {
    EXPECT_EQ(parsed("<!-- <p>a</p> --><p>b<style>P > B { }</style><script>if (1 <p) x</SCRIPT>c"),
              "<1>\"b\"\"c\"");
    EXPECT_EQ(parsed("<p>a<!-- never closed <p>b"), "<1>\"a\"");
}

TEST(HtmlParser, DecodesCharacterReferences) {
    for (const auto& [text, decoded] : std::vector<std::pair<std::string, std::string>>{
             {"&eacute;t&#233;", "\xE9t\xE9"},
             {"&lt;b&gt; &amp;lt; &quot;", "<b> &lt; \""},
             {"&#8220;a&#8221; &#8217; &#8211; &minus;", "\"a\" ' - -"},
             {"&#8226;&#8230;&#x20ac;&#9829;", "\x95\x85\x80?"},
             {"&#9;&#99999999999999999999;", "?"},
             {"R&D &copy; &;&#; &#12a;", "R&D &copy; &;&#; &#12a;"},
             {"&&&lt", "&&<"},
         })
        EXPECT_EQ(decodeHtmlEntities(text), decoded) << text;
}

TEST(HtmlParser, ColumnsAndColours) {
    PageDocument page;
    parseHtmlText(page, "<body bgcolor=\"#102030\" text=red><colgroup width=\"120\" span=3>");
    EXPECT_EQ(page.backgroundColour, (PageColour{0x10, 0x20, 0x30}));
    EXPECT_EQ(page.textColour, (PageColour{255, 0, 0}));
    const auto* group = dynamic_cast<StyleItem*>(page.items.back().get());
    ASSERT_TRUE(group);
    EXPECT_EQ(group->columnWidth, 120);
    EXPECT_EQ(group->columnSpan, 3);
}

TEST(LoadPageFile, OnePageLeavesNothingToTheNextButItsColours) {
    PageDocument page;
    page.folder = fixture("pages/");
    ASSERT_TRUE(loadPageFile(page, "unclosed.html"));
    EXPECT_EQ(page.title, "Never closed");
    EXPECT_FALSE(page.links.empty());
    EXPECT_TRUE(page.styleRules.findStyleRuleByPath(std::vector<StyledElement>{{STYLE_A}}));

    ASSERT_TRUE(loadPageFile(page, "plain.html"));
    EXPECT_EQ(itemsOf(page), "<24><1>\"two lines\"(a.png)</1><17>\"*  \"\"b\"</17></6></24>");
    EXPECT_EQ(page.backgroundColour, (PageColour{0, 0, 255}));
    EXPECT_TRUE(page.links.empty());
    EXPECT_TRUE(page.title.empty());
    EXPECT_FALSE(page.styleRules.findStyleRuleByPath(std::vector<StyledElement>{{STYLE_A}}));
}

TEST(LoadPageFile, AMissingPageChangesNothing) {
    PageDocument page;
    page.folder = fixture("pages/");
    ASSERT_TRUE(loadPageFile(page, "plain.html"));
    const std::string before = itemsOf(page);
    for (const char* name : {"nowhere.html", "", "../pages"})
        EXPECT_FALSE(loadPageFile(page, name)) << name;
    EXPECT_EQ(itemsOf(page), before);
    EXPECT_EQ(page.pagePath, fixture("pages/plain.html"));
}

TEST(PageDocument, FindsTheLinkUnderAPoint) {
    PageDocument page;
    parseHtmlText(page, "<a href=1></a><a href=2><img src=x></a><a href=3>text</a>");
    for (LinkItem* link : page.links) {
        link->x = 10, link->y = 20, link->width = 5, link->height = 6;
    }
    ASSERT_TRUE(page.findLinkAt(10, 20));
    EXPECT_EQ(page.findLinkAt(10, 20)->href, "2") << "an empty link shows nothing to click on";
    EXPECT_TRUE(page.findLinkAt(14, 25));
    EXPECT_FALSE(page.findLinkAt(15, 20));
    EXPECT_FALSE(page.findLinkAt(10, 26));
}
