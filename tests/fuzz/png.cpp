// Any bytes as a PNG file. The checksums of its chunks are put right first, since no changed
// byte would get past them; what is accepted must survive being written and read again.
#include <cstdlib>

#include "formats/images/checksums.h"
#include "formats/images/png.h"

using namespace korvane;

namespace {

void mendChecksums(Bytes& file) {
    for (size_t at = 8; at + 12 <= file.size();) {
        const size_t size =
            size_t(file[at]) << 24 | file[at + 1] << 16 | file[at + 2] << 8 | file[at + 3];
        if (size > file.size() - at - 12) return;
        const uint32_t crc = crc32(ByteView(file).subspan(at + 4, 4 + size));
        at += 8 + size;
        for (int shift = 24; shift >= 0; shift -= 8) file[at++] = uint8_t(crc >> shift);
    }
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    Bytes file(data, data + size);
    static_cast<void>(decodePngFromMemory(file).ok());
    mendChecksums(file);
    const auto image = decodePngFromMemory(file, AlphaRule::colourKey);
    if (!image) return 0;
    if (!image->hasPixels()) std::abort();
    if (!image->grey && !image->hasAlpha) return 0; // written with fewer bits
    const auto again = decodePngFromMemory(encodePngRgbaToMemory(*image));
    if (!again || again->pixels != image->pixels) std::abort();
    return 0;
}
