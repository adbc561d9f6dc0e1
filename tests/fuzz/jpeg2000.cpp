// Any bytes as a JPEG 2000 picture.
#include <cstdlib>

#include "formats/images/jpeg2000.h"

using namespace korvane;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const auto image = decodeJpeg2000FromMemory({data, size}, AlphaRule::colourKey);
    if (image && image->width > 0 && !image->hasPixels()) std::abort();
    return 0;
}
