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

    // About a piece of script text. An error refuses the script, a warning does not and is only
    // kept where there are no errors.
    void reportScriptMessage(int line, std::string_view text, std::string_view message);
    void warning(int line, std::string_view text, std::string_view message);

    bool refused() const { return refused_; }
    std::vector<std::string> take(); // by line

private:
    void add(ScriptFault fault);

    std::vector<std::pair<int, std::string>> messages_;
    int lastLine_ = std::numeric_limits<int>::max();
    std::optional<ScriptFault> cause_;
    bool refused_ = false;
};

} // namespace korvane
