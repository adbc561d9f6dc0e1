// The effects that the render device brings along.
#pragma once

#include <array>
#include <memory>
#include <string>

#include "platform/device3d/effect.h"

namespace korvane {

struct RenderDevice;

enum BuiltinEffectNumber {
    environmentEffect = 1,
    twoTexturesEffect = 2,
    lightmapEffect = 6,
    horizonEffect = 8,
    shadowVolumeEffect = 9,
    builtinEffectCount = 19,

    // For programs on the engine. The three after twoTexturesEffect add on the first stage, on the
    // second or on both. Behind each shadow volume but the open one comes that of the container
    // which is chained to it.
    environmentOneLightEffect = 0,
    darkenedLightmapEffect = 7, // near three lights
    openVolumeEffect = 11,      // not clamped to the near plane
    morphVolumeEffect = 13,
    depthFailVolumeEffect = 15,
    depthFailMorphVolumeEffect = 17,
};

enum class BuiltinParameter {
    tex1,
    tex2,
    coord0,
    coord1,
    texMap,
    texEnvMap,
    matLight,
    vecLight,
    vecLight2,
    posCamera,
    ambient,
    lightmap,
    tex,
    vectors,
    bump,
    displace,
    horizon,
    transparent,
    vecLight1,
    vecLight3, // the second is vecLight2
    vecVar1,
    vecVar2,
    vecVar3,
    eye,
    matWorld,
    matViewProj,
    matView,
    matProjNearPlane,
    light,
    length,
    nearDistance,
    interpolant,
    count
};

struct BuiltinEffect {
    std::shared_ptr<DeviceEffect> effect; // null before the first draw that needs it
    std::array<int, static_cast<size_t>(BuiltinParameter::count)> parameters;

    int operator[](BuiltinParameter p) const { return parameters[static_cast<size_t>(p)]; }
};

// What an effect does, as the 3D device reads it.
std::string builtinEffectText(int number);

// Null when the 3D device cannot run it; the log tells why. The next call tries again.
const BuiltinEffect* findBuiltinEffect(RenderDevice& device, int number);

// Chooses how light pages, bumps and horizons are drawn, after the settings of the device.
void selectBuiltinEffectTechniques(RenderDevice& device);

} // namespace korvane
