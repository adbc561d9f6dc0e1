// The effects that the render device brings along.
#pragma once

#include <array>
#include <memory>
#include <string>

#include "platform/device3d/effect.h"

namespace korvane {

struct RenderDevice;

// Two of four textured ones follow from what the stages do, and the shadow volumes come in pairs:
// for a container, and for the one that is chained to it.
enum BuiltinEffectNumber {
    environmentEffect,
    environmentTwoLightsEffect,
    twoTexturesEffect, // and the three after it
    lightmapEffect = 6,
    darkenedLightmapEffect,
    horizonEffect,
    clampedVolumeEffect,
    plainVolumeEffect = 11, // alone
    clampedMorphVolumeEffect = 13,
    depthFailVolumeEffect = 15,
    depthFailMorphVolumeEffect = 17,
    builtinEffectCount = 19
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
    vecVar1 = vecLight1 + 3,
    eye = vecVar1 + 3,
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

// Chooses how lightmaps, bumps and horizons are drawn, after the settings of the device.
void selectBuiltinEffectTechniques(RenderDevice& device);

} // namespace korvane
