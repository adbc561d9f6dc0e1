// Effect texts, read into what there is to do; effect.h has their grammar.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/device3d/shader.h"
#include "platform/device3d/states.h"
#include "platform/result.h"

namespace korvane {

struct EffectParameter {
    enum Kind { texture, matrix, vector, dword } kind;
    std::string name;
};

// A state of the device, with its stage or sampler.
struct EffectState {
    enum Owner { device, stage, sampler } owner;
    int state;
    int number = 0;

    friend bool operator==(const EffectState&, const EffectState&) = default;
};

// Parameters go by number; without one, the value stands in the text.
struct EffectPass {
    struct State {
        EffectState state;
        uint32_t value;
        int parameter = -1;
    };
    struct Texture {
        int stage; // up to 15, which no card needs to have
        int parameter;
    };
    struct Constant {
        int place, count;
        std::array<float, 4> value{};
        int parameter = -1;
    };
    std::vector<State> states; // each once
    std::vector<Texture> textures;
    std::vector<Constant> constants;
    std::shared_ptr<const VertexShader> vertexShader;
    std::shared_ptr<const PixelShader> pixelShader;
};

struct EffectTechnique {
    std::string name;
    std::vector<EffectPass> passes;
};

struct EffectText {
    std::vector<EffectParameter> parameters;
    std::vector<EffectTechnique> techniques;
};

Result<EffectText> readEffectText(std::string_view text);

} // namespace korvane
