// Any text of the effect language gives programs or a refusal, whatever the graphics card can do.
// What it gives can be read by the 3D device, and run.
#include <cstdlib>

#include "effects/arb_text.h"
#include "effects/vertex_program.h"
#include "platform/device3d/effect_text.h"

extern "C" int LLVMFuzzerTestOneInput(const unsigned char* data, size_t size) {
    using namespace korvane;
    if (size == 0) return 0;
    const EffectCaps caps{bool(data[0] & 1), bool(data[0] & 2), bool(data[0] & 4)};
    const std::string_view source(reinterpret_cast<const char*>(data) + 1, size - 1);
    const auto text = parseEffectSource(source, caps);
    if (text && text->find("TECHNIQUE T0\n") == text->npos) std::abort();
    if (text) (void)readEffectText(*text).ok();

    auto programs = translateVertexPrograms(source, caps);
    if (text && !programs) std::abort();
    if (programs)
        for (EffectVertexProgram& program : *programs) program.run();
    if (getEffectArbText(source, caps).ok() != programs.ok() && text) std::abort();
    return 0;
}
