#pragma once

#include <cstdio>
#include <string>

namespace korvane {

// As printf, into a text of any length.
template <class... Values>
std::string formatted(const char* format, Values... values) {
    std::string text(size_t(std::snprintf(nullptr, 0, format, values...)), ' ');
    std::snprintf(text.data(), text.size() + 1, format, values...);
    return text;
}

} // namespace korvane
