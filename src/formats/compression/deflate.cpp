#include "formats/compression/deflate.h"

#include <algorithm>
#include <bit>

#include "formats/compression/deflate_block.h"
#include "formats/compression/match_finder.h"

namespace korvane {
namespace {

constexpr size_t longestMatch = 257;
// Below this position nothing is looked for.
constexpr size_t firstMatch = 5;

size_t equalBytes(const uint8_t* a, const uint8_t* b, size_t limit) {
    size_t count = 0;
    for (; count + 8 <= limit; count += 8)
        if (const uint64_t difference = load64(a + count) ^ load64(b + count))
            return count + std::countr_zero(difference) / 8;
    while (count < limit && a[count] == b[count]) ++count;
    return count;
}

// Takes the nearest match, not the longest, and only for triples that the stream has shown
// outside of matches or at the end of one.
Bytes compress(ByteView data, uint32_t window, DeflateBlockWriter::Codes codes) {
    const uint8_t* const bytes = data.data();
    const size_t size = data.size();
    MatchFinder finder(data, window);
    DeflateBlockWriter writer(codes);

    size_t at = 0;
    for (; at + 3 < size;) {
        const uint32_t triple = finder.triple(at);
        const uint32_t distance =
            at >= firstMatch && finder.isKnown(triple) ? finder.findNearest(at, triple) : 0;
        if (at > 0) finder.addPosition(at, triple);
        if (distance == 0) {
            finder.addKnown(triple);
            writer.add(bytes[at++]);
            continue;
        }
        // The last byte is always a literal.
        const size_t length =
            equalBytes(bytes + at, bytes + at - distance, std::min(longestMatch, size - 1 - at));
        writer.add(matchToken(static_cast<uint32_t>(length), distance));
        const size_t end = at + length, searchable = std::min(end, size - 3);
        for (++at; at < searchable; ++at) finder.addPosition(at, finder.triple(at));
        for (at = end - 3; at < end - 1 && at < searchable; ++at)
            finder.addKnown(finder.triple(at));
        at = end;
    }
    while (at < size) writer.add(bytes[at++]);
    return writer.finish();
}

} // namespace

Bytes deflateCompress(ByteView data) {
    return compress(data, MatchFinder::largestWindow, DeflateBlockWriter::Codes::best);
}

Bytes deflateCompressFast(ByteView data) {
    return compress(data, 256, DeflateBlockWriter::Codes::fixed);
}

} // namespace korvane
