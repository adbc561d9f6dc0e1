#include "render/render_settings.h"

namespace korvane {
namespace {

struct NamedSetting {
    std::string_view name;
    int RenderSettings::*value;
};

using S = RenderSettings;
constexpr NamedSetting namedSettings[]{
    {"X", &S::mipChains},
    {"Y", &S::clampTextures},
    {"D", &S::maxTextureSize},
    {"T32", &S::textures32Bit},
    {"PC", &S::mipFiltering},
    {"M", &S::targetsLikeView},
    {"J", &S::pass},
    {"d", &S::partPasses},
    {"e", &S::mirrorBoundTexture},
    {"K", &S::environmentTwoLights},
    {"Stencil : Replace at End", &S::replaceStencilAtEnd},
    {"U", &S::stencilDepthFail},
    {"F", &S::shadowVolumeMethod},
    {"H", &S::skipVolumesBehindEye},
    {"a", &S::lightmapTechnique},
    {"b", &S::lightmapDarkening},
    {"c", &S::horizonTechnique},
    {"B", &S::lightmapLanes},
    {"V", &S::lightmapCopies},
    {"R", &S::effectShaders},
    {"A", &S::twoSidedStencil},
    {"Pixel Shaders 2.0", &S::pixelShaders2},
    {"T", &S::effectsRun},
    {"S", &S::mipLevelBias},
    {"Q", &S::depth},
    {"P", &S::culling},
    {"N", &S::blending},
    {"E", &S::keptE},
    {"G", &S::keptG},
    {"I", &S::keptI},
    {"L", &S::keptL},
    {"O", &S::keptO},
    {"W", &S::keptW},
    {"Z", &S::keptZ},
};

template <class Settings>
auto find(Settings& settings, std::string_view name) {
    for (const NamedSetting& each : namedSettings)
        if (each.name == name) return &(settings.*each.value);
    const auto found = settings.others.find(name);
    return found == settings.others.end() ? nullptr : &found->second;
}

} // namespace

int* findRenderSetting(RenderSettings& settings, std::string_view name) {
    int* const found = find(settings, name);
    return found && *found != missingSetting ? found : nullptr;
}

int getRenderSettingValue(const RenderSettings& settings, std::string_view name) {
    const int* found = find(settings, name);
    return found ? *found : missingSetting;
}

int& getRenderSettingRef(RenderSettings& settings, std::string_view name) {
    int* found = find(settings, name);
    if (!found) found = &settings.others[std::string(name)];
    if (*found == missingSetting) *found = 0;
    return *found;
}

void addRenderSetting(RenderSettings& settings, std::string_view name) {
    getRenderSettingRef(settings, name);
}

} // namespace korvane
