#include "platform/windows1252.h"

#include <algorithm>
#include <iterator>

#include "platform/screen_text.h"

namespace korvane {
namespace {

// 0x80 to 0x9F; everywhere else the two alphabets agree. Five places are unused and stand for
// themselves.
constexpr char32_t upperRows[32] = {0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                    0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x008D, 0x017D, 0x008F,
                                    0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                    0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

} // namespace

char32_t fromWindows1252(uint8_t letter) {
    return letter >= 0x80 && letter < 0xA0 ? upperRows[letter - 0x80] : letter;
}

uint8_t toWindows1252(char32_t character) {
    if (character < 0x80 || (character >= 0xA0 && character < 0x100)) return uint8_t(character);
    const auto* place = std::find(std::begin(upperRows), std::end(upperRows), character);
    return place == std::end(upperRows) ? '?' : uint8_t(0x80 + (place - upperRows));
}

std::string fileNameOfText(std::string_view text) {
    std::string name;
    for (const char letter : text) {
        const char32_t code = fromWindows1252(uint8_t(letter));
        const auto following = [code](int shift) { return char(0x80 | (code >> shift & 0x3F)); };
        if (code < 0x80)
            name += letter;
        else if (code < 0x800)
            name += {char(0xC0 | code >> 6), following(0)};
        else
            name += {char(0xE0 | code >> 12), following(6), following(0)};
    }
    return name;
}

std::string windows1252Of(const std::string& text) { return innerText(screenText(text)); }
std::string utf8Of(const std::string& text) { return screenText(text).toStdString(); }

} // namespace korvane
