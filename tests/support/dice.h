// Choices that follow from a seed alone, with every compiler and library.
#pragma once

#include <algorithm>
#include <initializer_list>
#include <iterator>
#include <random>

namespace korvane {

class Dice {
public:
    explicit Dice(unsigned seed) : engine_(seed) {}

    int below(size_t count) { return count ? int(engine_() % count) : 0; }
    int between(int low, int high) { return low + below(size_t(high - low) + 1); }
    bool oneIn(int cases) { return below(size_t(cases)) == 0; }

    template <class List>
    const auto& pick(const List& list) {
        return list[size_t(below(std::size(list)))];
    }

    template <class Value>
    Value pick(std::initializer_list<Value> list) {
        return list.begin()[below(list.size())];
    }

    template <class List>
    void shuffle(List& list) {
        for (size_t left = list.size(); left > 1; --left)
            std::swap(list[left - 1], list[size_t(below(left))]);
    }

private:
    std::mt19937 engine_;
};

} // namespace korvane
