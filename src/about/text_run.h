// Text as pixels: one line of letters in one face, with its coverage from 0 to 255.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "about/page_items.h"

namespace korvane {

struct TextRun {
    int width = 0, height = 0;
    std::vector<uint8_t>
        coverage; // rows from the top; the baseline is the same in all runs of a face
};

// The face of a font file at a size. It has no letters when the file is no font.
std::shared_ptr<FontFace> loadFontFace(const std::string& path, int size);

TextRun renderTextRun(const FontItem& font, std::string_view text);

// The size of the run that the letters added so far would make.
class RunMeasure {
public:
    explicit RunMeasure(const FontItem& font);
    void add(char letter);

    int width() const;
    int height() const;
    int ascent() const; // from the top of the run to the baseline
    // The column behind the last letter with ink.
    int inkEnd() const { return inkRight_; }
    // Where the next letter would begin.
    int pen() const { return pen_ / 64; }

private:
    const FontItem& font_;
    int pen_ = 0; // in 1/64 pixel
    int left_ = 0, right_ = 0, bottom_ = 0;
    int inkRight_ = 0; // letters stand without their left bearing, so this is not right_
    bool empty_ = true;
};

RunMeasure measureTextRun(const FontItem& font, std::string_view text);

} // namespace korvane
