#include "editing/script_numbers.h"

#include <algorithm>
#include <cctype>
#include <string_view>

namespace korvane {
namespace {

bool isPartOfWord(char letter) {
    return std::isalnum(static_cast<unsigned char>(letter)) || letter == '_' || letter == '.';
}

bool namesNumber(std::string_view script, const std::string& number) {
    for (size_t at = 0; (at = script.find(number, at)) != script.npos; at += number.size()) {
        const size_t end = at + number.size();
        const bool begins = at == 0 || !isPartOfWord(script[at - 1]);
        if (begins && (end == script.size() || !isPartOfWord(script[end]))) return true;
    }
    return false;
}

} // namespace

ScriptNumbers::ScriptNumbers(const ObjectList& list) : list_(list) {
    for (const auto& object : list) before_.push_back(object.get());
}

std::string ScriptNumbers::changes() const {
    for (size_t i = 0; i < list_.size(); ++i) {
        if (before_[i] == list_[i].get()) continue;
        const auto place = std::ranges::find(before_, list_[i].get());
        const std::string old = std::to_string(place - before_.begin());
        if (namesNumber(theScene.sceneScript, old))
            return "Object " + old + " is now number " + std::to_string(i) +
                   ": look where the script names it.";
    }
    return {};
}

} // namespace korvane
