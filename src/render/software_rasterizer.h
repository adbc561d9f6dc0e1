// Triangles drawn into memory, without the graphics card: height maps of objects, and the shadows
// that plants throw.
//
// Both uses are tuned to how it rounds: corners lie on whole texels, and texture coordinates do
// not allow for depth. So it stays as it is.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

namespace korvane {

struct SoftTexel {
    uint32_t colour = 0; // 0xRRGGBB
    float depth = 0;
};

enum class SoftDepthMode { nearer, farther, always }; // which depths replace the one that is there

struct SoftRenderTarget {
    static constexpr float nearPlane = 0.001f, farPlane = 10000;

    int width, height;
    SoftDepthMode depthMode = SoftDepthMode::nearer;
    std::vector<SoftTexel> texels; // rows from the top

    std::span<const uint8_t> brush; // the coverage of a picture that repeats; empty: all of it
    int brushWidth = 0, brushHeight = 0;

    SoftRenderTarget(int w, int h)
        : width(w), height(h), texels(static_cast<size_t>(w) * h, SoftTexel{0, farPlane}) {}
};

struct SoftVertex {
    float x, y; // texels
    float w;    // depth; nothing is drawn where it is not above 0
    float u = 0, v = 0;
};

// Only triangles that run clockwise on the screen are drawn.
void rasterizeTriangle(SoftRenderTarget& target, const std::array<SoftVertex, 3>& corners,
                       uint32_t colour);

// Lays white over what is there, as thick as the brush covers.
void rasterizeTriangleLightmap(SoftRenderTarget& target, const std::array<SoftVertex, 3>& corners);

} // namespace korvane
