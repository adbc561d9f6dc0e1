#include "platform/device3d/effect.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "platform/device3d/effect_text.h"

namespace korvane {
namespace {

struct ParameterValue {
    std::array<std::array<float, 4>, 4> registers{}; // a matrix has its columns here
    uint32_t word = 0;
    std::shared_ptr<DeviceTexture> texture;
    std::optional<TextureSampling> sampling;
};

uint32_t get(const Device3d& device, const EffectState& state) {
    switch (state.owner) {
    case EffectState::stage:
        return device.textureStageState(state.number, TextureStageState(state.state));
    case EffectState::sampler: return device.samplerState(state.number, SamplerState(state.state));
    default: return device.renderState(RenderState(state.state));
    }
}

void set(Device3d& device, const EffectState& state, uint32_t value) {
    switch (state.owner) {
    case EffectState::stage:
        device.setTextureStageState(state.number, TextureStageState(state.state), value);
        break;
    case EffectState::sampler:
        device.setSamplerState(state.number, SamplerState(state.state), value);
        break;
    default: device.setRenderState(RenderState(state.state), value);
    }
}

bool canRun(const EffectPass::State& set) {
    const DeviceCaps& caps = deviceCaps();
    const EffectState& state = set.state;
    if (state.owner == EffectState::device)
        return state.state != RS_TWOSIDEDSTENCILMODE || set.value == 0 || caps.twoSidedStencil;
    if (state.owner == EffectState::sampler ||
        (state.state != TSS_COLOROP && state.state != TSS_ALPHAOP) || set.value <= TOP_DISABLE)
        return true;
    return state.number < caps.maxSimultaneousTextures &&
           (set.value != TOP_DOTPRODUCT3 || caps.dotProduct3);
}

bool canRun(const EffectPass& pass) {
    const DeviceCaps& caps = deviceCaps();
    return (!pass.vertexShader || caps.vertexShaderVersion >= 0x0101) &&
           (!pass.pixelShader || caps.pixelShaderVersion >= 0x0104) &&
           std::all_of(
               pass.textures.begin(), pass.textures.end(),
               [&](const auto& each) { return each.stage < caps.maxSimultaneousTextures; }) &&
           std::all_of(pass.states.begin(), pass.states.end(),
                       [](const auto& each) { return canRun(each); });
}

// What the passes of a technique change, and how it was before.
struct Saved {
    struct State {
        EffectState state;
        uint32_t value = 0;
    };
    struct Texture {
        int stage;
        std::shared_ptr<DeviceTexture> texture;
    };
    std::vector<State> states;
    std::vector<Texture> textures;
    std::shared_ptr<const VertexShader> vertexShader;
    std::shared_ptr<const PixelShader> pixelShader;

    explicit Saved(const EffectTechnique& technique) {
        const auto known = [](const auto& all, auto member, const auto& wanted) {
            return std::any_of(all.begin(), all.end(),
                               [&](const auto& each) { return each.*member == wanted; });
        };
        const auto add = [&](const EffectState& state) {
            if (!known(states, &State::state, state)) states.push_back({state});
        };
        for (const EffectPass& pass : technique.passes) {
            for (const auto& each : pass.states) add(each.state);
            for (const auto& each : pass.textures) {
                if (each.stage >= textureStageCount || known(textures, &Texture::stage, each.stage))
                    continue;
                textures.push_back({each.stage, nullptr});
                for (const SamplerState state : {SAMP_ADDRESSU, SAMP_ADDRESSV, SAMP_MIPFILTER})
                    add({.owner = EffectState::sampler, .state = state, .number = each.stage});
            }
        }
    }

    void take(const Device3d& device) {
        for (State& each : states) each.value = get(device, each.state);
        for (Texture& each : textures) each.texture = device.texture(each.stage);
        vertexShader = device.vertexShader();
        pixelShader = device.pixelShader();
    }

    void putBack(Device3d& device) {
        for (const State& each : states) set(device, each.state, each.value);
        for (Texture& each : textures) device.setTexture(each.stage, std::move(each.texture));
        device.setVertexShader(std::move(vertexShader));
        device.setPixelShader(std::move(pixelShader));
    }
};

template <class Named>
int findName(const std::vector<Named>& all, std::string_view name) {
    const auto found =
        std::find_if(all.begin(), all.end(), [&](const Named& each) { return each.name == name; });
    return found == all.end() ? -1 : int(found - all.begin());
}

} // namespace

struct DeviceEffect::Parts {
    std::shared_ptr<Device3d> device;
    EffectText text;
    std::vector<ParameterValue> values; // of the parameters
    std::vector<Saved> saved;           // for the techniques
    int technique = 0, begun = -1;
};

DeviceEffect::DeviceEffect(std::unique_ptr<Parts> parts) : parts_(std::move(parts)) {}
DeviceEffect::~DeviceEffect() = default;

Result<std::shared_ptr<DeviceEffect>> DeviceEffect::create(std::shared_ptr<Device3d> device,
                                                           std::string_view text) {
    auto read = readEffectText(text);
    if (!read) return read.refusal();
    auto parts = std::make_unique<Parts>();
    parts->device = std::move(device);
    parts->text = std::move(*read);
    parts->values.resize(parts->text.parameters.size());
    for (const EffectTechnique& technique : parts->text.techniques)
        parts->saved.emplace_back(technique);
    return std::shared_ptr<DeviceEffect>(new DeviceEffect(std::move(parts)));
}

int DeviceEffect::techniqueByName(std::string_view name) const {
    return findName(parts_->text.techniques, name);
}

int DeviceEffect::parameterByName(std::string_view name) const {
    return findName(parts_->text.parameters, name);
}

int DeviceEffect::findValidTechnique(int from) const {
    const auto& all = parts_->text.techniques;
    for (int i = std::max(from, 0); i < int(all.size()); ++i)
        if (std::all_of(all[i].passes.begin(), all[i].passes.end(),
                        [](const EffectPass& pass) { return canRun(pass); }))
            return i;
    return -1;
}

void DeviceEffect::setTechnique(int technique) {
    if (technique >= 0 && technique < int(parts_->text.techniques.size()))
        parts_->technique = technique;
}

void DeviceEffect::setMatrix(int parameter, const std::array<float, 16>& value) {
    if (parameter < 0) return;
    auto& registers = parts_->values[parameter].registers;
    for (int column = 0; column < 4; ++column)
        for (int row = 0; row < 4; ++row) registers[column][row] = value[4 * row + column];
}

void DeviceEffect::setVector(int parameter, const std::array<float, 4>& value) {
    if (parameter >= 0) parts_->values[parameter].registers[0] = value;
}

void DeviceEffect::setTexture(int parameter, std::shared_ptr<DeviceTexture> value,
                              std::optional<TextureSampling> sampling) {
    if (parameter < 0) return;
    parts_->values[parameter].texture = std::move(value);
    parts_->values[parameter].sampling = sampling;
}

void DeviceEffect::setInt(int parameter, int value) {
    if (parameter < 0) return;
    parts_->values[parameter].word = uint32_t(value);
    parts_->values[parameter].registers[0].fill(float(value));
}

void DeviceEffect::setBool(int parameter, bool value) { setInt(parameter, value); }

int DeviceEffect::begin() {
    Parts& p = *parts_;
    if (p.text.techniques.empty()) return 0;
    p.begun = p.technique;
    p.saved[p.begun].take(*p.device);
    return int(p.text.techniques[p.begun].passes.size());
}

void DeviceEffect::pass(int index) {
    Parts& p = *parts_;
    Device3d& device = *p.device;
    const EffectPass& pass = p.text.techniques[p.begun].passes[index];
    for (const auto& each : pass.textures) {
        const ParameterValue& value = p.values[each.parameter];
        device.setTexture(each.stage, value.texture);
        if (value.sampling) device.setSampling(each.stage, *value.sampling);
    }
    for (const auto& each : pass.states)
        set(device, each.state, each.parameter < 0 ? each.value : p.values[each.parameter].word);
    for (const auto& each : pass.constants) {
        const auto* from =
            each.parameter < 0 ? &each.value : p.values[each.parameter].registers.data();
        device.setVertexShaderConstant(each.place, {from, size_t(each.count)});
    }
    device.setVertexShader(pass.vertexShader);
    device.setPixelShader(pass.pixelShader);
}

void DeviceEffect::end() {
    Parts& p = *parts_;
    if (p.begun >= 0) p.saved[std::exchange(p.begun, -1)].putBack(*p.device);
}

void DeviceEffect::onLostDevice() {
    for (ParameterValue& value : parts_->values) value.texture.reset();
}

} // namespace korvane
