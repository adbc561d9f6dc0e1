#include <algorithm>

#include "formats/compression/block_stream.h"
#include "formats/compression/deflate.h"

namespace korvane {
namespace {

void writeBlock(BlockStream& out, size_t unpackedSize, const Bytes& packed) {
    writeBlockStreamU32(out, static_cast<uint32_t>(packed.size()));
    writeBlockStreamU32(out, static_cast<uint32_t>(unpackedSize));
    writeBlockStreamBytes(out, packed);
}

} // namespace

void writePackedBlock(BlockStream& out, ByteView content) {
    writeBlock(out, content.size(), deflateCompress(content));
}

void writePackedBlockFast(BlockStream& out, ByteView content) {
    writeBlock(out, content.size(), deflateCompressFast(content));
}

void writeStoredBlock(BlockStream& out, ByteView content) {
    constexpr size_t most = UINT16_MAX, headSize = 5;
    const size_t pieces = std::max<size_t>(1, (content.size() + most - 1) / most);
    writeBlockStreamU32(out, static_cast<uint32_t>(content.size() + pieces * headSize));
    writeBlockStreamU32(out, static_cast<uint32_t>(content.size()));
    for (size_t i = 0; i < pieces; ++i) {
        const ByteView piece = content.subspan(i * most, std::min(most, content.size() - i * most));
        writeBlockStreamU8(out, i + 1 == pieces); // the last one
        writeBlockStreamU16(out, static_cast<uint16_t>(piece.size()));
        writeBlockStreamU16(out, static_cast<uint16_t>(~piece.size()));
        writeBlockStreamBytes(out, piece);
    }
}

Result<Bytes> unpackObjectBlock(BlockStreamReader& reader) {
    const uint32_t packedSize = readBlockStreamU32(reader);
    const uint32_t unpackedSize = readBlockStreamU32(reader);
    const ByteView packed = readBlockStreamBytes(reader, packedSize);
    if (reader.failed) return refused("a packed block is longer than the data");
    return inflateWhole(packed, unpackedSize);
}

} // namespace korvane
