#include "script/messages.h"

#include <algorithm>

namespace korvane {
namespace {

constexpr size_t maxMessages = 100;
constexpr size_t maxQuotedText = 160;

} // namespace

void ScriptMessages::reportScriptMessage(int line, std::string_view text,
                                         std::string_view message) {
    if (!refused_) messages_.clear();
    refused_ = true;
    add(line, text, message);
}

void ScriptMessages::warning(int line, std::string_view text, std::string_view message) {
    if (!refused_) add(line, text, message);
}

std::vector<std::string> ScriptMessages::take() {
    std::stable_sort(messages_.begin(), messages_.end(),
                     [](const auto& a, const auto& b) { return a.first < b.first; });
    std::vector<std::string> texts;
    for (auto& [line, text] : messages_) texts.push_back(std::move(text));
    return texts;
}

void ScriptMessages::add(int line, std::string_view text, std::string_view message) {
    if (messages_.size() == maxMessages) return;
    std::string quoted;
    for (const char c : text.substr(0, maxQuotedText))
        if (c != '\n' && c != '\r') quoted += c == '\t' ? ' ' : c;
    messages_.emplace_back(line, "In line " + std::to_string(line) + ", \"" + quoted + "\" -> " +
                                     std::string(message));
}

} // namespace korvane
