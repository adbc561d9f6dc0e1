#include "about/page_layout.h"

#include <algorithm>
#include <map>

#include <gtest/gtest.h>

#include "about/html_parser.h"
#include "about/page_renderer.h"

using namespace korvane;

namespace {

constexpr int canvas = 600;

// A page with its layout.
struct LaidOut {
    PageRenderer page{canvas};
    PageLayout layout;

    explicit LaidOut(const std::string& html, const std::string& sheet = "") {
        parseHtmlText(page, "<html>" + html);
        page.styleRules = StyleRules::loadStyleSheet(sheet, "");
        page.bindFontsAndStyles();
        layout = layoutPage(page, canvas);
    }

    template <class Content>
    std::vector<const PageStep*> all() const {
        std::vector<const PageStep*> found;
        for (const PageStep& step : layout.steps)
            if (std::holds_alternative<Content>(step.content)) found.push_back(&step);
        return found;
    }

    // The text of each line, from the top.
    std::vector<std::string> lines() const {
        std::map<int, std::string> lines;
        for (const PageStep* step : all<PageStep::Text>())
            lines[step->y] += std::get<PageStep::Text>(step->content).text;
        std::vector<std::string> texts;
        for (const auto& [y, text] : lines) texts.push_back(text);
        return texts;
    }

    const PageStep& text(std::string_view wanted) const {
        for (const PageStep* step : all<PageStep::Text>())
            if (std::get<PageStep::Text>(step->content).text.find(wanted) != std::string_view::npos)
                return *step;
        throw std::runtime_error("not on the page: " + std::string(wanted));
    }
    PageColour colourOf(std::string_view wanted) const {
        return std::get<PageStep::Text>(text(wanted).content).colour;
    }
};

using Lines = std::vector<std::string>;

const std::string longText =
    "A room is closed by its walls, and what stands in it is lit by the lamps that hang there. "
    "Illicit lilies fill little hills, while many warm women mow some mammoth meadow. ";

} // namespace

TEST(PageLayout, LosesNoTextWhateverTheMarksSay) {
    const std::string leader(100, '.');
    for (const std::string& html : std::vector<std::string>{
             "<h1>One</h1>two<p>three</p>",
             "<p><b>one</b>" + leader + "<p><a href=x>two</a>" + leader + "three",
             "<table><tbody><tr><td><b>one</b>" + leader + "</td><td>two</td></tr></table>three",
             "<a name=x><h1>one</h1><p>" + longText + "</p></a><a href=x><p>two " + longText +
                 "</p></a>three",
             "<p>one<p>two<p>three",
             "<p>one</p></b></div></p></ul></body>two<p>three</p>",
             "one<h2>two</h2>three",
             "one<ul><li>two</li></ul>three",
             "one<ol><li>two<li>three</ol>",
             "<dl><dt>one<dd>two<dt>three</dl>",
             "<dl><dt>one</dt><dd>two</dd><dt>three</dt></dl>",
             "<table><tr><td>one</td><td>two</td><td>three</td></tr></table>",
             "<table><tr><td>one<td>two <b>and</b> a half<tr><td>three</table>",
             "<table><tbody><tr><td><p>one</p><p>two</p></td><td>three</td></tr></tbody></table>",
             "<p align=CENTER>one<h1>two</h1><b>three</b>",
             "<p align=CENTER>one <a href=x>two</a> three",
             "<p align=CENTER>one<br>two<hr>three",
             "one<div class=about>two<div class=about>three</div></div>",
             "one<td align=CENTER>two</td><td>three</td></tr>",
             "<table><tbody><tr><td>one</td>two<tr>three</table>",
             "<p>one<h2>two</h2><p>three",
             "<table><colgroup span=2147483647 width=2147483647><tbody><tr><td>one</td></tr>"
             "</table>two three",
         }) {
        const LaidOut page(html, "DIV.about { border: 1px; }");
        const auto texts = page.all<PageStep::Text>();
        std::string all;
        for (const PageStep* a : texts) {
            all += std::get<PageStep::Text>(a->content).text;
            EXPECT_GE(a->x, 0) << html;
            EXPECT_LE(a->x + a->width, canvas) << html;
            EXPECT_LT(a->y + a->height, page.layout.height) << html;
            for (const PageStep* b : texts)
                EXPECT_TRUE(a == b || a->x + a->width <= b->x + 2 || b->x + b->width <= a->x + 2 ||
                            a->y + a->height <= b->y || b->y + b->height <= a->y)
                    << "texts cover each other: " << html;
        }
        for (const char* word : {"ne", "two", "three"})
            EXPECT_NE(all.find(word), std::string::npos) << word << " is missing: " << html;
    }
}

TEST(PageLayout, BreaksLinesBetweenWords) {
    std::string text;
    for (int i = 0; i < 10; ++i) text += longText;
    for (const std::string& html : {"<p>" + text, "<p align=CENTER>" + text,
                                    "<p>a <b>bold start</b> that shifts the rest, " + text}) {
        const LaidOut page(html);
        const Lines lines = page.lines();
        ASSERT_GT(lines.size(), 15u);
        for (size_t i = 0; i + 1 < lines.size(); ++i) {
            const char last = lines[i].back(), next = lines[i + 1].front();
            EXPECT_TRUE(!isalpha(last) ||
                        text.find(lines[i].substr(lines[i].size() - 5) + next) == std::string::npos)
                << lines[i] << "|" << lines[i + 1];
            EXPECT_GT(lines[i].size(), 50u) << "a line that is hardly used: " << lines[i];
        }
    }
}

TEST(PageLayout, SplitsAWordThatIsLongerThanALine) {
    const std::string word(200, 'm');
    const Lines lines = LaidOut("<p>short " + word).lines();
    ASSERT_GT(lines.size(), 3u);
    EXPECT_EQ(lines[0], "short ");
    std::string joined;
    for (size_t i = 1; i < lines.size(); ++i) joined += lines[i];
    EXPECT_EQ(joined, word);
}

TEST(PageLayout, ColoursEndWithTheirElement) {
    const LaidOut page(
        "<body text=#010101><div class=about><p>in <b>bold</b> behind</p></div>after",
        "B { color: #ff0000; } DIV.about P { color: #00ff00; }");
    EXPECT_EQ(page.colourOf("in"), (PageColour{0, 255, 0}));
    EXPECT_EQ(page.colourOf("bold"), (PageColour{255, 0, 0}));
    EXPECT_EQ(page.colourOf("behind"), (PageColour{0, 255, 0}));
    EXPECT_EQ(page.colourOf("after"), (PageColour{1, 1, 1}));
}

TEST(PageLayout, BoxesEncloseWhatStandsInThem) {
    const LaidOut page("<div class=about><p>outer</p><div class=section>inner<br>end</div>"
                       "</div><p>behind</p>",
                       "DIV.about { border: 1px; } DIV.section { margin: 0% 10% 0% 20%; }");
    const auto frames = page.all<PageStep::Frame>();
    ASSERT_EQ(frames.size(), 2u);
    const auto holds = [](const PageStep& outer, const PageStep& inner) {
        return outer.x < inner.x && outer.y <= inner.y &&
               outer.x + outer.width > inner.x + inner.width &&
               outer.y + outer.height > inner.y + inner.height;
    };
    EXPECT_TRUE(holds(*frames[0], page.text("outer")));
    EXPECT_TRUE(holds(*frames[0], *frames[1]));
    EXPECT_TRUE(holds(*frames[1], page.text("inner")));
    EXPECT_TRUE(holds(*frames[1], page.text("end")));
    EXPECT_GT(page.text("behind").y, frames[0]->y + frames[0]->height);
    // 3 percent and 20 percent of 600, from the margin of 32
    EXPECT_EQ(frames[1]->x, 32 + 18 + 120 - 7);
    EXPECT_EQ(page.text("inner").x, 32 + 18 + 120 + 20);
}

TEST(PageLayout, LinksAreFoundWhereTheyAreDrawn) {
    const LaidOut page(
        "<p align=CENTER>To the <a href=\"next.html\">next page</a> or <a href=x>x</a>");
    const PageStep& step = page.text("next page");
    const LinkItem* link = page.page.findLinkAt(step.x + step.width / 2, step.y + 5);
    ASSERT_TRUE(link);
    EXPECT_EQ(link->href, "next.html");
    EXPECT_FALSE(page.page.findLinkAt(step.x - 5, step.y + 5));
}

// Only the whole link is clicked, so a press on any of its lines counts.
TEST(PageLayout, HeadingsAndListsKeepTheirFormInsideALink) {
    const LaidOut page("<a name=top><h1>Top</h1></a><a href=\"next.html\"><h1>Title</h1>"
                       "<ul><li>first</li><li>last</li></ul></a><p>behind</p>");
    const auto fontOf = [&](const char* text) {
        return std::get<PageStep::Text>(page.text(text).content).font;
    };
    EXPECT_EQ(page.lines(), (Lines{"Top", "Title", "*  first", "*  last", "behind"}));
    EXPECT_EQ(fontOf("Title")->size, fontOf("Top")->size);
    EXPECT_EQ(fontOf("Top")->flags, 0u);
    EXPECT_EQ(fontOf("Title")->flags, FONT_UNDERLINE);
    const auto hrefAt = [&](const char* text) -> std::string {
        const PageStep& step = page.text(text);
        const LinkItem* link = page.page.findLinkAt(step.x + 2, step.y + step.height / 2);
        return link ? link->href : "";
    };
    for (const char* text : {"Title", "first", "last"}) EXPECT_EQ(hrefAt(text), "next.html");
    for (const char* text : {"Top", "behind"}) EXPECT_EQ(hrefAt(text), "") << text;
}

TEST(PageLayout, ListsNeedNoClosingTags) {
    for (const auto& [html, lines] : std::vector<std::pair<std::string, Lines>>{
             {"<ul><li>a<li><p>b</p><p>c<li>d</ul>", {"*  a", "*  b", "c", "*  d"}},
             {"<dl><dt>a<dd>b<dt>c<dd><p>d<dt>e</dl>", {"a", "b", "c", "d", "e"}},
         })
        EXPECT_EQ(LaidOut(html).lines(), lines) << html;
    const LaidOut page("<dl><dt>a<dd>b<dt>c<dd><p>d<dt>e</dl>");
    EXPECT_EQ(page.text("e").x, page.text("a").x);
    EXPECT_EQ(page.text("d").x, page.text("b").x);
}

TEST(PageLayout, RowsOfATableStandInTheirGrid) {
    const LaidOut page("<table><colgroup span=3><tbody><tr><td>a</td><td>b</td><td>c</td></tr>"
                       "</tbody></table>");
    std::vector<int> columns;
    for (const PageStep* bar : page.all<PageStep::Bar>())
        if (bar->width == 1) columns.push_back(bar->x - 52);
    EXPECT_EQ(columns, (std::vector<int>{0, 120, 240, 360}));
    EXPECT_EQ(page.text("c").x, 52 + 240 + 5);
}

TEST(PageLayout, MeasuresAnEmptyPage) { EXPECT_EQ(LaidOut("").layout.height, 104); }
