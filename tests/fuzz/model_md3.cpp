// Any bytes as a model in the MD3 format.
#include "read_model.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    return korvane::useModel(korvane::readMd3File({data, size}));
}
