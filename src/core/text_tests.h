// Small questions to a text, and a reader, beside those of text_scanners.h.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace korvane {

bool textStartsWith(std::string_view text, std::string_view pattern);
bool containsOpenBrace(std::string_view text);
bool containsCloseBrace(std::string_view text);

// As many '(' as ')' and as many '[' as ']', in whatever order.
bool checkBracketBalance(std::string_view text);

// As readUntilChar.
std::optional<std::string> readUntilSemicolon(std::string_view text, size_t& position);

} // namespace korvane
