// A page in memory: its items, colours and style rules, without a pixel.
#pragma once

#include <memory>
#include <string>
#include <type_traits>
#include <vector>

#include "about/page_items.h"
#include "about/style_rules.h"
#include "platform/result.h"

namespace korvane {

class PageDocument {
public:
    std::string folder = "./"; // stands before the name of every page, sheet and picture
    std::string pagePath;
    std::string title;
    PageColour backgroundColour{255, 255, 255};
    PageColour textColour;
    StyleRules styleRules;

    // In document order. Fonts are appended behind the page's own items when it is bound, so
    // walk by index up to the old size there.
    std::vector<std::unique_ptr<PageItem>> items;
    std::vector<LinkItem*> links; // into items
    std::vector<FontItem*> fonts; // into items

    template <class Item>
    Item& createPageItem() {
        auto owned = std::make_unique<Item>();
        Item& item = *owned;
        items.push_back(std::move(owned));
        if constexpr (std::is_same_v<Item, LinkItem>) links.push_back(&item);
        if constexpr (std::is_same_v<Item, FontItem>) fonts.push_back(&item);
        return item;
    }

    // Colours stay: a page that names none is shown in those of the page before.
    void clearPageItems();

    // The link that shows something at this point of the page, or null.
    const LinkItem* findLinkAt(int x, int y) const;

    FontItem* findFontItem(const std::string& path, int size, uint32_t flags,
                           PageColour colour) const;
};

} // namespace korvane
