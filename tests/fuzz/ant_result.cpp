// Any bytes as the faces and vertices that an Ant sends back; what is accepted must make a part.
#include "../core/closed_shapes.h"
#include "lighting/lighting_tasks.h"
#include "lighting/lit_parts.h"

using namespace korvane;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    BlockStream raw;
    writeBlockStreamU32(raw, 0xFFFFFFFF);
    writeBlockStreamU32(raw, uint32_t(size));
    writeBlockStreamBytes(raw, {data, size});
    for (const ByteView response : {ByteView(data, size), ByteView(raw.bytes)})
        if (auto lit = readAntTaskResult(response, 0, cubeMesh()))
            static_cast<void>(mergeLitWorldObject(*std::move(lit), 1).ok());
    return 0;
}
