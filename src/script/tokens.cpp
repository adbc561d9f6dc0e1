#include "script/tokens.h"

#include <algorithm>

#include "platform/plain_text.h"

namespace korvane {
namespace {

// What editors put before a text in UTF-8, and what pages have for blanks at the start of a line.
constexpr std::string_view fileMark = "\xEF\xBB\xBF", unbreakableBlank = "\xC2\xA0";

bool isWordStart(char c) { return isLetter(c) || c == '_' || (c & 0x80); }
bool isWordPart(char c) { return isWordStart(c) || isDigit(c); }

size_t endOfNumber(std::string_view text, size_t i) {
    while (i < text.size() && (isWordPart(text[i]) || text[i] == '.')) {
        const bool exponent = text[i] == 'e' || text[i] == 'E';
        ++i;
        if (exponent && i + 1 < text.size() && (text[i] == '-' || text[i] == '+') &&
            isDigit(text[i + 1]))
            ++i;
    }
    return i;
}

// The quote that closes a character such as 'A', '\0', '\'' or ''', on the same line.
size_t endOfCharacter(std::string_view text, size_t i) {
    const std::string_view rest = text.substr(i);
    const bool lone = rest.substr(0, 3) == "'\\'" && rest.substr(3, 1) != "'";
    const size_t length = rest.find('\'', rest.substr(1, 1) == "\\" && !lone ? 3 : 2);
    const bool closed = length != rest.npos && rest.substr(0, length).find('\n') == rest.npos;
    return closed ? i + length : rest.npos;
}

size_t lengthOfSign(std::string_view text) {
    for (const std::string_view sign :
         {"==", "<=", ">=", "!=", "&&", "||", "++", "--", "+=", "-=", "*=", "/=", "%="})
        if (text.substr(0, 2) == sign) return 2;
    return 1;
}

} // namespace

std::vector<ScriptToken> readScriptTokens(const ScriptSource& source) {
    using Kind = ScriptToken::Kind;
    const std::string_view text = source.text;
    std::vector<ScriptToken> tokens;
    int line = source.firstLine;
    bool startsLine = true;
    size_t i = 0;

    const auto moveTo = [&](size_t end) {
        end = std::min(end, text.size());
        const auto breaks = std::count(text.begin() + i, text.begin() + end, '\n');
        line += static_cast<int>(breaks);
        startsLine = startsLine || breaks > 0;
        i = end;
    };
    const auto add = [&](Kind kind, size_t start, size_t length, size_t end) {
        tokens.push_back({kind, text.substr(start, length), line, startsLine});
        startsLine = false;
        moveTo(end);
    };

    while (i < text.size()) {
        const char c = text[i];
        const char next = i + 1 < text.size() ? text[i + 1] : '\0';
        if (c == ' ' || c == '\t' || c == '\n' || c == '\0') {
            moveTo(i + 1);
        } else if (text.substr(i).starts_with(unbreakableBlank)) {
            moveTo(i + unbreakableBlank.size());
        } else if (text.substr(i).starts_with(fileMark)) {
            moveTo(i + fileMark.size());
        } else if (c == '#' || (c == '/' && next == '/')) {
            moveTo(text.find('\n', i));
        } else if (c == '/' && next == '*') {
            const size_t end = text.find("*/", i + 2);
            moveTo(end == text.npos ? end : end + 2);
        } else if (c == '"') {
            const size_t end = text.find('"', i + 1);
            if (end == text.npos)
                add(Kind::Sign, i, 1, i + 1);
            else
                add(Kind::Text, i + 1, end - i - 1, end + 1);
        } else if (c == '\'') {
            const size_t end = endOfCharacter(text, i);
            if (end == text.npos)
                add(Kind::Sign, i, 1, i + 1);
            else
                add(Kind::Character, i + 1, end - i - 1, end + 1);
        } else if (isDigit(c) || (c == '.' && isDigit(next))) {
            const size_t end = endOfNumber(text, i);
            add(Kind::Number, i, end - i, end);
        } else if (isWordStart(c)) {
            const auto end = std::find_if_not(text.begin() + i, text.end(), isWordPart);
            const std::string_view word(text.begin() + i, end);
            const size_t length = std::min(word.find(unbreakableBlank), word.size());
            add(Kind::Name, i, length, i + length);
        } else {
            const size_t length = lengthOfSign(text.substr(i));
            add(Kind::Sign, i, length, i + length);
        }
    }
    tokens.push_back({Kind::End, text.substr(text.size()), line, true});
    return tokens;
}

} // namespace korvane
