// What either coder packs must come back unchanged.
#include <algorithm>
#include <cstdlib>

#include "formats/compression/deflate.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const korvane::ByteView bytes(data, size);
    for (const auto coder : {korvane::deflateCompress, korvane::deflateCompressFast}) {
        const auto unpacked = korvane::inflateWhole(coder(bytes), size);
        if (!unpacked || !std::equal(bytes.begin(), bytes.end(), unpacked->begin())) std::abort();
    }
    return 0;
}
