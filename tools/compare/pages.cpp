// The pages of the help, and some as others write them: what stands where in the viewer.
#include "about/html_parser.h"
#include "about/page_renderer.h"
#include "parts.h"
#include "platform/files.h"
#include "platform/formatted.h"

namespace korvane {
namespace {

constexpr int pageWidth = 600, pictureRows = 400;

std::string describe(const PageStep& step) {
    std::string line = formatted("%d, %d: %d x %d", step.x, step.y, step.width, step.height);
    if (const auto* text = std::get_if<PageStep::Text>(&step.content))
        line += formatted(" size %d%s%s%s \"", text->font->size,
                          text->font->flags & FONT_BOLD ? " bold" : "",
                          text->font->flags & FONT_ITALIC ? " italic" : "",
                          text->font->flags & FONT_UNDERLINE ? " underlined" : "") +
                std::string(text->text) + '"';
    return line + '\n';
}

void notePage(Findings& findings, const std::string& where, PageRenderer& page) {
    page.bindFontsAndStyles();
    const PageLayout layout = layoutPage(page, pageWidth);
    std::string lines;
    for (const PageStep& step : layout.steps) lines += describe(step);
    findings.text(where, lines + formatted("%d rows", layout.height));
}

struct PageOfOthers {
    const char* what;
    std::string html;
};

std::vector<PageOfOthers> pagesOfOthers() {
    const std::string words = "Some words that go on and on until the line has no room for them. ";
    const std::string paragraph = words + words + words, dots(200, '.');
    return {
        {"an anchor around a heading", "<a name=\"one\"><h1>First heading</h1></a><p>" + words},
        {"an anchor around a paragraph", "<a name=\"four\"><p>" + paragraph + "</p></a>"},
        {"a link around a list", "<a href=\"x.html\"><ul><li>one</li><li>two</li></ul></a>"},
        {"a link around bold words", "<p>" + words + "<a href=\"x.html\">see <b>the</b> next</a>"},
        {"a long link", "<p><a href=\"x.html\">" + paragraph + "</a>"},
        {"a leader of dots", "<p><b>Contents</b>" + dots + "12<p><a href=\"x\">One</a>" + dots},
        {"a table", "<table><tr><td>key</td><td>" + words + "</td></tr><tr><td><a name=\"b\">" +
                        "<b>other</b></a></td><td>" + paragraph + "</td></tr></table>"},
        {"unclosed elements", "<ul><li>one<li><p>two<li><b>three</ul><p>" + words + "<i>end"},
    };
}

} // namespace

void comparePages(Findings& findings, int) {
    const std::string folder = findings.inputFolder() + "/Tutoriaux/";
    for (const std::string& name : listFiles(folder, "*.html")) {
        if (!findings.begin(name)) continue;
        PageRenderer page(pageWidth);
        page.folder = folder;
        if (const auto loaded = loadPageFile(page, name); !loaded)
            findings.text(name, loaded.reason());
        else
            notePage(findings, name, page);
    }
    for (const auto& [what, html] : pagesOfOthers()) {
        if (!findings.begin(what)) continue;
        PageRenderer page(pageWidth);
        parseHtmlText(page, "<html><body>" + html + "</body></html>");
        notePage(findings, what, page);
        page.setRenderBand(0, pictureRows);
        page.layoutAndDrawPage();
        const auto* bytes = reinterpret_cast<const uint8_t*>(page.pageBuffer().data());
        findings.picture(std::string(what) + ", drawn", pageWidth, pictureRows,
                         {bytes, page.pageBuffer().size() * 4});
    }
}

} // namespace korvane
