// A text that is read from front to back, with the count of lines that messages name.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace korvane {

struct ScriptSource {
    // Every kind of line break, CR LF, LF or CR, becomes one LF.
    explicit ScriptSource(std::string_view written, int firstLine = 0);

    std::string text;
    size_t position = 0;
    int lineCount = 0; // number of the line at the position
};

// The next run of characters without blanks, or nothing at the end.
std::optional<std::string> scanTextSource(ScriptSource& source);

} // namespace korvane
