// Any bytes as a model in the 3DS format.
#include "read_model.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    return korvane::useModel(korvane::read3dsFile({data, size}));
}
