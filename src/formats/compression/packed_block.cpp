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

Result<Bytes> unpackObjectBlock(BlockStreamReader& reader) {
    const uint32_t packedSize = readBlockStreamU32(reader);
    const uint32_t unpackedSize = readBlockStreamU32(reader);
    const ByteView packed = readBlockStreamBytes(reader, packedSize);
    if (reader.failed) return refused("a packed block is longer than the data");
    return inflateWhole(packed, unpackedSize);
}

} // namespace korvane
