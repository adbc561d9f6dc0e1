// Any bytes as a model in the X format.
#include "read_model.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    return korvane::useModel(korvane::readXTextFile({data, size}));
}
