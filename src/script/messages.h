// The messages of one compile, in the form in which the user reads them.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace korvane {

class ScriptMessages {
public:
    // About a piece of script text. An error refuses the script, a warning does not and is only
    // kept where there are no errors.
    void reportScriptMessage(int line, std::string_view text, std::string_view message);
    void warning(int line, std::string_view text, std::string_view message);

    bool refused() const { return refused_; }
    std::vector<std::string> take(); // by line

private:
    void add(int line, std::string_view text, std::string_view message);

    std::vector<std::pair<int, std::string>> messages_;
    bool refused_ = false;
};

} // namespace korvane
