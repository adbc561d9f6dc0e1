#include "formats/compression/deflate_block.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "formats/compression/code_lengths.h"
#include "formats/compression/deflate_alphabets.h"

namespace korvane {
namespace {

// Blocks with more kinds of literals and lengths than this are sent with the fixed codes.
constexpr int mostDynamicSymbols = 71;

// A code as it is sent, its first bit lowest.
struct Code {
    uint16_t bits, length;
};

template <size_t symbols>
constexpr std::array<Code, symbols> codesOfLengths(const std::array<uint8_t, symbols>& lengths) {
    std::array<unsigned, 16> count{}, next{};
    for (const uint8_t length : lengths) ++count[length];
    count[0] = 0;
    for (size_t length = 1; length < next.size(); ++length)
        next[length] = 2 * (next[length - 1] + count[length - 1]);
    std::array<Code, symbols> codes{};
    for (size_t i = 0; i < symbols; ++i) {
        unsigned code = lengths[i] ? next[lengths[i]]++ : 0, reversed = 0;
        for (int bit = 0; bit < lengths[i]; ++bit, code >>= 1) reversed = 2 * reversed + (code & 1);
        codes[i] = {static_cast<uint16_t>(reversed), lengths[i]};
    }
    return codes;
}

struct BlockCodes {
    std::array<Code, 288> literals;
    std::array<Code, distanceSymbols> distances;
};

constexpr BlockCodes fixedCodes = [] {
    std::array<uint8_t, 288> literals{};
    for (int i = 0; i < 288; ++i) literals[i] = static_cast<uint8_t>(fixedLiteralLength(i));
    std::array<uint8_t, distanceSymbols> distances{};
    for (uint8_t& length : distances) length = fixedDistanceLength;
    return BlockCodes{codesOfLengths(literals), codesOfLengths(distances)};
}();

// Gathers the bits of one block. Each write leaves less than a byte waiting, so up to 56 bits
// may be put between two flushes.
struct BitWriter {
    uint8_t* out;
    uint64_t bits;
    unsigned count;

    void put(uint64_t value, unsigned length) {
        bits |= value << count;
        count += length;
    }
    void put(Code code) { put(code.bits, code.length); }
    void flush() {
        std::memcpy(out, &bits, 8);
        out += count / 8;
        bits >>= count & ~7u;
        count %= 8;
    }
};

// An item of the list that tells the code lengths: a length, or a run with its extra bits.
struct LengthItem {
    uint8_t symbol, extra, extraBits, run;
};

struct LengthItems {
    std::array<LengthItem, literalSymbols + distanceSymbols> items;
    size_t size = 0;

    void add(unsigned symbol, unsigned run = 1, unsigned shortestRun = 1, unsigned extraBits = 0) {
        items[size++] = {static_cast<uint8_t>(symbol), static_cast<uint8_t>(run - shortestRun),
                         static_cast<uint8_t>(extraBits), static_cast<uint8_t>(run)};
    }
};

LengthItems listLengths(std::span<const uint8_t> lengths) {
    LengthItems list;
    uint8_t previous = 0;
    for (size_t i = 0; i < lengths.size();) {
        const uint8_t length = lengths[i];
        const size_t most = std::min<size_t>(lengths.size() - i, length ? 6 : 138);
        unsigned run = 1;
        while (run < most && lengths[i + run] == length) ++run;
        if (length == 0 && run >= 3) {
            run <= 10 ? list.add(17, run, 3, 3) : list.add(18, run, 11, 7);
        } else if (length != 0 && length == previous && run >= 3) {
            list.add(16, run, 3, 2);
        } else if (length != 0 && length != previous && run >= 4) {
            list.add(length);
            list.add(16, run - 1, 3, 2);
        } else {
            list.add(length);
            run = 1;
        }
        previous = length;
        i += run;
    }
    return list;
}

BlockCodes writeDynamicHeader(BitWriter& writer, const DeflateBlock& block) {
    std::array<uint8_t, literalSymbols + distanceSymbols> lengths;
    const std::span<uint8_t> all(lengths);
    chooseCodeLengths(Alphabet::literals, block.literalCounts, all.first(literalSymbols));
    chooseCodeLengths(Alphabet::distances, block.distanceCounts, all.last(distanceSymbols));

    LengthItems list = listLengths(lengths);
    unsigned distanceCount = distanceSymbols;
    if (const LengthItem& last = list.items[list.size - 1]; last.symbol >= 17) {
        distanceCount -= last.run;
        --list.size;
    }
    std::array<uint16_t, codeLengthSymbols> itemCounts{};
    for (size_t i = 0; i < list.size; ++i) ++itemCounts[list.items[i].symbol];
    std::array<uint8_t, codeLengthSymbols> itemLengths;
    chooseCodeLengths(Alphabet::codeLengths, itemCounts, itemLengths);
    unsigned itemLengthCount = codeLengthSymbols;
    while (itemLengths[codeLengthOrder[itemLengthCount - 1]] == 0) --itemLengthCount;

    writer.put(literalSymbols - 257, 5);
    writer.put(distanceCount - 1, 5);
    writer.put(itemLengthCount - 4, 4);
    for (unsigned i = 0; i < itemLengthCount; ++i) {
        writer.flush();
        writer.put(itemLengths[codeLengthOrder[i]], 3);
    }
    const auto itemCodes = codesOfLengths(itemLengths);
    for (size_t i = 0; i < list.size; ++i) {
        const LengthItem& item = list.items[i];
        writer.flush();
        writer.put(itemCodes[item.symbol]);
        writer.put(item.extra, item.extraBits);
    }
    writer.flush();

    std::array<uint8_t, 288> literals{};
    std::copy_n(lengths.begin(), literalSymbols, literals.begin());
    std::array<uint8_t, distanceSymbols> distances;
    std::copy_n(lengths.begin() + literalSymbols, distanceSymbols, distances.begin());
    return {codesOfLengths(literals), codesOfLengths(distances)};
}

void writeTokens(BitWriter& writer, std::span<const uint32_t> tokens, const BlockCodes& codes) {
    for (const uint32_t token : tokens) {
        if (token < 256) {
            writer.put(codes.literals[token]);
        } else {
            const unsigned length = token >> 16, distance = token & 0xFFFF;
            const unsigned lengthIndex = indexOfLength[length];
            const unsigned distanceIndex = indexOfDistance(distance);
            writer.put(codes.literals[firstLengthSymbol + lengthIndex]);
            writer.put(length - lengthRanges[lengthIndex].base,
                       lengthRanges[lengthIndex].extraBits);
            writer.put(codes.distances[distanceIndex]);
            writer.put(distance - distanceRanges[distanceIndex].base,
                       distanceRanges[distanceIndex].extraBits);
        }
        writer.flush();
    }
    writer.put(codes.literals[endOfBlock]);
    writer.flush();
}

} // namespace

void DeflateBlockWriter::writeBlock(DeflateBlock& block, bool final) {
    // No token takes more than 48 bits, no header more than 600 bytes.
    std::array<uint8_t, 6 * DeflateBlock::mostTokens + 600 + 8> buffer;
    BitWriter writer{buffer.data(), bits_, bitCount_};
    writer.put(final, 1);

    ++block.literalCounts[endOfBlock];
    const auto absent = std::count(block.literalCounts.begin(), block.literalCounts.end(), 0);
    const bool dynamic = codes_ == Codes::best && literalSymbols - absent <= mostDynamicSymbols &&
                         block.distanceCounts != decltype(block.distanceCounts){};
    writer.put(dynamic ? 2 : 1, 2);
    const std::span<const uint32_t> tokens(block.tokens.data(), block.size);
    if (dynamic)
        writeTokens(writer, tokens, writeDynamicHeader(writer, block));
    else
        writeTokens(writer, tokens, fixedCodes);
    block.size = 0;
    block.literalCounts = {};
    block.distanceCounts = {};

    output_.insert(output_.end(), buffer.data(), writer.out);
    bits_ = writer.bits;
    bitCount_ = writer.count;
}

Bytes DeflateBlockWriter::take() {
    if (bitCount_) output_.push_back(static_cast<uint8_t>(bits_));
    return std::move(output_);
}

} // namespace korvane
