#include "about/page_document.h"

namespace korvane {

void PageDocument::clearPageItems() {
    links.clear();
    fonts.clear();
    items.clear();
    styleRules = {};
}

const LinkItem* PageDocument::findLinkAt(int x, int y) const {
    for (const LinkItem* link : links) {
        const bool shown = !link->text.empty() || link->hasImage || link->hasBlocks;
        if (shown && x >= link->x && x < link->x + link->width && y >= link->y &&
            y < link->y + link->height)
            return link;
    }
    return nullptr;
}

FontItem* PageDocument::findFontItem(const std::string& path, int size, uint32_t flags,
                                     PageColour colour) const {
    for (FontItem* font : fonts)
        if (font->size == size && font->flags == flags && font->colour == colour &&
            font->path == path)
            return font;
    return nullptr;
}

} // namespace korvane
