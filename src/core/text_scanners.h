// The scanners that every text format of the system is read with: settings, property texts,
// macro lines, effect and generation scripts. Texts are 8-bit, the locale never matters.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/plain_text.h"

namespace korvane {

bool containsSubstring(std::string_view text, std::string_view word);
bool isDigitString(std::string_view text);

// The parenthesis that opens the text closes at its last character, or never.
bool isWrappedInParentheses(std::string_view text);

std::string stripAllWhitespace(std::string text);
std::string stripTabsAndLineBreaks(std::string text);
std::string withCarriageReturns(std::string_view text); // one before every line feed

// Each reader returns the piece at the position and moves behind the delimiter that ended it.
// Nothing is returned only at the end of the text: an empty piece is a piece.
std::optional<std::string> readNextWord(std::string_view text, size_t& position);
std::optional<std::string> readTextLine(std::string_view text, size_t& position); // keeps a CR
std::optional<std::string> readUntilChar(char stop, std::string_view text, size_t& position);
std::optional<std::string> readUntilCharOutsideParens(char stop, std::string_view text,
                                                      size_t& position);

// What stands between the first opening bracket and the one that closes it.
std::optional<std::string> extractParenthesized(std::string_view text);
std::optional<std::string> extractBracketed(std::string_view text);

// The number that a text begins with; blanks and a '+' may stand before it, anything after it.
std::optional<int32_t> scanInt(std::string_view text);
std::optional<float> scanFloat(std::string_view text);

// Up to four numbers; what is missing or no number is 0.
std::array<float, 4> readCommaSeparatedFloats(std::string_view text);

} // namespace korvane
