#include "core/text_scanners.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace korvane {
namespace {

bool isBlank(char c) { return c == ' ' || c == '\t' || c == '\n'; }

template <class Stops>
std::optional<std::string> readPiece(std::string_view text, size_t& position, Stops stops) {
    if (position >= text.size()) return std::nullopt;
    size_t end = position;
    while (end < text.size() && !stops(text[end])) ++end;
    std::string piece(text.substr(position, end - position));
    position = std::min(end + 1, text.size());
    return piece;
}

std::optional<std::string> extractBetween(char open, char close, std::string_view text) {
    const size_t start = text.find(open);
    if (start == text.npos) return std::nullopt;
    int depth = 1;
    for (size_t i = start + 1; i < text.size(); ++i) {
        if (text[i] == open) ++depth;
        if (text[i] == close && --depth == 0)
            return std::string(text.substr(start + 1, i - start - 1));
    }
    return std::nullopt;
}

std::string without(std::string text, std::string_view characters) {
    const auto unwanted = [&](char c) { return characters.find(c) != characters.npos; };
    text.erase(std::remove_if(text.begin(), text.end(), unwanted), text.end());
    return text;
}

template <class Number>
std::optional<Number> scanNumber(std::string_view text) {
    const size_t start = text.find_first_not_of(" \t\r\n");
    if (start == text.npos) return std::nullopt;
    text.remove_prefix(start);
    if (text.size() > 1 && text[0] == '+' && text[1] != '-') text.remove_prefix(1);
    Number number = 0;
    const auto read = std::from_chars(text.data(), text.data() + text.size(), number);
    if (read.ec != std::errc()) return std::nullopt;
    return number;
}

} // namespace

bool containsSubstring(std::string_view text, std::string_view word) {
    return text.find(word) != text.npos;
}

bool isDigitString(std::string_view text) {
    return text.find_first_not_of("0123456789") == text.npos;
}

bool isWrappedInParentheses(std::string_view text) {
    if (text.empty() || text[0] != '(') return false;
    int depth = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '(') ++depth;
        if (text[i] == ')' && --depth == 0) return i + 1 == text.size();
    }
    return true;
}

std::string stripAllWhitespace(std::string text) { return without(std::move(text), " \t\r\n"); }
std::string withCarriageReturns(std::string_view text) {
    std::string result;
    for (const char character : text) {
        if (character == '\n') result += '\r';
        result += character;
    }
    return result;
}

std::string stripTabsAndLineBreaks(std::string text) { return without(std::move(text), "\t\r\n"); }

std::optional<std::string> readNextWord(std::string_view text, size_t& position) {
    if (position >= text.size()) return std::nullopt;
    while (position < text.size() && isBlank(text[position])) ++position;
    if (position == text.size()) return std::string();
    return readPiece(text, position, isBlank);
}

std::optional<std::string> readTextLine(std::string_view text, size_t& position) {
    return readUntilChar('\n', text, position);
}

std::optional<std::string> readUntilChar(char stop, std::string_view text, size_t& position) {
    return readPiece(text, position, [=](char c) { return c == stop; });
}

std::optional<std::string> readUntilCharOutsideParens(char stop, std::string_view text,
                                                      size_t& position) {
    int depth = 0;
    return readPiece(text, position, [&](char c) {
        if (c == stop && depth <= 0) return true;
        depth += (c == '(') - (c == ')');
        return false;
    });
}

std::optional<std::string> extractParenthesized(std::string_view text) {
    return extractBetween('(', ')', text);
}

std::optional<std::string> extractBracketed(std::string_view text) {
    return extractBetween('[', ']', text);
}

std::optional<int32_t> scanInt(std::string_view text) { return scanNumber<int32_t>(text); }

std::optional<float> scanFloat(std::string_view text) {
    if (const auto number = scanNumber<float>(text))
        return std::isfinite(*number) ? number : std::nullopt;
    // Programs that write doubles leave numbers such as 1e-60 where they mean 0.
    const auto wide = scanNumber<double>(text);
    return wide && std::abs(*wide) < 1 ? std::optional(0.0f) : std::nullopt;
}

std::array<float, 4> readCommaSeparatedFloats(std::string_view text) {
    std::array<float, 4> values{};
    size_t position = 0;
    for (float& value : values)
        if (const auto piece = readUntilChar(',', text, position))
            value = scanFloat(*piece).value_or(0.0f);
    return values;
}

} // namespace korvane
