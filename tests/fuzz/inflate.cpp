// Any bytes as a DEFLATE stream: a sound result or a refusal, and both readers agree.
#include <cstdlib>

#include "formats/compression/deflate.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    if (size < 2) return 0;
    const size_t expectedSize = data[0] + 256 * data[1];
    const korvane::ByteView packed(data + 2, size - 2);
    const auto part = korvane::inflateUntilDamage(packed, expectedSize);
    const auto whole = korvane::inflateRawStream(packed, expectedSize);
    if (part.bytes.size() > expectedSize || whole.ok() != part.damage.empty()) std::abort();
    return 0;
}
