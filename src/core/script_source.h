// The text of a script, with the number that messages give its first line.
#pragma once

#include <string>
#include <string_view>

namespace korvane {

struct ScriptSource {
    // Every kind of line break, CR LF, LF or CR, becomes one LF.
    explicit ScriptSource(std::string_view written, int first = 0);

    std::string text;
    int firstLine = 0;
};

} // namespace korvane
