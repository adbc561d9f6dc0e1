// The rules of a page's style sheet, found by the path of elements that are open.
#pragma once

#include <deque>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "about/page_items.h"

namespace korvane {

enum RuleFlag : uint32_t {
    RULE_COLOUR = 1,
    RULE_BACKGROUND_COLOUR = 2,
    RULE_BACKGROUND_IMAGE = 4,
    RULE_MARGIN = 8,
    RULE_LINE_HEIGHT = 0x20,
    RULE_BORDER = 0x100,
};

// An element as selectors name it.
struct StyledElement {
    StyleId style = STYLE_UNKNOWN;
    int classIndex = -1;
    friend bool operator==(const StyledElement&, const StyledElement&) = default;
};

struct StyleRule {
    StyledElement element;
    uint32_t flags = 0; // which of the properties below the sheet sets
    PageColour textColour;
    PageColour backgroundColour;
    int leftMargin = 0, rightMargin = 0; // percent of the canvas width
    int lineHeight = 100;                // percent
    ImageItem backgroundImage;           // its path holds the page folder already

    std::vector<StyleRule*> inner; // rules for elements inside this one
};

class StyleRules {
public:
    // Reads a sheet; `folder` goes before the names of its pictures.
    static StyleRules loadStyleSheet(std::string_view sheet, const std::string& folder);

    // The rule whose selector is exactly this path, outermost element first; none when no rule
    // sets a property there. A rule without a class also serves elements that have one.
    const StyleRule* findStyleRuleByPath(std::span<const StyledElement> path) const;

    // Every rule in the order of the sheet, those without properties included.
    std::deque<StyleRule>& all() { return rules_; }

private:
    StyleRule& ruleFor(StyleRule* parent, StyledElement element);

    std::deque<StyleRule> rules_;
    std::vector<StyleRule*> outermost_; // into rules_, as the inner rules are
};

// The classes that pages and sheets can use: article, section, about, title. -1 for others.
int findClassIndex(std::string_view name);

StyleId styleIdForTagName(std::string_view name);

} // namespace korvane
