// Any text as an effect: it is read, with places that the 3D device has, or refused by the line.
#include <cstdlib>

#include "platform/device3d/effect_text.h"

using namespace korvane;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const auto effect = readEffectText({reinterpret_cast<const char*>(data), size});
    if (!effect) {
        if (!effect.reason().starts_with("line ")) std::abort();
        return 0;
    }
    const int parameters = int(effect->parameters.size());
    for (const EffectTechnique& technique : effect->techniques)
        for (const EffectPass& pass : technique.passes) {
            for (const auto& constant : pass.constants)
                if (constant.place < 0 || constant.place + constant.count > vertexConstantCount ||
                    constant.parameter >= parameters)
                    std::abort();
            for (const auto& state : pass.states)
                if (state.state.number >= textureStageCount || state.parameter >= parameters)
                    std::abort();
            if (pass.vertexShader && (pass.vertexShader->constantCount < 1 ||
                                      pass.vertexShader->constantCount > vertexConstantCount))
                std::abort();
        }
    return 0;
}
