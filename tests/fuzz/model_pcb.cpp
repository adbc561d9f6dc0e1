// Any bytes as a PCB file, and as the chunks that are packed inside one.
#include "../formats/models/packed_models.h"
#include "read_model.h"

using namespace korvane;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    useModel(readPcbFile({data, size}));
    return useModel(readPcbFile(pcbFile({data, size})));
}
