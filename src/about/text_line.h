// One line of a page while it fills with pieces of text and links. Where they stand is known
// only when the line is complete: it may be centred, and small letters share a baseline with
// large ones.
#pragma once

#include <string_view>
#include <vector>

#include "about/page_items.h"

namespace korvane {

struct LinePiece {
    std::string_view text;
    const FontItem* font;
    PageColour colour;
    LinkItem* link; // null for plain text
    int width, height, ascent;
    int x, y; // y is the top of the line until the piece is placed
    bool centred;
};

LinePiece makeLinePiece(const FontItem& font, std::string_view text, PageColour colour);

// How many letters fit into the room: whole words with their signs, as in "PROP_SWITCH" or
// "(.tga)", unless a single one is longer than an empty line. Signs that end the word before the
// text stay behind it, as many as the margin has room for.
size_t fittingLetters(const FontItem& font, std::string_view text, int room, int margin,
                      bool lineIsEmpty);

// Between two pieces that follow one another on a line. Pages lose a blank that stands alone
// between two elements, so words must not touch; a comma belongs to the word before it.
int gapBetween(std::string_view before, std::string_view after);

// Puts the letters of all pieces on one baseline and centres those lines that ask for it.
// `centre` is twice the column around which they then stand.
void alignPieces(std::vector<LinePiece>& line, int centre);

// From the top of the line to the foot of its lowest piece.
int heightOf(const std::vector<LinePiece>& line);

} // namespace korvane
