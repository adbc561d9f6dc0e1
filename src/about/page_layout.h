// Where everything on a page stands.
#pragma once

#include <string_view>
#include <variant>
#include <vector>

#include "about/page_document.h"

namespace korvane {

// One thing that a page shows. It points into the items of the page.
struct PageStep {
    struct Frame {
        PageColour fill, border;
    };
    struct Bar {
        PageColour colour;
    };
    struct Text {
        std::string_view text;
        const FontItem* font;
        PageColour colour;
    };
    struct Picture {
        const PixelImage* image;
        uint8_t leastAlpha; // pixels with less are not shown
    };
    struct Backdrop { // a picture stretched behind a title
        const PixelImage* image;
    };

    int x, y, width, height; // page coordinates
    std::variant<Frame, Bar, Text, Picture, Backdrop> content;
};

struct PageLayout {
    std::vector<PageStep> steps; // in the order in which they are painted
    PageColour background;
    int height = -1; // of the whole page
};

constexpr int canvasHeight = 20000; // a page ends here, however much text it has

// Also writes the rectangles of the links into the page. The first line begins by `origin` rows
// higher than the margin says.
PageLayout layoutPage(PageDocument& page, int canvasWidth, int origin = 0);

} // namespace korvane
