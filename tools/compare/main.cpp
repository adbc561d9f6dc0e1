// One slice of one part, with the code that this was built with: PART SLICE FILE INPUT_FOLDER.
// Without arguments it names its parts, each after the number of its slices and of its turns.
#include <cstdlib>
#include <cstring>
#include <iostream>

#include "parts.h"
#include "platform/heap.h"

int main(int count, char** arguments) {
    using namespace korvane;
    if (count == 1)
        for (const Part& part : allParts())
            std::cout << part.slices << ' ' << part.turns << ' ' << part.name << '\n';
    if (count != 5) return count == 1 ? EXIT_SUCCESS : EXIT_FAILURE;
    keepFreedMemory();
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    setenv("LP_NUM_THREADS", "0", 1); // other slices run beside this one
    for (const Part& part : allParts()) {
        if (std::strcmp(part.name, arguments[1]) != 0) continue;
        Findings findings(arguments[3], arguments[4]);
        findings.runGuarded(part.run, std::atoi(arguments[2]));
        return EXIT_SUCCESS;
    }
    std::cerr << "there is no part " << arguments[1] << '\n';
    return EXIT_FAILURE;
}
