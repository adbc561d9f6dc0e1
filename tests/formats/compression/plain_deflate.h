// The coder's rules in their plainest form: every candidate is compared, every way to share out
// the code lengths is tried. It judges the quick one, whose streams must be the same.
#pragma once

#include <algorithm>
#include <array>
#include <set>
#include <string>
#include <vector>

#include "formats/compression/deflate_alphabets.h"
#include "platform/bytes.h"

namespace korvane {

class PlainDeflate {
public:
    static Bytes compress(const Bytes& data, size_t window, bool dynamicAllowed) {
        PlainDeflate coder;
        coder.findTokens(data, window);
        size_t first = 0;
        do {
            const size_t last = std::min(first + 1024, coder.tokens.size());
            coder.writeBlock(first, last, last == coder.tokens.size(), dynamicAllowed);
            first = last;
        } while (first < coder.tokens.size());
        Bytes bytes((coder.bits.size() + 7) / 8);
        for (size_t i = 0; i < coder.bits.size(); ++i)
            bytes[i / 8] |= static_cast<uint8_t>(coder.bits[i] << i % 8);
        return bytes;
    }

private:
    struct Token {
        int length; // 0 for a literal
        int value;  // the literal, or the distance
    };
    std::vector<Token> tokens;
    std::vector<bool> bits;

    void findTokens(const Bytes& data, size_t window) {
        const size_t size = data.size();
        std::set<std::array<uint8_t, 3>> known;
        const auto triple = [&](size_t i) { return std::array{data[i], data[i + 1], data[i + 2]}; };
        for (size_t p = 0; p < size;) {
            size_t found = 0;
            if (p <= 4 || p + 3 >= size) {
                if (p + 3 < size) known.insert(triple(p));
            } else if (known.insert(triple(p)).second == false) {
                const size_t lower = p > window ? p - window : 0;
                for (size_t q = p - 1; q > lower && !found; --q)
                    if (triple(q) == triple(p)) found = q;
            }
            if (!found) {
                tokens.push_back({0, data[p++]});
                continue;
            }
            size_t length = 0;
            while (length < std::min<size_t>(257, size - 1 - p) &&
                   data[p + length] == data[found + length])
                ++length;
            tokens.push_back({static_cast<int>(length), static_cast<int>(p - found)});
            known.insert(triple(p + length - 2));
            known.insert(triple(p + length - 3));
            p += length;
        }
    }

    using Lengths = std::vector<int>;

    struct Search {
        std::vector<int> frequencies; // sorted
        std::array<int, 24> counts{}, best{};
        int bestCost = 500000;

        void evaluate(int deepest) {
            int cost = 0;
            size_t symbol = 0;
            for (int length = 1; length <= deepest; ++length)
                for (int i = 0; i < counts[length]; ++i) cost += length * frequencies[symbol++];
            if (cost >= bestCost) return;
            bestCost = cost;
            best = {};
            std::copy_n(counts.begin(), deepest + 1, best.begin());
        }

        void endOnThree(int depth, int spare, int n) {
            for (int a = 0; a <= spare / 3; ++a)
                for (int b = 0; b <= spare - 3 * a && a + b <= n; ++b) {
                    counts[depth] = a;
                    counts[depth + 1] = b;
                    counts[depth + 2] = n - a - b;
                    evaluate(depth + 2);
                }
        }

        void run(int n, int depth, int slots) {
            if (depth >= 15) return;
            if (slots >= n) {
                counts[depth] = n;
                evaluate(depth);
            } else if (2 * slots >= n) {
                for (int k = 0; k <= 2 * slots - n; ++k) {
                    counts[depth] = k;
                    counts[depth + 1] = n - k;
                    evaluate(depth + 1);
                }
                endOnThree(depth, 4 * slots - n, n);
            } else if (4 * slots > n) {
                endOnThree(depth, 4 * slots - n, n);
                counts[depth] = 0;
                endOnThree(depth + 1, 8 * slots - n, n);
            } else if (depth == 1) {
                counts[1] = 0;
                run(n, 2, 2 * slots);
                counts[1] = 1;
                run(n - 1, 2, 2 * slots - 2);
            } else {
                for (int k = 0; k <= slots / 2 - 1; ++k) {
                    counts[depth] = k;
                    run(n - k, depth + 1, 2 * (slots - k));
                }
            }
        }
    };

    static Lengths chooseLengths(const std::vector<int>& frequencies, bool literals) {
        std::vector<std::pair<int, int>> records;
        for (size_t i = 0; i < frequencies.size(); ++i)
            records.push_back({frequencies[i], static_cast<int>(i)});
        for (size_t i = 0; i + 1 < records.size(); ++i)
            for (size_t j = i + 1; j < records.size(); ++j)
                if (records[j].first > records[i].first) std::swap(records[i], records[j]);

        Search search;
        for (const auto& record : records)
            if (record.first) search.frequencies.push_back(record.first);
        const int n = static_cast<int>(search.frequencies.size());
        int depth = 1;
        if (literals && n >= 16) {
            for (depth = 0; 1 << depth < n / 4;) ++depth;
            if (search.frequencies[0] / search.frequencies[1] > 3) --depth;
            depth = std::max(depth, 1);
        }
        search.run(n, depth, 1 << depth);

        Lengths lengths(frequencies.size());
        size_t symbol = 0;
        for (int length = 1; length < 24; ++length)
            for (int i = 0; i < search.best[length]; ++i)
                lengths[records[symbol++].second] = length;
        return lengths;
    }

    static std::vector<std::string> codesOf(const Lengths& lengths) {
        std::vector<std::string> codes(lengths.size());
        int code = 0;
        for (int length = 1; length < 16; ++length, code *= 2)
            for (size_t i = 0; i < lengths.size(); ++i) {
                if (lengths[i] != length) continue;
                for (int bit = length - 1; bit >= 0; --bit) codes[i] += "01"[code >> bit & 1];
                ++code;
            }
        return codes;
    }

    void put(int value, int count) {
        for (int i = 0; i < count; ++i) bits.push_back(value >> i & 1);
    }
    void put(const std::string& code) {
        for (const char c : code) bits.push_back(c == '1');
    }

    template <class Ranges>
    static int indexIn(const Ranges& ranges, int value) {
        int i = 0;
        while (i + 1 < static_cast<int>(ranges.size()) && value >= ranges[i + 1].base) ++i;
        return i;
    }

    void writeBlock(size_t first, size_t last, bool final, bool dynamicAllowed) {
        std::vector<int> literals(286), distances(30);
        literals[256] = 1;
        bool matches = false;
        for (size_t i = first; i < last; ++i) {
            const Token& t = tokens[i];
            matches |= t.length > 0;
            ++literals[t.length ? 257 + indexIn(lengthRanges, t.length) : t.value];
            if (t.length) ++distances[indexIn(distanceRanges, t.value)];
        }
        const auto kinds = 286 - std::count(literals.begin(), literals.end(), 0);
        put(final, 1);
        Lengths literalLengths, distanceLengths(30, 5);
        if (dynamicAllowed && matches && kinds <= 71) {
            put(2, 2);
            literalLengths = chooseLengths(literals, true);
            distanceLengths = chooseLengths(distances, false);
            writeLengths(literalLengths, distanceLengths);
        } else {
            put(1, 2);
            for (int i = 0; i < 288; ++i) literalLengths.push_back(fixedLiteralLength(i));
        }
        const auto literalCodes = codesOf(literalLengths), distanceCodes = codesOf(distanceLengths);
        for (size_t i = first; i < last; ++i) {
            const Token& t = tokens[i];
            if (!t.length) {
                put(literalCodes[t.value]);
                continue;
            }
            const int length = indexIn(lengthRanges, t.length);
            const int distance = indexIn(distanceRanges, t.value);
            put(literalCodes[257 + length]);
            put(t.length - lengthRanges[length].base, lengthRanges[length].extraBits);
            put(distanceCodes[distance]);
            put(t.value - distanceRanges[distance].base, distanceRanges[distance].extraBits);
        }
        put(literalCodes[256]);
    }

    void writeLengths(Lengths all, const Lengths& distances) {
        all.insert(all.end(), distances.begin(), distances.end());
        struct Item {
            int symbol, run;
        };
        std::vector<Item> items;
        int previous = 0;
        for (size_t i = 0; i < all.size();) {
            const int value = all[i];
            int run = 0;
            while (i + run < all.size() && all[i + run] == value && run < (value ? 6 : 138)) ++run;
            if (value == 0 && run >= 3) {
                items.push_back({run <= 10 ? 17 : 18, run});
            } else if (value && value == previous && run >= 3) {
                items.push_back({16, run});
            } else if (value && value != previous && run - 1 >= 3) {
                items.push_back({value, 1});
                items.push_back({16, run - 1});
            } else {
                items.push_back({value, run = 1});
            }
            previous = value;
            i += run;
        }
        int distanceCount = 30;
        if (items.back().symbol >= 17) {
            distanceCount -= items.back().run;
            items.pop_back();
        }
        std::vector<int> counts(19);
        for (const Item& item : items) ++counts[item.symbol];
        const Lengths lengths = chooseLengths(counts, false);
        int sent = 19;
        while (lengths[codeLengthOrder[sent - 1]] == 0) --sent;
        put(29, 5);
        put(distanceCount - 1, 5);
        put(sent - 4, 4);
        for (int i = 0; i < sent; ++i) put(lengths[codeLengthOrder[i]], 3);
        const auto codes = codesOf(lengths);
        for (const Item& item : items) {
            put(codes[item.symbol]);
            if (item.symbol == 16) put(item.run - 3, 2);
            if (item.symbol == 17) put(item.run - 3, 3);
            if (item.symbol == 18) put(item.run - 11, 7);
        }
    }
};

} // namespace korvane
