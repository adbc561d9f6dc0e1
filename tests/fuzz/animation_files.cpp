// Any bytes as a tree file and as an animation file. What is accepted must survive being written.
#include <cstdlib>

#include "animation/animation_block.h"
#include "animation/skeleton_record.h"

using namespace korvane;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    if (const auto skeleton = skeletonFromBytes({data, size}))
        if (!skeletonFromBytes(skeletonToBytes(*skeleton))) std::abort();
    if (const auto block = decodeAnimationFile({data, size})) {
        BlockStream out;
        writeAnimationBlock(out, *block);
        if (!decodeAnimationFile(out.bytes)) std::abort();
    }
    return 0;
}
