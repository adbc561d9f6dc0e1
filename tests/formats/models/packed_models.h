// The files around chunks that a test has written by hand.
#pragma once

#include <array>

#include "formats/compression/deflate.h"
#include "formats/images/checksums.h"
#include "formats/models/records.h"

namespace korvane {

inline Bytes vek3dFile(ByteView chunks) {
    BlockStream file;
    writeBlockStreamField(file, "VEK3Dv1.1HDR_", 37);
    writePackedBlockFast(file, chunks.first(chunks.size() / 2));
    writePackedBlockFast(file, chunks.subspan(chunks.size() / 2));
    return file.bytes;
}

inline Bytes pcbFile(ByteView chunks) {
    const Bytes packed = deflateCompressFast(chunks);
    BlockStream file;
    writeRecord(file, std::array{uint32_t(chunks.size()), uint32_t(packed.size() + 6)});
    writeTag(file, "\x78\x01");
    writeBlockStreamBytes(file, packed);
    for (const int shift : {24, 16, 8, 0})
        writeBlockStreamU8(file, uint8_t(adler32(chunks) >> shift));
    return file.bytes;
}

} // namespace korvane
