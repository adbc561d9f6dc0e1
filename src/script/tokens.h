// A script text as words, numbers, quoted texts and signs. Comments are gone: '#' to the end of
// its line, and those of C.
#pragma once

#include <string_view>
#include <vector>

#include "core/script_source.h"

namespace korvane {

struct ScriptToken {
    enum class Kind { Name, Number, Character, Text, Sign, End };

    Kind kind = Kind::End;
    std::string_view text; // as written; of a quoted text what stands between the quotes
    int line = 0;
    bool startsLine = false;
};

// The tokens point into the source. The last one is of kind End. A quote that nothing closes is a
// sign, which only matters where the text is a script.
std::vector<ScriptToken> readScriptTokens(const ScriptSource& source);

} // namespace korvane
