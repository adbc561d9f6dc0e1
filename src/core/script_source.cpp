#include "core/script_source.h"

#include <algorithm>

namespace korvane {

ScriptSource::ScriptSource(std::string_view written, int firstLine) : lineCount(firstLine) {
    text.reserve(written.size());
    for (size_t i = 0; i < written.size(); ++i) {
        const bool isBreak = written[i] == '\r';
        text += isBreak ? '\n' : written[i];
        if (isBreak && i + 1 < written.size() && written[i + 1] == '\n') ++i;
    }
}

std::optional<std::string> scanTextSource(ScriptSource& source) {
    constexpr const char* blanks = " \t\n";
    const std::string& text = source.text;
    for (; source.position < text.size(); ++source.position) {
        const char c = text[source.position];
        if (c == '\n')
            ++source.lineCount;
        else if (c != ' ' && c != '\t')
            break;
    }
    if (source.position == text.size()) return std::nullopt;
    const size_t end = std::min(text.find_first_of(blanks, source.position), text.size());
    std::string word = text.substr(source.position, end - source.position);
    source.position = end;
    return word;
}

} // namespace korvane
