// Any bytes as a ".3d" file, and as the chunks that are packed inside one.
#include "../formats/models/packed_models.h"
#include "read_model.h"

using namespace korvane;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    useModel(readModelFile({data, size}));
    return useModel(readModelFile(vek3dFile({data, size})));
}
