#include "core/text_tests.h"

#include <algorithm>

#include "core/text_scanners.h"

namespace korvane {

bool textStartsWith(std::string_view text, std::string_view pattern) {
    return text.starts_with(pattern);
}

bool containsOpenBrace(std::string_view text) { return text.find('{') != text.npos; }
bool containsCloseBrace(std::string_view text) { return text.find('}') != text.npos; }

bool checkBracketBalance(std::string_view text) {
    const auto count = [&](char c) { return std::count(text.begin(), text.end(), c); };
    return count('(') == count(')') && count('[') == count(']');
}

std::optional<std::string> readUntilSemicolon(std::string_view text, size_t& position) {
    return readUntilChar(';', text, position);
}

} // namespace korvane
