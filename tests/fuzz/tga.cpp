// Any bytes as a TGA picture.
#include <cstdlib>

#include "formats/images/tga.h"

using namespace korvane;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const auto image = decodeTgaFromMemory({data, size}, AlphaRule::colourKey);
    if (image && !image->hasPixels()) std::abort();
    return 0;
}
