// The parts of the comparison. A new one is a function in a file of its own, and a row in
// parts.cpp.
#pragma once

#include <span>

#include "findings.h"

namespace korvane {

// Each slice of a part runs in a process of its own, with random input of its own, so that a part
// makes use of all cores. What a part takes in hand must not depend on the code that it looks at:
// random numbers come from `Dice`, scenes from files or from plain meshes.
struct Part {
    const char* name; // as ./compare.sh takes it
    int slices;
    void (*run)(Findings&, int slice);
    int turns = 1; // more of them measure time: the code of both sides runs in turn
};

std::span<const Part> allParts();

// Their slices take every so manieth piece of work.
constexpr int movieSlices = 4, speedSlices = 4;

} // namespace korvane
