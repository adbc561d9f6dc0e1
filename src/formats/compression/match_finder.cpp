#include "formats/compression/match_finder.h"

namespace korvane {

MatchFinder::Memory& MatchFinder::memoryOfThread() {
    thread_local const auto memory = std::make_unique<Memory>();
    return *memory;
}

MatchFinder::MatchFinder(ByteView data, uint32_t window)
    : memory_(memoryOfThread()), data_(data.data()), size_(data.size()), window_(window) {
    if (memory_.nextStart == 0 || size_ > UINT32_MAX - largestWindow - memory_.nextStart) {
        memory_.newest.fill(0);
        memory_.nextStart = largestWindow;
    }
    start_ = memory_.nextStart;
    memory_.nextStart += static_cast<uint32_t>(size_) + largestWindow;
}

MatchFinder::~MatchFinder() {
    constexpr size_t soonerClearedWhole = 100000;
    if (size_ > soonerClearedWhole) {
        memory_.known.fill(0);
        return;
    }
    for (size_t i = 0; i + 3 < size_; ++i) memory_.known[triple(i) / 64] = 0;
}

} // namespace korvane
