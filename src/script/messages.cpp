#include "script/messages.h"

namespace korvane {
namespace {

constexpr size_t maxMessages = 100;
constexpr size_t maxQuotedText = 160;

} // namespace

void ScriptMessages::error(int line, std::string_view text, std::string_view message) {
    refused_ = true;
    add(line, text, message);
}

void ScriptMessages::warning(int line, std::string_view text, std::string_view message) {
    add(line, text, message);
}

void ScriptMessages::add(int line, std::string_view text, std::string_view message) {
    if (lines_.size() == maxMessages) return;
    std::string quoted;
    for (const char c : text.substr(0, maxQuotedText))
        if (c != '\n' && c != '\r') quoted += c == '\t' ? ' ' : c;
    lines_.push_back("In line " + std::to_string(line) + ", \"" + quoted + "\" -> " +
                     std::string(message));
}

} // namespace korvane
