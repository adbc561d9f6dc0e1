// What the tests of the 3D device draw, and how they judge the pictures.
#pragma once

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <vector>

#include <gtest/gtest.h>

#include "platform/device3d/device.h"

namespace korvane {

constexpr int width = 64, height = 48;

struct ScreenVertex {
    float x, y, z, rhw;
    uint32_t colour;
    float u, v;
};
constexpr uint32_t screenFormat = FVF_XYZRHW | FVF_DIFFUSE | FVF_TEX1;

struct SolidVertex {
    float x, y, z, nx = 0, ny = 0, nz = 0, u = 0, v = 0;
};
constexpr uint32_t solidFormat = FVF_XYZ | FVF_NORMAL | FVF_TEX1;

struct Rect {
    float x, y, width, height;
};

class Device3dTest : public testing::Test {
protected:
    static std::shared_ptr<Device3d> make() {
        auto made = Device3d::create({.width = width, .height = height});
        EXPECT_TRUE(made.ok()) << made.reason();
        (*made)->clear(CLEAR_TARGET | CLEAR_ZBUFFER | CLEAR_STENCIL);
        return *made;
    }

    std::shared_ptr<Device3d> device = make();

    void quad(Rect r, uint32_t colour, float depth = 0.5f, Rect uv = {0, 0, 1, 1}) {
        const auto corner = [&](int right, int down) {
            return ScreenVertex{r.x + right * r.width,   r.y + down * r.height,  depth, 1, colour,
                                uv.x + right * uv.width, uv.y + down * uv.height};
        };
        const ScreenVertex corners[] = {corner(0, 0), corner(1, 0), corner(1, 1), corner(0, 1)};
        device->setFVF(screenFormat);
        device->drawPrimitiveUP(PT_TRIANGLEFAN, 2, corners);
    }
    void everywhere(uint32_t colour, float depth = 0.5f) {
        quad({0, 0, width, height}, colour, depth);
    }

    uint32_t pixel(int x, int y) { return device->readTarget()[y * width + x]; }
};

// A texture of one colour.
inline std::shared_ptr<DeviceTexture> plain(uint32_t colour) {
    const auto texture = DeviceTexture::create(1, 1, 1, FMT_A8R8G8B8);
    *reinterpret_cast<uint32_t*>(texture->lockRect(0).bytes) = colour;
    texture->unlockRect(0);
    return texture;
}

template <class Item>
std::shared_ptr<DeviceBuffer> filled(const std::vector<Item>& items) {
    const auto buffer = std::make_shared<DeviceBuffer>(items.size() * sizeof(Item));
    std::copy(items.begin(), items.end(), reinterpret_cast<Item*>(buffer->lock().data()));
    buffer->unlock();
    return buffer;
}

inline int channel(uint32_t colour, int shift) { return colour >> shift & 0xff; }

// The largest difference of a channel.
inline int distance(uint32_t a, uint32_t b) {
    int most = 0;
    for (int shift = 0; shift < 32; shift += 8)
        most = std::max(most, std::abs(channel(a, shift) - channel(b, shift)));
    return most;
}

// `formula` works on each channel, in 0..1, and is told the alphas by its captures.
template <class Formula>
uint32_t eachChannel(Formula formula) {
    uint32_t result = 0;
    for (int shift = 0; shift < 32; shift += 8)
        result |= uint32_t(std::clamp(formula(shift), 0.0f, 1.0f) * 255 + 0.5f) << shift;
    return result;
}
inline float part(uint32_t colour, int shift) { return channel(colour, shift) / 255.0f; }

using Matrix = Device3d::Matrix;

inline Matrix perspective(float fieldOfView, float aspect, float near, float far) {
    const float y = 1 / std::tan(fieldOfView / 2), z = far / (far - near);
    return {y / aspect, 0, 0, 0, 0, y, 0, 0, 0, 0, z, 1, 0, 0, -near * z, 0};
}

inline Matrix product(const Matrix& a, const Matrix& b) {
    Matrix m{};
    for (int r = 0; r < 4; ++r)
        for (int c = 0; c < 4; ++c)
            for (int k = 0; k < 4; ++k) m[4 * r + c] += a[4 * r + k] * b[4 * k + c];
    return m;
}

inline Matrix turned(float angle, float x, float y, float z) {
    const float c = std::cos(angle), s = std::sin(angle);
    return {c, 0, s, 0, s * s, c, -s * c, 0, -s * c, s, c * c, 0, x, y, z, 1};
}

} // namespace korvane
