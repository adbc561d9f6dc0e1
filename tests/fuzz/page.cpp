// Any bytes as a page and as its style sheet, laid out and drawn.
#include "about/html_parser.h"
#include "about/page_renderer.h"

using namespace korvane;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const std::string_view text(reinterpret_cast<const char*>(data), size);
    PageRenderer page(300);
    parseHtmlText(page, text);
    page.styleRules = StyleRules::loadStyleSheet(text, "");
    page.bindFontsAndStyles();
    page.setRenderBand(20, 200);
    page.layoutAndDrawPage();
    return 0;
}
