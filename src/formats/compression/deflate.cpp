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
Bytes compress(ByteView data, uint32_t window, DeflateBlockWriter::Codes codes,
               const PackingWatcher& watcher) {
    const uint8_t* const bytes = data.data();
    const size_t size = data.size();
    MatchFinder finder(data, window);
    DeflateBlockWriter writer(codes, size + size / 8 + 16);
    DeflateBlock block;
    size_t at = 0;
    const auto makeRoom = [&] {
        if (block.size < block.mostTokens) return;
        writer.writeBlock(block, false);
        if (watcher) watcher(at);
    };

    while (at + 3 < size) {
        makeRoom();
        const uint32_t triple = finder.triple(at);
        const uint32_t distance = at >= firstMatch ? finder.findNearest(at, triple) : 0;
        if (distance == 0 || !finder.isKnown(triple)) {
            finder.addKnown(triple);
            block.addLiteral(bytes[at++]);
            continue;
        }
        // The last byte is always a literal.
        const size_t length =
            equalBytes(bytes + at, bytes + at - distance, std::min(longestMatch, size - 1 - at));
        block.addMatch(static_cast<uint32_t>(length), distance);
        const size_t end = at + length;
        finder.addKnown(finder.triple(end - 3));
        if (end + 1 < size) finder.addKnown(finder.triple(end - 2));
        at = end;
    }
    while (at < size) {
        makeRoom();
        block.addLiteral(bytes[at++]);
    }
    writer.writeBlock(block, true);
    return writer.take();
}

} // namespace

Bytes deflateCompress(ByteView data) { return deflateCompressWatched(data, {}); }

Bytes deflateCompressWatched(ByteView data, const PackingWatcher& watcher) {
    return compress(data, MatchFinder::largestWindow, DeflateBlockWriter::Codes::best, watcher);
}

Bytes deflateCompressFast(ByteView data) {
    return compress(data, 256, DeflateBlockWriter::Codes::fixed, {});
}

} // namespace korvane
