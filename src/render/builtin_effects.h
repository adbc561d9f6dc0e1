// The effects that the render device brings along.
#pragma once

#include <array>
#include <memory>
#include <string>

#include "platform/device3d/effect.h"

namespace korvane {

struct RenderDevice;

enum BuiltinEffectNumber {
    environmentEffect,
    twoTexturesEffect,
    lightmapEffect,
    horizonEffect,
    shadowVolumeEffect,
    builtinEffectCount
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
    eye,
    matWorld,
    matViewProj,
    matView,
    matProjNearPlane,
    light,
    length,
    nearDistance,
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

} // namespace korvane
