// The letters of 8-bit text. Only A to Z count as letters and fold, whatever the user's locale
// says.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "platform/bytes.h"

namespace korvane {

constexpr bool isDigit(char c) { return c >= '0' && c <= '9'; }
constexpr bool isLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
constexpr bool isWhitespace(char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; }

constexpr char lowerCase(char c) { return c >= 'A' && c <= 'Z' ? char(c + ('a' - 'A')) : c; }
constexpr char upperCase(char c) { return c >= 'a' && c <= 'z' ? char(c - ('a' - 'A')) : c; }

inline std::string convertToUpperCase(std::string text) {
    for (char& c : text) c = upperCase(c);
    return text;
}

inline bool sameIgnoringCase(std::string_view a, std::string_view b) {
    return std::ranges::equal(a, b, {}, lowerCase, lowerCase);
}

// For the texts that translators write: 'word', and r3. The first is no function, because the
// standard library has one of that name, which would be found for a std::string.
inline constexpr auto quoted = [](std::string_view word) {
    return std::string("'").append(word).append("'");
};
inline std::string numbered(std::string_view word, int number) {
    return std::string(word).append(std::to_string(number));
}

// For messages, a line each unless another separator is given.
inline std::string joinTexts(std::span<const std::string> texts,
                             std::string_view separator = "\n") {
    std::string joined;
    for (const std::string& text : texts) {
        if (!joined.empty()) joined += separator;
        joined += text;
    }
    return joined;
}

// The same memory, seen the other way.
inline std::string_view textOfBytes(ByteView bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}
inline ByteView bytesOfText(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

} // namespace korvane
