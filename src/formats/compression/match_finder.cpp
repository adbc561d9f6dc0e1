#include "formats/compression/match_finder.h"

namespace korvane {

MatchFinder::Memory& MatchFinder::borrowMemory(size_t size) {
    thread_local const auto memory = std::make_unique<Memory>();
    if (memory->nextStart + size > UINT32_MAX) {
        memory->newest.fill(0);
        memory->nextStart = largestWindow;
    }
    memory->nextStart += size + largestWindow;
    return *memory;
}

void MatchFinder::giveBack(Memory& memory, ByteView data) {
    constexpr size_t soonerClearedWhole = 100000;
    if (data.size() > soonerClearedWhole) {
        memory.known.fill(0);
        return;
    }
    for (size_t i = 0; i + 3 < data.size(); ++i) memory.known[tripleAt(data, i) / 64] = 0;
}

} // namespace korvane
