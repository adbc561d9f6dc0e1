// What is typed in an open dialog is not to wait for its end to be backed up.
#pragma once

#include <chrono>
#include <string>
#include <utility>

namespace korvane {

class TypingPause {
public:
    // For each tick of the dialog. True once after each change, when nothing more has followed.
    bool begins(std::string typed) {
        constexpr auto pause = std::chrono::seconds(2);
        const auto now = std::chrono::steady_clock::now();
        if (typed != typed_) {
            typed_ = std::move(typed);
            typedAt_ = now;
            isTyping_ = true;
        }
        return now - typedAt_ >= pause && std::exchange(isTyping_, false);
    }

private:
    std::string typed_;
    std::chrono::steady_clock::time_point typedAt_;
    bool isTyping_ = false;
};

} // namespace korvane
