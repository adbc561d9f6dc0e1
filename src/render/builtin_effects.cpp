#include "render/builtin_effects.h"

#include "render/render_device.h"
#include "render/render_log.h"

namespace korvane {
namespace {

// In the order of BuiltinParameter.
constexpr std::array<const char*, static_cast<size_t>(BuiltinParameter::count)> parameterNames{
    "tex1",     "tex2",     "coord0",      "coord1",    "texMap",           "texEnvMap",
    "matLight", "vecLight", "vecLight2",   "posCamera", "ambient",          "lightmap",
    "tex",      "vectors",  "bump",        "displace",  "horizon",          "transparent",
    "Eye",      "matWorld", "matViewProj", "matView",   "matProjNearPlane", "Light",
    "Len",      "ZNear"};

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
    return &found;
}

} // namespace korvane
