// Any bytes as a page and as its style sheet.
#include "about/html_parser.h"

using namespace korvane;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const std::string_view text(reinterpret_cast<const char*>(data), size);
    PageDocument page;
    parseHtmlText(page, text);
    page.styleRules = StyleRules::parse(text, "");
    std::vector<StyledElement> open;
    for (const auto& item : page.items) {
        if (const auto* mark = dynamic_cast<const StyleItem*>(item.get()); mark && open.size() < 4)
            open.push_back({mark->style, mark->classIndex});
        page.styleRules.findStyleRuleByPath(open);
    }
    return 0;
}
