#include "script/messages.h"

#include <algorithm>

namespace korvane {
namespace {

constexpr size_t maxMessages = 100;
constexpr size_t maxQuotedText = 160;

} // namespace

void ScriptMessages::reportScriptMessage(int line, std::string_view text,
                                         std::string_view message) {
    add(entryOf({line, text, message}), errors_);
}

void ScriptMessages::warning(int line, std::string_view text, std::string_view message) {
    add(entryOf({line, text, message}), warnings_);
}

std::string ScriptMessages::firstError() const {
    const auto byLine = [](const Entry& a, const Entry& b) { return a.first < b.first; };
    return refused() ? std::ranges::min_element(errors_, byLine)->second : "";
}

std::vector<std::string> ScriptMessages::take() {
    Entries all = std::move(errors_);
    for (Entry& entry : warnings_) add(std::move(entry), all);
    std::stable_sort(all.begin(), all.end(),
                     [](const auto& a, const auto& b) { return a.first < b.first; });
    std::vector<std::string> texts;
    for (auto& [line, text] : all) texts.push_back(std::move(text));
    return texts;
}

ScriptMessages::Entry ScriptMessages::entryOf(ScriptFault fault) const {
    if (fault.line > lastLine_) {
        fault.line = lastLine_;
        if (cause_) fault = *cause_;
    }
    std::string quoted;
    for (const char c : fault.text.substr(0, maxQuotedText))
        if (c != '\n' && c != '\r') quoted += c == '\t' ? ' ' : c;
    return {fault.line, "In line " + std::to_string(fault.line) + ", \"" + quoted + "\" -> " +
                            std::string(fault.message)};
}

void ScriptMessages::add(Entry entry, Entries& entries) {
    // Some code is written twice, for int and for float.
    if (entries.size() < maxMessages && std::ranges::find(entries, entry) == entries.end())
        entries.push_back(std::move(entry));
}

} // namespace korvane
