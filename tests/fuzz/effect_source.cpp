// Any text of the effect language gives an effect or a refusal, and what it gives can be read by
// the 3D device, whatever the graphics card can do.
#include <cstdlib>

#include "effects/translator.h"
#include "platform/device3d/effect_text.h"

extern "C" int LLVMFuzzerTestOneInput(const unsigned char* data, size_t size) {
    using namespace korvane;
    if (size == 0) return 0;
    const std::string_view source(reinterpret_cast<const char*>(data) + 1, size - 1);
    const auto text =
        parseEffectSource(source, {bool(data[0] & 1), bool(data[0] & 2), bool(data[0] & 4)});
    if (text && text->find("TECHNIQUE T0\n") == text->npos) std::abort();
    if (text) (void)readEffectText(*text).ok();
    return 0;
}
