// The messages of one compile, in the form in which the user reads them.
#pragma once

#include <limits>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace korvane {

struct ScriptFault {
    int line;
    std::string_view text; // of the script
    std::string_view message;
};

class ScriptMessages {
public:
    // The script is followed by code that its author does not see. What goes wrong only there has
    // its cause in the script: in `cause`, else in its last line.
    void endScriptAt(int lastLine, std::optional<ScriptFault> cause) {
        lastLine_ = lastLine;
        cause_ = cause;
    }

    // About a piece of script text. An error refuses the script, a warning does not.
    void reportScriptMessage(int line, std::string_view text, std::string_view message);
    void warning(int line, std::string_view text, std::string_view message);

    bool refused() const { return !errors_.empty(); }
    std::string firstError() const;  // by line
    std::vector<std::string> take(); // by line

private:
    using Entry = std::pair<int, std::string>; // line and message
    using Entries = std::vector<Entry>;
    Entry entryOf(ScriptFault fault) const;
    static void add(Entry entry, Entries& entries);

    Entries errors_, warnings_;
    int lastLine_ = std::numeric_limits<int>::max();
    std::optional<ScriptFault> cause_;
};

} // namespace korvane
