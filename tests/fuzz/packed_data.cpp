// Any bytes as what files hold packed: a row of blocks, a filtered buffer, a text file.
#include "formats/compression/block_stream.h"
#include "formats/compression/packed_buffer.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const korvane::ByteView bytes(data, size);
    korvane::BlockStreamReader reader{bytes};
    while (reader.left() > 0 && korvane::unpackObjectBlock(reader)) {
    }
    if (size > 1)
        (void)korvane::unpackBuffer(bytes.subspan(2), data[1],
                                    static_cast<korvane::PackFilter>(data[0]));
    (void)korvane::unpackTextFile({data, data + size});
    return 0;
}
