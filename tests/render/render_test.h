// A render device without window, and the pictures that it draws.
#pragma once

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>

#include "render/frame.h"
#include "render/render_modes.h"
#include "render/transforms.h"

namespace korvane {

// The largest difference of a channel, alpha left out.
inline int colourDistance(uint32_t a, uint32_t b) {
    int most = 0;
    for (const int shift : {0, 8, 16})
        most = std::max(most, std::abs(int(a >> shift & 255) - int(b >> shift & 255)));
    return most;
}

struct RenderTest : testing::Test {
    static constexpr int width = 200, height = 150;
    RenderDevice device;

    RenderTest() {
        device.hasStencil = true;
        setRenderMode(device, offScreenTargetsUpTo(firstOffScreenTarget + 1)); // two
        const auto made = initRenderDevice(device, width, height);
        EXPECT_TRUE(made.ok()) << made.reason();
        begin();
    }
    ~RenderTest() override { releaseRenderDevice(device); }

    void begin() {
        ASSERT_TRUE(beginRenderFrame(device));
        clearFrame(device);
    }

    std::vector<uint32_t> picture() {
        endRenderFrame(device);
        return device.d3dDevice->readTarget();
    }
    uint32_t pixel(int x, int y) { return picture()[y * width + x]; }
};

} // namespace korvane
