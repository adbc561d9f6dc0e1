#include "formats/compression/code_lengths.h"

#include <algorithm>
#include <array>
#include <bit>

namespace korvane {
namespace {

constexpr size_t mostSymbols = 286;

// The frequency above 16 bits of the symbol.
using CountedSymbol = uint32_t;
constexpr uint32_t frequencyOf(CountedSymbol symbol) { return symbol >> 16; }

// Largest first. The order of equal frequencies is part of the output, and it is the one that
// an exchange sort leaves; no library sort gives it. Each pass carries the largest symbol so
// far along and drops it where it finds a larger one, without a branch to guess.
void sortByFrequency(std::span<CountedSymbol> symbols) {
    for (size_t i = 0; i + 1 < symbols.size(); ++i) {
        CountedSymbol carried = symbols[i];
        for (size_t j = i + 1; j < symbols.size(); ++j) {
            const CountedSymbol found = symbols[j];
            const uint32_t exchange = -uint32_t{found > (carried | 0xFFFF)} & (carried ^ found);
            symbols[j] = found ^ exchange;
            carried ^= exchange;
        }
        symbols[i] = carried;
    }
}

// Looks for the cheapest way to share the lengths out over the sorted symbols. It goes down
// the code tree, where `slots` is the number of free nodes at a depth, and lets the remaining
// symbols end on the next two to four levels. Among equally cheap ways the first one counts.
class LengthSearch {
public:
    using Counts = std::array<uint8_t, 18>; // symbols of each length

    explicit LengthSearch(std::span<const CountedSymbol> symbols)
        : size_(static_cast<int>(symbols.size())) {
        for (size_t i = 0; i < symbols.size(); ++i)
            sum_[i + 1] = sum_[i] + static_cast<int>(frequencyOf(symbols[i]));
    }

    const Counts& best() const { return best_; }

    // The `placed` most frequent symbols have their lengths, which cost `cost` bits.
    void search(int depth, int slots, int placed, int cost) {
        const int n = size_ - placed;
        if (depth >= 15) return;
        if (slots >= n) {
            consider(depth, placed, cost, n, 0);
        } else if (2 * slots >= n) {
            consider(depth, placed, cost, 2 * slots - n, 2 * (n - slots));
            spread(depth, 4 * slots - n, placed, cost);
        } else if (4 * slots > n) {
            spread(depth, 4 * slots - n, placed, cost);
            counts_[depth] = 0;
            spread(depth + 1, 8 * slots - n, placed, cost);
        } else {
            const int most = depth == 1 ? 1 : slots / 2 - 1;
            for (int k = 0; k <= most; ++k) {
                counts_[depth] = static_cast<uint8_t>(k);
                search(depth + 1, 2 * (slots - k), placed + k,
                       cost + depth * (sum_[placed + k] - sum_[placed]));
            }
        }
    }

private:
    // All ways to end on three levels. With `a` symbols on the first, the cost falls with each
    // symbol that the second takes from the third, so only its largest share can win.
    void spread(int depth, int spare, int placed, int cost) {
        const int n = size_ - placed;
        for (int a = 0; a <= spare / 3; ++a)
            consider(depth, placed, cost, a, std::min(spare - 3 * a, n - a));
    }

    // Puts `a` symbols at this depth, `b` one below and the rest two below.
    void consider(int depth, int placed, int cost, int a, int b) {
        const int all = sum_[size_];
        cost += (depth + 2) * (all - sum_[placed]) - (sum_[placed + a] - sum_[placed]) -
                (sum_[placed + a + b] - sum_[placed]);
        if (cost >= bestCost_) return;
        bestCost_ = cost;
        std::copy_n(counts_.begin(), depth, best_.begin());
        std::fill(best_.begin() + depth, best_.end(), uint8_t{0});
        best_[depth] = static_cast<uint8_t>(a);
        best_[depth + 1] = static_cast<uint8_t>(b);
        best_[depth + 2] = static_cast<uint8_t>(size_ - placed - a - b);
    }

    int size_;
    std::array<int, mostSymbols + 1> sum_{}; // of the frequencies before a symbol
    Counts counts_{}, best_{};
    int bestCost_ = 500000;
};

// The depth at which the search begins. Higher up hardly any literal ends.
int firstDepth(Alphabet alphabet, std::span<const CountedSymbol> symbols) {
    if (alphabet != Alphabet::literals || symbols.size() < 16) return 1;
    const int depth = std::bit_width(symbols.size() / 4 - 1);
    const bool oneStandsOut = frequencyOf(symbols[0]) / frequencyOf(symbols[1]) > 3;
    return std::max(depth - oneStandsOut, 1);
}

} // namespace

void chooseCodeLengths(Alphabet alphabet, std::span<const uint16_t> frequencies,
                       std::span<uint8_t> lengths) {
    std::array<CountedSymbol, mostSymbols + 1> counted;
    size_t size = 0;
    for (size_t i = 0; i < frequencies.size(); ++i) {
        counted[size] = uint32_t{frequencies[i]} << 16 | static_cast<uint32_t>(i);
        size += frequencies[i] != 0;
    }
    const std::span<CountedSymbol> symbols(counted.data(), size);
    sortByFrequency(symbols);

    LengthSearch search(symbols);
    const int depth = firstDepth(alphabet, symbols);
    search.search(depth, 1 << depth, 0, 0);

    std::fill(lengths.begin(), lengths.end(), uint8_t{0});
    auto symbol = symbols.begin();
    for (size_t length = 1; length < search.best().size(); ++length)
        for (int i = 0; i < search.best()[length]; ++i)
            lengths[*symbol++ & 0xFFFF] = static_cast<uint8_t>(length);
}

} // namespace korvane
