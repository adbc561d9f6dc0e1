#include <algorithm>
#include <cstring>

#include "formats/compression/deflate.h"
#include "formats/compression/deflate_alphabets.h"
#include "formats/compression/unaligned.h"

namespace korvane {
namespace {

// One look-up gives all there is to know about the next code. From the lowest bit:
//   8 bits   how many bits to consume, the extra bits included: 28 at most
//   4 bits   how many of them are the code itself, or the index width of the second table
//   2 flags  a second table decides; the end of the block or no valid code
//   15 bits  from bit 16: the literal, the base of a length or distance, or the place of the
//            second table
//   1 flag   a literal
using Entry = uint32_t;
constexpr Entry secondTable = 1u << 12, endOrInvalid = 1u << 13, literal = 1u << 31;
constexpr Entry endEntry = endOrInvalid | 1u << 16, invalidEntry = endOrInvalid;

// A shift looks at no more bits than these, so the mask costs nothing there.
constexpr unsigned consumedBits(Entry entry) { return entry & 63; }
constexpr unsigned codeBits(Entry entry) { return entry >> 8 & 15; }
constexpr unsigned valueOf(Entry entry) { return entry >> 16 & 0x7FFF; }
constexpr Entry ofCodeLength(unsigned length) { return length | length << 8; }

// What each symbol's entry holds besides the length of its code. The two highest symbols of
// the fixed codes have a code but no meaning. An invalid distance reads as 0.
constexpr auto literalEntries = [] {
    std::array<Entry, 288> entries{};
    for (unsigned i = 0; i < 256; ++i) entries[i] = literal | i << 16;
    entries[endOfBlock] = endEntry;
    for (unsigned i = 0; i < lengthRanges.size(); ++i)
        entries[firstLengthSymbol + i] =
            Entry{lengthRanges[i].base} << 16 | lengthRanges[i].extraBits;
    entries[286] = entries[287] = invalidEntry;
    return entries;
}();
constexpr auto distanceEntries = [] {
    std::array<Entry, 32> entries{};
    for (unsigned i = 0; i < distanceRanges.size(); ++i)
        entries[i] = Entry{distanceRanges[i].base} << 16 | distanceRanges[i].extraBits;
    return entries;
}();
constexpr auto codeLengthEntries = [] {
    std::array<Entry, codeLengthSymbols> entries{};
    for (unsigned i = 0; i < entries.size(); ++i) entries[i] = i << 16;
    return entries;
}();

// A first table for codes of up to `firstBits` bits, then the second tables for longer ones.
// Room for the second tables: a full one of 2^k entries needs at least k + 1 symbols, and
// only the last can be partly filled.
template <int firstBits, int secondEntries>
struct DecodeTable {
    unsigned mask = 0;
    std::array<Entry, (1 << firstBits) + secondEntries> entries;

    Entry operator[](uint64_t bits) const { return entries[bits & mask]; }

    // False when the code is over-full. Codes that no symbol has decode to `invalid`.
    bool build(const uint8_t* lengths, size_t symbols, const Entry* symbolEntries, Entry invalid) {
        std::array<unsigned, 16> left{}, start{};
        for (size_t i = 0; i < symbols; ++i) ++left[lengths[i]];
        left[0] = 0;
        unsigned longest = 0, room = 1;
        for (unsigned length = 1; length < 16; ++length) {
            if (left[length]) longest = length;
            room = 2 * room;
            if (left[length] > room) return false;
            room -= left[length];
            start[length] = start[length - 1] + left[length - 1];
        }
        std::array<uint16_t, 288> sorted;
        for (size_t i = 0; i < symbols; ++i)
            if (lengths[i]) sorted[start[lengths[i]]++] = static_cast<uint16_t>(i);

        // Codes are sent highest bit first but looked up lowest bit first, so they are counted
        // up with their bits reversed. A table for n bits, doubled, is the table for n + 1.
        unsigned code = 0;
        const uint16_t* symbol = sorted.data();
        const unsigned first = std::min<unsigned>(std::max(longest, 1u), firstBits);
        entries[0] = invalid;
        for (unsigned length = 1, size = 1; length <= first; ++length, size *= 2) {
            std::copy_n(entries.begin(), size, entries.begin() + size);
            for (; left[length]; --left[length]) {
                entries[code] = symbolEntries[*symbol++] + ofCodeLength(length);
                code = nextReversed(code, length);
            }
        }
        mask = (1u << first) - 1;

        unsigned end = mask + 1, prefix = ~0u, begin = 0, width = 0;
        for (unsigned length = first + 1; length <= longest; ++length) {
            for (; left[length]; --left[length]) {
                if ((code & mask) != prefix) {
                    prefix = code & mask;
                    begin = end;
                    width = widthOfSecondTable(left, length, longest, first);
                    end = begin + (1u << width);
                    std::fill(entries.begin() + begin, entries.begin() + end, invalid);
                    entries[prefix] = secondTable | begin << 16 | width << 8 | first;
                }
                const Entry entry = symbolEntries[*symbol++] + ofCodeLength(length - first);
                for (unsigned i = code >> first; i < 1u << width; i += 1u << (length - first))
                    entries[begin + i] = entry;
                code = nextReversed(code, length);
            }
        }
        return true;
    }

private:
    static unsigned nextReversed(unsigned code, unsigned length) {
        unsigned bit = 1u << (length - 1);
        while (code & bit) bit >>= 1;
        return bit ? (code & (bit - 1)) | bit : 0;
    }

    // The codes not yet placed fill the table from the shortest on.
    static unsigned widthOfSecondTable(const std::array<unsigned, 16>& left, unsigned length,
                                       unsigned longest, unsigned first) {
        unsigned room = 1u << (length - first);
        while (length < longest && left[length] < room) {
            room = 2 * (room - left[length]);
            ++length;
        }
        return length - first;
    }
};

using LiteralTable = DecodeTable<11, 960>;
using DistanceTable = DecodeTable<8, 640>;
using CodeLengthTable = DecodeTable<7, 0>;

struct FixedTables {
    LiteralTable literals;
    DistanceTable distances;

    FixedTables() {
        std::array<uint8_t, 288> lengths;
        for (int i = 0; i < 288; ++i) lengths[i] = static_cast<uint8_t>(fixedLiteralLength(i));
        literals.build(lengths.data(), 288, literalEntries.data(), invalidEntry);
        lengths.fill(fixedDistanceLength);
        distances.build(lengths.data(), 32, distanceEntries.data(), 0);
    }
};

uint64_t lowBits(uint64_t bits, unsigned count) { return bits & ((uint64_t{1} << count) - 1); }

// The next bits of the input, lowest first. Bits above `count` may already hold what follows.
struct BitReader {
    const uint8_t* in;
    const uint8_t* end;
    uint64_t bits = 0;
    unsigned count = 0;
    unsigned bytesPastEnd = 0;

    // At least 56 bits. Needs 8 readable bytes.
    void refillFast() {
        bits |= load64(in) << count;
        in += (63 - count) >> 3;
        count |= 56;
    }

    // The same at the end of the input, where zeros follow.
    void refill() {
        if (end - in >= 8) return refillFast();
        for (; count < 56; count += 8) {
            if (in < end)
                bits |= uint64_t{*in++} << count;
            else
                ++bytesPastEnd;
        }
    }

    bool usedMoreThanThereIs() const { return 8 * bytesPastEnd > count; }

    void skip(unsigned n) {
        bits >>= n;
        count -= n;
    }

    unsigned take(unsigned n) {
        if (count < n) refill();
        const auto value = static_cast<unsigned>(lowBits(bits, n));
        skip(n);
        return value;
    }

    // Moves to the next byte boundary and gives back what was read ahead.
    void alignToByte() {
        in -= count / 8 - bytesPastEnd;
        bits = count = bytesPastEnd = 0;
    }

    // The value of a length or distance entry, which is consumed.
    unsigned takeValue(Entry entry) {
        const unsigned value =
            valueOf(entry) +
            static_cast<unsigned>(lowBits(bits, consumedBits(entry)) >> codeBits(entry));
        skip(consumedBits(entry));
        return value;
    }

    template <class Table>
    Entry resolve(const Table& table, Entry entry) {
        skip(consumedBits(entry));
        return table.entries[valueOf(entry) + lowBits(bits, codeBits(entry))];
    }
};

// The longest match, the literals before it and what the copy writes too much.
constexpr ptrdiff_t fastOutputRoom = 258 + 3 + 16;

// Copies 16 bytes at a time and may write up to 15 more than asked.
inline void copyMatchFast(uint8_t* out, unsigned distance, unsigned length) {
    const uint8_t* from = out - distance;
    const uint8_t* const end = out + length;
    if (distance < 8) {
        // A short pattern: once 8 bytes are there, a whole number of periods back is far enough.
        for (int i = 0; i < 8; ++i) out[i] = from[i];
        constexpr uint8_t periods[8] = {0, 8, 8, 9, 8, 10, 12, 14};
        out += 8;
        from = out - periods[distance];
    }
    while (out < end) {
        std::memcpy(out, from, 8);
        std::memcpy(out + 8, from + 8, 8);
        out += 16;
        from += 16;
    }
}

enum class Progress { going, blockEnded, damaged, cut };

struct Decoder {
    BitReader input;
    uint8_t* out;
    uint8_t* const begin;
    uint8_t* const end;
    LiteralTable literals;
    DistanceTable distances;

    Decoder(ByteView packed, Bytes& output)
        : input{packed.data(), packed.data() + packed.size()}, out(output.data()), begin(out),
          end(out + output.size()) {}

    // Up to the end of the stream or of the output.
    Progress decode() {
        static const FixedTables fixed;
        Progress progress = Progress::blockEnded;
        for (bool final = false; !final && out < end && progress == Progress::blockEnded;) {
            final = input.take(1);
            switch (input.take(2)) {
            case 0: progress = copyStored(); break;
            case 1: progress = decodeSymbols(fixed.literals, fixed.distances); break;
            case 2:
                progress = readTables() ? decodeSymbols(literals, distances) : Progress::damaged;
                break;
            default: progress = Progress::damaged;
            }
            if (input.usedMoreThanThereIs()) progress = Progress::cut;
        }
        return progress;
    }

private:
    Progress copyStored() {
        input.skip(input.count % 8);
        const unsigned size = input.take(16);
        if (input.take(16) != (size ^ 0xFFFF)) return Progress::damaged;
        if (input.usedMoreThanThereIs()) return Progress::cut;
        input.alignToByte();
        const size_t wanted = std::min<size_t>(size, end - out);
        const size_t count = std::min<size_t>(wanted, input.end - input.in);
        out = std::copy_n(input.in, count, out);
        input.in += count;
        return count < wanted ? Progress::cut : Progress::blockEnded;
    }

    bool readTables() {
        const unsigned literalCount = input.take(5) + 257;
        const unsigned distanceCount = input.take(5) + 1;
        const unsigned codeLengthCount = input.take(4) + 4;
        std::array<uint8_t, codeLengthSymbols> codeLengthLengths{};
        for (unsigned i = 0; i < codeLengthCount; ++i)
            codeLengthLengths[codeLengthOrder[i]] = static_cast<uint8_t>(input.take(3));
        CodeLengthTable codeLengths;
        if (!codeLengths.build(codeLengthLengths.data(), codeLengthSymbols,
                               codeLengthEntries.data(), invalidEntry))
            return false;

        // Both alphabets are one sequence: a run may go from one into the other.
        std::array<uint8_t, 288 + 32> lengths;
        const unsigned count = literalCount + distanceCount;
        for (unsigned i = 0; i < count;) {
            input.refill();
            const Entry entry = codeLengths[input.bits];
            if (entry & endOrInvalid) return false;
            input.skip(consumedBits(entry));
            const unsigned symbol = valueOf(entry);
            if (symbol < 16) {
                lengths[i++] = static_cast<uint8_t>(symbol);
                continue;
            }
            if (symbol == 16 && i == 0) return false;
            const uint8_t value = symbol == 16 ? lengths[i - 1] : 0;
            const unsigned run = symbol == 16   ? 3 + input.take(2)
                                 : symbol == 17 ? 3 + input.take(3)
                                                : 11 + input.take(7);
            if (run > count - i) return false;
            std::fill_n(lengths.begin() + i, run, value);
            i += run;
        }
        return literals.build(lengths.data(), literalCount, literalEntries.data(), invalidEntry) &&
               distances.build(lengths.data() + literalCount, distanceCount, distanceEntries.data(),
                               0);
    }

    Progress decodeSymbols(const LiteralTable& literalTable, const DistanceTable& distanceTable) {
        const Progress progress = decodeInside(literalTable, distanceTable);
        return progress == Progress::going ? decodeToEnd(literalTable, distanceTable) : progress;
    }

    // As long as both ends are so far away that nothing but the codes needs checking.
    //
    // A refill fills all 64 bits, also where `count` says less. That is enough for three literals
    // of the first table, a length and the look-up of its distance: 3 x 11 + 20 + 8 bits. So each
    // entry is looked up before the next refill, which only adds bits above, and the two need not
    // wait for each other.
    Progress decodeInside(const LiteralTable& literalTable, const DistanceTable& distanceTable) {
        BitReader bits = input;
        uint8_t* to = out;
        const auto stop = [&](Progress progress) {
            input = bits;
            out = to;
            return progress;
        };
        const auto isInside = [&] {
            return bits.end - bits.in >= 16 && end - to >= fastOutputRoom;
        };
        if (!isInside()) return Progress::going;

        bits.refillFast();
        Entry entry = literalTable[bits.bits];
        do {
            bits.refillFast();
            for (int i = 0; i < 3 && entry & literal; ++i) {
                bits.skip(consumedBits(entry));
                *to++ = static_cast<uint8_t>(entry >> 16);
                entry = literalTable[bits.bits];
            }
            if (entry & literal) continue;
            if (entry & secondTable) {
                entry = bits.resolve(literalTable, entry);
                if (entry & literal) {
                    bits.skip(consumedBits(entry));
                    *to++ = static_cast<uint8_t>(entry >> 16);
                    entry = literalTable[bits.bits];
                    continue;
                }
            }
            if (entry & endOrInvalid) {
                bits.skip(consumedBits(entry));
                return stop(valueOf(entry) ? Progress::blockEnded : Progress::damaged);
            }
            const unsigned length = bits.takeValue(entry);
            entry = distanceTable[bits.bits];
            bits.refillFast();
            if (entry & secondTable) entry = bits.resolve(distanceTable, entry);
            const unsigned distance = bits.takeValue(entry);
            if (size_t{distance} - 1 >= static_cast<size_t>(to - begin))
                return stop(Progress::damaged);
            entry = literalTable[bits.bits];
            copyMatchFast(to, distance, length);
            to += length;
        } while (isInside());
        return stop(Progress::going);
    }

    // Up to the end of the block or of the output.
    Progress decodeToEnd(const LiteralTable& literalTable, const DistanceTable& distanceTable) {
        while (out < end) {
            input.refill();
            Entry entry = literalTable[input.bits];
            if (entry & secondTable) entry = input.resolve(literalTable, entry);
            if (entry & (literal | endOrInvalid)) {
                input.skip(consumedBits(entry));
                if (input.usedMoreThanThereIs()) return Progress::cut;
                if (entry & endOrInvalid)
                    return valueOf(entry) ? Progress::blockEnded : Progress::damaged;
                *out++ = static_cast<uint8_t>(entry >> 16);
                continue;
            }
            const unsigned length = input.takeValue(entry);
            input.refill();
            entry = distanceTable[input.bits];
            if (entry & secondTable) entry = input.resolve(distanceTable, entry);
            const unsigned distance = input.takeValue(entry);
            if (input.usedMoreThanThereIs()) return Progress::cut;
            if (size_t{distance} - 1 >= static_cast<size_t>(out - begin)) return Progress::damaged;
            uint8_t* const stop = out + std::min<ptrdiff_t>(length, end - out);
            for (; out < stop; ++out) *out = *(out - distance);
        }
        return Progress::blockEnded;
    }
};

} // namespace

InflatedPart inflateUntilDamage(ByteView packed, size_t expectedSize) {
    InflatedPart result;
    // One byte more than can be there, so that only a whole stream ends before the output does.
    result.bytes.resize(std::min(expectedSize, packed.size() * maxInflateRatio + 1));
    Decoder decoder(packed, result.bytes);
    const Progress progress = decoder.decode();
    result.bytes.resize(decoder.out - decoder.begin);
    if (progress == Progress::damaged) result.damage = "the compressed data is damaged";
    if (progress == Progress::cut) result.damage = "the compressed data ends too early";
    return result;
}

Result<Bytes> inflateRawStream(ByteView packed, size_t expectedSize) {
    InflatedPart part = inflateUntilDamage(packed, expectedSize);
    if (!part.damage.empty()) return refused(std::move(part.damage));
    return std::move(part.bytes);
}

Result<Bytes> inflateWhole(ByteView packed, size_t size) {
    Result<Bytes> data = inflateRawStream(packed, size);
    if (data && data->size() < size) return refused("the compressed data holds less than it says");
    return data;
}

} // namespace korvane
