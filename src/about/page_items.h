// The items of a page: a flat list in document order. Elements stand in it as style marks, one
// where the element opens and one where it closes.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "formats/images/pixel_image.h"

namespace korvane {

struct PageColour {
    uint8_t r = 0, g = 0, b = 0;
    friend bool operator==(const PageColour&, const PageColour&) = default;
};

enum class Alignment : uint8_t { left, center, right };

enum StyleId : int8_t {
    STYLE_UNKNOWN = -1, // elements that only style sheets name
    STYLE_HEADER = 0,
    STYLE_PARAGRAPH = 1,
    STYLE_SPAN = 2,
    STYLE_BR = 4,
    STYLE_HR = 5,
    STYLE_DIV = 6,
    STYLE_B = 9,
    STYLE_I = 10,
    STYLE_U = 11,
    STYLE_DD = 12,
    STYLE_DT = 13,
    STYLE_DL = 14,
    STYLE_OL = 15,
    STYLE_UL = 16,
    STYLE_LI = 17,
    STYLE_TR = 18,
    STYLE_TD = 19,
    STYLE_TABLE = 20,
    STYLE_COL = 21,
    STYLE_COLGROUP = 22,
    STYLE_TBODY = 23,
    STYLE_BODY = 24,
    STYLE_A = 25, // links are items of their own; only style sheets use this
    STYLE_EM = 26,
};

enum class PageItemKind : uint8_t { text, link, image, font, style };

struct PageItem {
    explicit PageItem(PageItemKind itemKind) : kind(itemKind) {}
    virtual ~PageItem() = default;
    PageItem(const PageItem&) = delete;
    PageItem& operator=(const PageItem&) = delete;

    const PageItemKind kind;
};

struct FontFace; // an opened face at one size; the text renderer knows what it holds

enum FontFlag : uint32_t { FONT_ITALIC = 1, FONT_BOLD = 2, FONT_UNDERLINE = 4 };

// Shared by all texts of the same face, size, flags and colour.
struct FontItem : PageItem {
    FontItem() : PageItem(PageItemKind::font) {}

    std::string path;
    int size = 12;
    uint32_t flags = 0;
    PageColour colour;
    std::shared_ptr<FontFace> face;
};

struct LinkItem : PageItem {
    LinkItem() : PageItem(PageItemKind::link) {}

    std::string text; // empty when the link holds only a picture, or blocks
    std::string href; // relative to the page folder
    bool hasImage = false;
    bool hasBlocks = false; // headings, lists or paragraphs: their texts are items of their own
    Alignment alignment = Alignment::left;
    FontItem* font = nullptr;
    int x = 0, y = 0, width = 0, height = 0; // page coordinates, written by the layout
};

struct TextItem : PageItem {
    TextItem() : PageItem(PageItemKind::text) {}

    std::string text;
    Alignment alignment = Alignment::left;
    LinkItem* link = nullptr; // that holds the block in which the text stands
    FontItem* font = nullptr;
};

struct ImageItem : PageItem {
    ImageItem() : PageItem(PageItemKind::image) {}

    std::string path;
    Alignment alignment = Alignment::left;
    LinkItem* link = nullptr; // gets the picture's rectangle
    bool ownLine = true;      // pictures in table cells flow along the line
    PixelImage image;
};

enum class MarkKind : uint8_t { close = 0, open = 1, standalone = 2 };

struct StyleItem : PageItem {
    StyleItem() : PageItem(PageItemKind::style) {}

    StyleId style = STYLE_UNKNOWN;
    MarkKind mark = MarkKind::open;
    int classIndex = -1; // of a div, see findClassIndex
    // What a colgroup says about its columns, -1 when it says nothing.
    int columnWidth = -1;
    int columnSpan = -1;
};

} // namespace korvane
