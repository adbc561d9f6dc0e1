// The macro language: one command a line, its key of up to three words first, then its arguments.
// The journal is written in it, and panel scripts build objects with it.
//
// A family of commands keeps its words beside its functions, and is named in macro_language.cpp:
//
//     MacroWords purifyWords() {
//         return {{"OPTIMIZE", withoutArguments(optimizeCurrentObject)},
//                 {"OEF", withInteger(purifyCurrentObject)}};
//     }
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_set>
#include <vector>

#include "platform/result.h"

namespace korvane {

// The tokens behind the key, from 0. What is missing or cannot be read gives nothing.
struct MacroArguments {
    std::span<const std::string> tokens;

    std::string_view text(size_t i) const;
    std::optional<int> integer(size_t i) const;
    std::optional<float> real(size_t i) const; // finite
    std::optional<std::string> parenthesized(size_t i) const;
    std::optional<std::vector<int>> integersFrom(size_t first) const;

    mutable std::string misread{}; // a number whose end was left out, such as 22.5 for a whole one
};

// Opens no dialog and reads no key. What it records in the journal is dropped, so it may call the
// very function that the menu calls.
using MacroFunction = std::function<Result<void>(const MacroArguments&)>;

struct MacroWord {
    std::string key; // the longest one that a line begins with is taken
    MacroFunction run;
};
using MacroWords = std::vector<MacroWord>;

MacroFunction withoutArguments(std::function<Result<void>()> function);
MacroFunction withInteger(std::function<Result<void>(int)> function);
MacroFunction withReal(std::function<Result<void>(float)> function);

// Each blank outside parentheses ends a token, so two in a row give an empty one.
std::vector<std::string> tokenizeCommandLine(std::string_view line);

// Whether a line begins with one of the keys.
bool isMacroLine(std::string_view line);

// Refused, with a reason, when the line is no command or did nothing. It tells no user. What it did
// in part only is in `takePartialRefusal`.
Result<void> executeMacroLine(std::string_view line);

// For whoever runs many lines, to tell the user once.
class MacroFaults {
public:
    // The place is for the user: "Line 3".
    void run(const std::string& place, const std::string& line);

    // A fault a line, and how many more there are; empty without any.
    std::string text(size_t most = 200) const;

private:
    std::vector<std::string> faults_;
    std::unordered_set<std::string> told_;
};

} // namespace korvane
