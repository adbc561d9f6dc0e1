// For the writers of text formats: lines that end in CR LF, with numbers that ignore the locale.
#pragma once

#include <charconv>
#include <concepts>
#include <iterator>
#include <string_view>

#include "platform/bytes.h"

namespace korvane {

class ModelText {
public:
    explicit ModelText(int decimals) : decimals_(decimals) {}

    // Of texts, whole numbers and floats.
    template <class... Pieces>
    void line(const Pieces&... pieces) {
        (add(pieces), ...);
        add("\r\n");
    }

    Bytes bytes;

private:
    void add(std::string_view text) { bytes.insert(bytes.end(), text.begin(), text.end()); }

    void add(std::integral auto number) { addNumber(number); }

    // Adding 0 takes the sign from a zero that was negated along with its axis.
    void add(float number) { addNumber(number + 0.0f, std::chars_format::fixed, decimals_); }

    void addNumber(auto... numberAndFormat) {
        char digits[64]; // the largest float has 39 before its point
        add({digits, std::to_chars(digits, std::end(digits), numberAndFormat...).ptr});
    }

    int decimals_;
};

} // namespace korvane
