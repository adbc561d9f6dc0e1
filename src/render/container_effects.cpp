#include "render/container_effects.h"

#include <string>
#include <utility>

#include "effects/translator.h"
#include "render/render_log.h"
#include "render/textures.h"

namespace korvane {
namespace {

Matrix4 transformOf(const VertexBufferContainer& container, TransformState which) {
    return Matrix4{container.device->d3dDevice->transform(which)};
}

Result<std::shared_ptr<DeviceEffect>> createEffect(const RenderDevice& device,
                                                   std::string_view source) {
    const DeviceCaps& caps = deviceCaps();
    writeRenderLog("READ SHADER");
    const auto text =
        parseEffectSource(source, {.capsMultiTexture = caps.maxSimultaneousTextures > 1,
                                   .capsDot3 = caps.dotProduct3,
                                   .capsPixelShader14 = caps.pixelShaderVersion >= 0x0104});
    if (!text) return text.refusal();
    writeRenderLog("READ SHADER OK");
    auto created = DeviceEffect::create(device.d3dDevice, *text);
    if (!created) {
        writeRenderLog("D3DXCE");
        writeRenderLog(*text);
        return created;
    }
    (*created)->setTechnique((*created)->techniqueByName("T0"));
    return created;
}

} // namespace

Result<void> loadContainerEffect(RenderDevice& device, VertexBufferContainer& container,
                                 std::string_view source) {
    if (std::exchange(container.device, &device) != &device) container.effect = nullptr;
    if (!container.effect) return replaceContainerEffect(device, container, source);
    container.flags |= ownEffect;
    return {};
}

Result<void> replaceContainerEffect(RenderDevice& device, VertexBufferContainer& container,
                                    std::string_view source) {
    auto created = createEffect(device, source);
    if (!created) {
        writeRenderLog("ERROR Create Effect");
        writeRenderLog(created.reason());
        return refused("ERROR Create Effect: " + created.reason());
    }
    container.device = &device;
    container.effect = *created;
    container.handsOnAlpha = false;
    container.flags |= ownEffect;
    return {};
}

void setContainerEffectMatrix(VertexBufferContainer& container, std::string_view name,
                              const Matrix4& matrix) {
    if (DeviceEffect* effect = container.effect.get())
        effect->setMatrix(effect->parameterByName(name), matrix.m);
}

void setContainerEffectMatrixIndexed(VertexBufferContainer& container, std::string_view name,
                                     int index, const Matrix4& matrix) {
    setContainerEffectMatrix(container, std::string(name) + std::to_string(index), matrix);
}

void setContainerEffectWorld(VertexBufferContainer& container, std::string_view name) {
    if (container.effect)
        setContainerEffectMatrix(container, name, transformOf(container, TS_WORLD));
}

void setContainerEffectViewProj(VertexBufferContainer& container, std::string_view name) {
    if (container.effect)
        setContainerEffectMatrix(container, name,
                                 transformOf(container, TS_VIEW) *
                                     transformOf(container, TS_PROJECTION));
}

void setContainerEffectWorldViewProj(VertexBufferContainer& container, std::string_view name) {
    if (container.effect)
        setContainerEffectMatrix(container, name,
                                 transformOf(container, TS_WORLD) *
                                     transformOf(container, TS_VIEW) *
                                     transformOf(container, TS_PROJECTION));
}

void setContainerEffectVector3(VertexBufferContainer& container, std::string_view name,
                               Vec3 value) {
    if (DeviceEffect* effect = container.effect.get())
        effect->setVector(effect->parameterByName(name), {value.x, value.y, value.z, 0});
}

void setContainerEffectScalar(VertexBufferContainer& container, std::string_view name,
                              float value) {
    setContainerEffectVector3(container, name, {value, value, value});
}

void setContainerEffectTexture(VertexBufferContainer& container, std::string_view name,
                               int texture) {
    if (!container.effect) return;
    const RenderDevice& device = *container.device;
    container.effect->setTexture(container.effect->parameterByName(name),
                                 findTexture(device, texture), findSampling(device, texture));
}

void setContainerEffectLightmap(VertexBufferContainer& container, std::string_view name, int page) {
    if (!container.effect) return;
    container.effect->setTexture(container.effect->parameterByName(name),
                                 findLightmapPage(*container.device, page),
                                 TextureSampling{.clamp = true, .mipFilter = false});
}

void runPartDrawHooks(const PartDrawHooks& hooks, VertexBufferContainer& container,
                      const ContainerPart& part) {
    for (const uint32_t value : hooks.values) {
        if (hooks.onValueA) hooks.onValueA(container, value, part.texture);
        if (hooks.onValueB) hooks.onValueB(container, value, part.texture2);
        if (hooks.onValueC) hooks.onValueC(container, value, part.texture);
        if (hooks.onValueD) hooks.onValueD(container, value, part.texture2);
    }
    if (hooks.onPartDone) hooks.onPartDone(container, part.texture, part.texture2, part.layer);
}

} // namespace korvane
