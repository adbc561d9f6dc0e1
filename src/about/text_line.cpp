#include "about/text_line.h"

#include <algorithm>

#include "about/text_run.h"
#include "platform/plain_text.h"

namespace korvane {

namespace {

constexpr int wordGap = 10;

bool endsWord(char letter) {
    return std::string_view(" ,_*/+-|;()!.=:").find(letter) != std::string_view::npos;
}

bool isHyphen(std::string_view text, size_t i) {
    return text[i] == '-' && i > 0 && i + 1 < text.size() && isLetter(text[i - 1]) &&
           isLetter(text[i + 1]);
}

// How many signs the text begins with, when no word follows them at once.
size_t closingSigns(std::string_view text) {
    const size_t end = std::min(text.find(' '), text.size());
    const auto isSign = [](char letter) {
        return endsWord(letter) ? letter != '('
                                : std::string_view("?]}\"'").find(letter) != std::string_view::npos;
    };
    return std::all_of(text.begin(), text.begin() + end, isSign) ? end : 0;
}

int ascentOf(const std::vector<LinePiece>& line) {
    int ascent = 0;
    for (const LinePiece& piece : line) ascent = std::max(ascent, piece.ascent);
    return ascent;
}

} // namespace

LinePiece makeLinePiece(const FontItem& font, std::string_view text, PageColour colour) {
    const RunMeasure run = measureTextRun(font, text);
    LinePiece piece{};
    piece.text = text;
    piece.font = &font;
    piece.colour = colour;
    piece.width = run.width();
    piece.height = run.height();
    piece.ascent = run.ascent();
    return piece;
}

size_t fittingLetters(const FontItem& font, std::string_view text, int room, int margin,
                      bool lineIsEmpty) {
    RunMeasure run(font);
    const size_t closing = lineIsEmpty ? 0 : closingSigns(text);
    size_t words = closing, signs = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        run.add(text[i]);
        if (run.width() >= room + (i < closing ? margin : 0)) {
            if (text[i] == ' ' || i < closing) return i;
            if (words > 0 || !lineIsEmpty) return words;
            return std::max<size_t>(signs > 0 ? signs : i, 1);
        }
        if (text[i] == ' ' || isHyphen(text, i)) words = i + 1;
        if (endsWord(text[i])) signs = i + 1;
    }
    return text.size();
}

int gapBetween(std::string_view before, std::string_view after) {
    const auto isPartOfWord = [](char letter) { return !endsWord(letter); };
    return isPartOfWord(before.back()) && isPartOfWord(after.front()) ? wordGap : 0;
}

void alignPieces(std::vector<LinePiece>& line, int centre) {
    const int ascent = ascentOf(line);
    for (LinePiece& piece : line) piece.y += ascent - piece.ascent;

    const auto isCentred = [](const LinePiece& piece) { return piece.centred; };
    if (std::none_of(line.begin(), line.end(), isCentred)) return;
    const int left = line.front().x, right = line.back().x + line.back().width;
    const int shift = (centre - (right - left)) / 2 - left;
    for (LinePiece& piece : line) piece.x += shift;
}

int heightOf(const std::vector<LinePiece>& line) {
    const int ascent = ascentOf(line);
    int height = 0;
    for (const LinePiece& piece : line)
        height = std::max(height, ascent - piece.ascent + piece.height);
    return height;
}

} // namespace korvane
