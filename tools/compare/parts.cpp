#include "parts.h"

namespace korvane {

void compareCommands(Findings&, int slice);

std::span<const Part> allParts() {
    static constexpr Part parts[] = {
        {"commands", 8, compareCommands},
    };
    return parts;
}

} // namespace korvane
