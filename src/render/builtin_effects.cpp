#include "render/builtin_effects.h"

#include "render/render_device.h"
#include "render/render_log.h"

namespace korvane {
namespace {

// In the order of BuiltinParameter.
constexpr std::array<const char*, static_cast<size_t>(BuiltinParameter::count)> parameterNames{
    "tex1",      "tex2",        "coord0",    "coord1",           "texMap",  "texEnvMap",
    "matLight",  "vecLight",    "vecLight2", "posCamera",        "ambient", "lightmap",
    "tex",       "vectors",     "bump",      "displace",         "horizon", "transparent",
    "vecLight1", "vecLight3",   "vecVar1",   "vecVar2",          "vecVar3", "Eye",
    "matWorld",  "matViewProj", "matView",   "matProjNearPlane", "Light",   "Len",
    "ZNear",     "Interpolant"};

const char* lightmapTechnique(const RenderSettings& settings) {
    const DeviceCaps& caps = deviceCaps();
    if (settings.lightmapTechnique != 1 && settings.lightmapTechnique != 2) {
        if (caps.pixelShaderVersion >= 0x0104) return "T0";
        if (caps.dotProduct3) return "T1";
    }
    return caps.maxSimultaneousTextures > 1 ? "T2" : "T3";
}

// From here on the first that the 3D device can run; null stands for all.
const char* horizonTechnique(const RenderSettings& settings) {
    switch (settings.horizonTechnique) {
    case 0: return nullptr;
    case 1: return "T0";
    case 2: return "T1";
    default: return settings.lightmapTechnique != 0 ? "T4" : "T2";
    }
}

} // namespace

const BuiltinEffect* findBuiltinEffect(RenderDevice& device, int number) {
    BuiltinEffect& found = device.builtinEffects[number];
    if (found.effect) return &found;

    auto created = DeviceEffect::create(device.d3dDevice, builtinEffectText(number));
    if (!created) {
        writeRenderLog("error");
        writeRenderLog("built-in effect " + std::to_string(number) + ": " + created.reason());
        return nullptr;
    }
    const int technique = (*created)->findValidTechnique();
    if (technique < 0) {
        writeRenderLog("error");
        writeRenderLog("built-in effect " + std::to_string(number) + " needs a better 3D device");
        return nullptr;
    }
    found.effect = *created;
    found.effect->setTechnique(technique);
    for (size_t p = 0; p < parameterNames.size(); ++p)
        found.parameters[p] = found.effect->parameterByName(parameterNames[p]);
    selectBuiltinEffectTechniques(device);
    return &found;
}

void selectBuiltinEffectTechniques(RenderDevice& device) {
    for (const int number : {lightmapEffect, darkenedLightmapEffect}) {
        if (DeviceEffect* effect = device.builtinEffects[number].effect.get())
            effect->setTechnique(effect->techniqueByName(lightmapTechnique(device.settings)));
    }
    if (DeviceEffect* effect = device.builtinEffects[horizonEffect].effect.get()) {
        const char* name = horizonTechnique(device.settings);
        const int valid = effect->findValidTechnique(name ? effect->techniqueByName(name) : -1);
        if (valid >= 0) effect->setTechnique(valid);
    }
}

} // namespace korvane
