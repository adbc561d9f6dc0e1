#include "parts.h"

namespace korvane {

void compareSolids(Findings&, int slice);
void compareCommands(Findings&, int slice);
void compareFlatten(Findings&, int slice);
void compareJoins(Findings&, int slice);
void compareWords(Findings&, int slice);

std::span<const Part> allParts() {
    static constexpr Part parts[] = {
        {"commands", 8, compareCommands}, {"words", 4, compareWords},
        {"flatten", 1, compareFlatten},   {"joins", 4, compareJoins},
        {"solids", 8, compareSolids},
    };
    return parts;
}

} // namespace korvane
