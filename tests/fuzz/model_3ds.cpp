// Any bytes as a model in the 3DS format, and what its keyframer makes of it.
#include "formats/models/3ds_keyframer.h"
#include "read_model.h"

using namespace korvane;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const ByteView file{data, size};
    auto model = read3dsFile(file);
    useModel(model);
    const auto tables = read3dsTables(file);
    if (model && tables) pose3dsObjects(*model, *tables, 3.5f);
    return 0;
}
