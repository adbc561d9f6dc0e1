// Lays a page out and draws a band of its rows in software.
#pragma once

#include <cstdint>
#include <vector>

#include "about/page_band.h"
#include "about/page_document.h"
#include "about/page_layout.h"

namespace korvane {

class PageRenderer : public PageDocument {
public:
    explicit PageRenderer(int canvasWidth) { band_.width = canvasWidth; }

    // Gives every text and link its font and loads every picture; once for each new page.
    void bindFontsAndStyles();

    // Where the first line begins: by so many rows above its usual place.
    void setLayoutState(int origin);

    // The page rows that the next drawing covers, the last one excluded. Negative ones stand for
    // the whole canvas.
    void setRenderBand(int firstRow, int lastRow);
    void layoutAndDrawPage();

    // -1 until the first layout of a page has measured it.
    int pageHeight() const { return layout_.height; }

    // The drawn band, canvasWidth pixels a row, each 0xAABBGGRR.
    const std::vector<uint32_t>& pageBuffer() const { return band_.pixels; }

private:
    FontItem& fontFor(const std::string& path, int size, uint32_t flags, PageColour colour);

    int origin_ = 0;
    PageLayout layout_; // made once a page; only what the band shows is drawn each time
    PageBand band_;
};

} // namespace korvane
