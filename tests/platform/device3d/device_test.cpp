#include <algorithm>
#include <cmath>

#include <gtest/gtest.h>

#include "platform/device3d/device.h"

namespace korvane {
namespace {

constexpr int width = 64, height = 48;

struct ScreenVertex {
    float x, y, z, rhw;
    uint32_t colour;
    float u, v;
};
constexpr uint32_t screenFormat = FVF_XYZRHW | FVF_DIFFUSE | FVF_TEX1;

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

    uint32_t pixel(int x, int y) { return device->readTarget()[y * width + x]; }
};

// The largest difference of a channel.
int distance(uint32_t a, uint32_t b) {
    int most = 0;
    for (int shift = 0; shift < 32; shift += 8)
        most = std::max(most, std::abs(int(a >> shift & 0xff) - int(b >> shift & 0xff)));
    return most;
}

TEST_F(Device3dTest, QuadsCoverWholePixelsAndShowTheirTexels) {
    const auto texture = DeviceTexture::create(30, 20, 1, FMT_A8R8G8B8);
    const LockedRect texels = texture->lockRect(0);
    const auto texel = [](int x, int y) {
        return 0xff000000u | (x * 8) << 16 | (y * 12) << 8 | x * y / 3;
    };
    for (int y = 0; y < 20; ++y)
        for (int x = 0; x < 30; ++x)
            reinterpret_cast<uint32_t*>(texels.bytes + y * texels.pitch)[x] = texel(x, y);
    texture->unlockRect(0);
    device->setTexture(0, texture);
    device->setSamplerState(0, SAMP_MAGFILTER, TEXF_LINEAR);
    device->setSamplerState(0, SAMP_MINFILTER, TEXF_LINEAR);
    quad({10, 7, 30, 20}, 0xffffffff, 0.5f, {0.5f / 30, 0.5f / 20, 1, 1});

    const auto picture = device->readTarget();
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const bool inside = x >= 10 && x < 40 && y >= 7 && y < 27;
            ASSERT_LE(distance(picture[y * width + x], inside ? texel(x - 10, y - 7) : 0xff000000),
                      2)
                << x << ", " << y;
        }
}

} // namespace
} // namespace korvane
