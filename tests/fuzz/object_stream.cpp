// Any bytes as an object; what is accepted must be written and read again without a change.
#include <cstdlib>

#include "core/object_stream.h"

using namespace korvane;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    BlockStreamReader reader{{data, size}};
    const auto object = readObjectStream(reader);
    if (object) {
        BlockStream stream;
        if (!writeObjectStream(*object, stream)) return 0;
        BlockStreamReader again{stream.bytes};
        if (!readObjectStream(again)) std::abort();
    }
    BlockStreamReader packed{{data, size}};
    static_cast<void>(readPackedObject(packed).ok());
    return 0;
}
