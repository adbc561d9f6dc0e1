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
    add({line, text, message});
}

void ScriptMessages::warning(int line, std::string_view text, std::string_view message) {
    if (!refused_) add({line, text, message});
}

std::vector<std::string> ScriptMessages::take() {
    std::stable_sort(messages_.begin(), messages_.end(),
                     [](const auto& a, const auto& b) { return a.first < b.first; });
    std::vector<std::string> texts;
    for (auto& [line, text] : messages_) texts.push_back(std::move(text));
    return texts;
}

void ScriptMessages::add(ScriptFault fault) {
    if (messages_.size() == maxMessages) return;
    if (fault.line > lastLine_) {
        fault.line = lastLine_;
        if (cause_) fault = *cause_;
    }
    std::string quoted;
    for (const char c : fault.text.substr(0, maxQuotedText))
        if (c != '\n' && c != '\r') quoted += c == '\t' ? ' ' : c;
    std::pair entry(fault.line, "In line " + std::to_string(fault.line) + ", \"" + quoted +
                                    "\" -> " + std::string(fault.message));
    // Some code is written twice, for int and for float.
    if (std::ranges::find(messages_, entry) == messages_.end())
        messages_.push_back(std::move(entry));
}

} // namespace korvane
