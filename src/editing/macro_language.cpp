#include "editing/macro_language.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <map>
#include <utility>

#include "core/text_scanners.h"
#include "editing/bank_commands.h"
#include "editing/boolean_commands.h"
#include "editing/conversion_commands.h"
#include "editing/create_primitives.h"
#include "editing/delete_commands.h"
#include "editing/derived_objects.h"
#include "editing/edit_objects.h"
#include "editing/face_commands.h"
#include "editing/fuse_commands.h"
#include "editing/journal.h"
#include "editing/mapping_commands.h"
#include "editing/mesh_commands.h"
#include "editing/model_import.h"
#include "editing/object_attributes.h"
#include "editing/object_kind_commands.h"
#include "editing/pivot_commands.h"
#include "editing/selection_words.h"
#include "editing/surface_commands.h"
#include "editing/transform_commands.h"
#include "editing/undo.h"
#include "platform/plain_text.h"

namespace korvane {
namespace {

// In the order of the alphabet.
constexpr MacroWords (*families[])() = {
    attributeWords,  bankWords,  booleanWords,   conversionWords, creationWords,  deleteWords,
    duplicateWords,  faceWords,  fuseWords,      importWords,     mappingWords,   meshWords,
    objectKindWords, pivotWords, selectionWords, surfaceWords,    transformWords,
};

constexpr size_t longestKey = 3;

const std::map<std::string, MacroFunction>& wordTable() {
    static const auto table = [] {
        std::map<std::string, MacroFunction> words;
        for (const auto family : families)
            for (MacroWord& word : family()) words.emplace(word.key, std::move(word.run));
        return words;
    }();
    return table;
}

struct FoundWord {
    const MacroFunction* run = nullptr; // null: there is none
    size_t length = 0;                  // tokens of its key
};

FoundWord findWord(const std::vector<std::string>& tokens) {
    for (size_t length = std::min(tokens.size(), longestKey); length > 0; --length) {
        std::string key = tokens[0];
        for (size_t i = 1; i < length; ++i) key += ' ' + tokens[i];
        if (const auto word = wordTable().find(key); word != wordTable().end())
            return {&word->second, length};
    }
    return {};
}

// What follows it is not where its word looks for it.
bool hasEmptyToken(std::string_view line) {
    const std::vector<std::string> tokens = tokenizeCommandLine(line);
    const auto last = std::ranges::find_if(tokens.rbegin(), tokens.rend(),
                                           [](const auto& token) { return !token.empty(); });
    return std::find(last, tokens.rend(), "") != tokens.rend();
}

template <class Number>
std::optional<Number> noteMisread(const MacroArguments& arguments, size_t i,
                                  std::optional<Number> number) {
    if (!number) return number;
    const std::string_view text = arguments.text(i), digits = text.substr(text.starts_with('+'));
    double whole = 0;
    const auto read = std::from_chars(digits.data(), digits.data() + digits.size(), whole);
    if (read.ptr != digits.data() + digits.size() ||
        std::abs(whole - double(*number)) > 1e-6 * std::max(1.0, std::abs(whole)))
        arguments.misread = text;
    return number;
}

template <class Number>
MacroFunction withNumber(std::optional<Number> (MacroArguments::*read)(size_t) const,
                         std::function<Result<void>(Number)> function) {
    return [=](const MacroArguments& arguments) {
        const std::optional<Number> number = (arguments.*read)(0);
        return number ? function(*number) : notDone();
    };
}

} // namespace

std::string_view MacroArguments::text(size_t i) const {
    return i < tokens.size() ? tokens[i] : std::string_view();
}

std::optional<int> MacroArguments::integer(size_t i) const {
    return noteMisread(*this, i, scanInt(text(i)));
}
std::optional<float> MacroArguments::real(size_t i) const {
    return noteMisread(*this, i, scanFloat(text(i)));
}

std::optional<std::string> MacroArguments::parenthesized(size_t i) const {
    return extractParenthesized(text(i));
}

std::optional<std::vector<int>> MacroArguments::integersFrom(size_t first) const {
    std::vector<int> numbers;
    for (size_t i = first; i < tokens.size(); ++i) {
        const auto number = integer(i);
        if (!number) return std::nullopt;
        numbers.push_back(*number);
    }
    return numbers;
}

MacroFunction withoutArguments(std::function<Result<void>()> function) {
    return [=](const MacroArguments&) { return function(); };
}

MacroFunction withInteger(std::function<Result<void>(int)> function) {
    return withNumber(&MacroArguments::integer, std::move(function));
}

MacroFunction withReal(std::function<Result<void>(float)> function) {
    return withNumber(&MacroArguments::real, std::move(function));
}

std::vector<std::string> tokenizeCommandLine(std::string_view line) {
    const std::string stripped = stripTabsAndLineBreaks(std::string(line));
    std::vector<std::string> tokens;
    size_t position = 0;
    while (auto token = readUntilCharOutsideParens(' ', stripped, position))
        tokens.push_back(std::move(*token));
    return tokens;
}

bool isMacroLine(std::string_view line) { return findWord(tokenizeCommandLine(line)).run; }

Result<void> executeMacroLine(std::string_view line) {
    const std::vector<std::string> tokens = tokenizeCommandLine(line);
    const FoundWord word = findWord(tokens);
    if (!word.run) return refused("no such word");
    const MacroArguments arguments{std::span(tokens).subspan(word.length)};
    const Result<void> done =
        runUnrecorded([&] { return runUndoable("macro", [&] { return (*word.run)(arguments); }); });
    takeRemarks();
    if (!arguments.misread.empty())
        notePartialRefusal("of the number " + arguments.misread + " only the beginning counts");
    if (done || !done.reason().empty()) return done;
    return refused("a number is missing, or there is nothing to work on");
}

void MacroFaults::run(const std::string& place, const std::string& line) {
    const std::string text = stripTabsAndLineBreaks(line);
    if (text.find_first_not_of(' ') == text.npos) return;
    const Result<void> done = executeMacroLine(line);
    const std::string partial = takePartialRefusal();
    const bool split = hasEmptyToken(text);
    if (done && partial.empty() && !split) return;
    std::string fault = place + ", \"" + text + "\"";
    if (!done)
        fault += ", did nothing: " + done.reason();
    else if (!partial.empty())
        fault += ", was done in part: " + partial;
    if (split) fault += ". Two blanks in a row part it in the wrong place";
    if (told_.insert(fault).second) faults_.push_back(std::move(fault)); // else it is in a loop
}

std::string MacroFaults::text(size_t most) const {
    std::string lines = joinTexts(std::span(faults_).first(std::min(most, faults_.size())));
    if (faults_.size() > most) lines += "\nand " + std::to_string(faults_.size() - most) + " more";
    return lines;
}

} // namespace korvane
