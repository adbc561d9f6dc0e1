// Pictures that effects draw: of half a wall, which some of them move to the other half.
#pragma once

#include "../platform/device3d/scene.h"

#include "core/vector.h"
#include "platform/device3d/effect.h"

namespace korvane {

inline Vec3 operator*(Vec3 a, Vec3 b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }

inline uint32_t colourOf(Vec3 c) {
    return eachChannel([&](int shift) { return shift == 24 ? 1 : c[2 - shift / 8]; });
}

constexpr Matrix unmoved = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
// Up is -y in the scene.
constexpr Matrix toScreen = {1, 0, 0, 0, 0, -1, 0, 0, 0, 0, 1, 0, 0, 0, 0.5f, 1};

// Names that an effect does not have are passed over.
inline void setParameter(DeviceEffect& effect, const std::string& name, const Matrix& value) {
    effect.setMatrix(effect.parameterByName(name), value);
}
inline void setParameter(DeviceEffect& effect, const std::string& name, Vec3 value) {
    effect.setVector(effect.parameterByName(name), {value.x, value.y, value.z, 0});
}
inline void setParameter(DeviceEffect& effect, const std::string& name, uint32_t colour) {
    effect.setTexture(effect.parameterByName(name), plain(colour));
}

struct EffectPictures : Device3dTest {
    // Gives the number of passes.
    template <class Draw>
    int drawPasses(DeviceEffect& effect, const Draw& draw) {
        device->setRenderState(RS_CULLMODE, CULL_NONE);
        const int passes = effect.begin();
        for (int i = 0; i < passes; ++i) {
            effect.pass(i);
            draw();
        }
        effect.end();
        return passes;
    }

    void startWith(Vec3 colour, float depth = 1) {
        device->clear(CLEAR_TARGET | CLEAR_ZBUFFER | CLEAR_STENCIL);
        everywhere(colourOf(colour), depth);
    }

    // Black where something was counted.
    void darken() {
        device->setRenderState(RS_STENCILENABLE, 1);
        device->setRenderState(RS_STENCILREF, 0);
        device->setRenderState(RS_STENCILFUNC, CMP_NOTEQUAL);
        everywhere(0xff000000, 0);
        device->setRenderState(RS_STENCILENABLE, 0);
    }

    uint32_t middleOfHalf(bool right) {
        return pixel(width * (right ? 3 : 1) / 4, height / 2) | 0xff000000;
    }
};

} // namespace korvane
