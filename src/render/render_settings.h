// The switches of a render device. Inside they are numbers in an array; the names are for texts
// that come from outside.
#pragma once

#include <array>
#include <string_view>

namespace korvane {

// The comment gives the name at the door. Single letters are kept, but nothing reads them.
enum class RenderSetting {
    mipFiltering,               // "PC"
    lightmapLanes,              // "B", 1 to 15
    skipVolumesBehindNearPlane, // "H"
    I,
    J,                    // the last value of render mode 9
    environmentTwoLights, // "K", 1: the environment map shows two lights and the ambient colour
    L,
    Q,
    targetAspect, // "M", 0: pictures for off-screen targets are projected square
    N,
    O,
    P,
    effectShaders, // "R"
    T,
    S,
    stencilDepthFail, // "U", 1: counting stencils also count where the depth test fails
    W,
    mipChains,     // "X", not 0: new textures get mip levels
    clampTextures, // "Y", not 0: new textures end at their edge
    Z,
    maxTextureSize,    // "D"
    lightmapTechnique, // "a"
    horizonTechnique,  // "c"
    lightmapDarkening, // "b"
    E,
    G,
    shadowVolumeMethod, // "F": 0 and 2 count before the surfaces, 1 behind them
    blendPasses,        // "d": 0 opaque parts, 1 all, 2 blended parts
    partTextureSource,  // "e", 0: the environment map comes from the part's second texture
    V,
    twoSidedStencil,     // "A"
    pixelShaders2,       // "Pixel Shaders 2.0"
    textures32Bit,       // "T32", 0: 16 bits a texel; missing at first
    replaceStencilAtEnd, // "Stencil : Replace at End", not 0: the last pass marks; missing at first
    count
};

// What a setting reads that nobody has set. Most readers count it as switched on.
constexpr int missingSetting = -666;

struct RenderSettings {
    std::array<int, static_cast<size_t>(RenderSetting::count)> values;

    RenderSettings(); // what a device starts with
    int& operator[](RenderSetting setting) { return values[static_cast<size_t>(setting)]; }
    int operator[](RenderSetting setting) const { return values[static_cast<size_t>(setting)]; }
};

// By name, where case counts. `missingSetting` also for an unknown name.
int getRenderSettingValue(const RenderSettings& settings, std::string_view name);

} // namespace korvane
