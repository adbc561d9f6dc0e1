#include "about/page_text.h"

#include <algorithm>

namespace korvane {

int hexDigit(char c) {
    if (isDigit(c)) return c - '0';
    c = upperCase(c);
    return c >= 'A' && c <= 'F' ? c - 'A' + 10 : -1;
}

std::optional<PageColour> parseColourValue(std::string_view value) {
    static constexpr struct {
        std::string_view name;
        PageColour colour;
    } names[] = {{"black", {0, 0, 0}},  {"white", {255, 255, 255}}, {"yellow", {255, 255, 0}},
                 {"blue", {0, 0, 255}}, {"red", {255, 0, 0}},       {"green", {0, 255, 0}}};
    for (const auto& known : names)
        if (value == known.name) return known.colour;

    if (value.size() < 2 || value[0] != '#' || hexDigit(value[1]) < 0) return std::nullopt;
    uint32_t number = 0;
    for (size_t i = 1; i < value.size() && hexDigit(value[i]) >= 0; ++i)
        number = number << 4 | uint32_t(hexDigit(value[i]));
    if (value.size() >= 6)
        return PageColour{uint8_t(number >> 16), uint8_t(number >> 8), uint8_t(number)};
    return PageColour{uint8_t((number >> 8 & 15) * 17), uint8_t((number >> 4 & 15) * 17),
                      uint8_t((number & 15) * 17)};
}

int parseSmallNumber(std::string_view digits) {
    int number = 0;
    for (const char c : digits) {
        if (c < '0' || c > '9') break;
        number = std::min(number * 10 + (c - '0'), 9999);
    }
    return number;
}

} // namespace korvane
