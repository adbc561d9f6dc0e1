// The 3D device: states, textures, buffers and draws, on OpenGL.
//
//     auto device = Device3d::create({.window = &window, .width = 640, .height = 480});
//     (*device)->clear(CLEAR_TARGET | CLEAR_ZBUFFER);
//     (*device)->setFVF(FVF_XYZRHW | FVF_DIFFUSE);
//     (*device)->drawPrimitiveUP(PT_TRIANGLEFAN, 2, corners);
//     (*device)->present();
//
// It needs no display. Devices live side by side, each with states of its own, and share textures
// and buffers. One thread owns them all.
//
// Pixel centres lie on whole coordinates, the first row is on top, also in targets that are used
// as textures. Matrices are row-major, points are rows on the left; w is the depth of view, the
// near plane has depth 0 and the far plane 1. A stage without texture and a vertex without colour
// are opaque white.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "platform/device3d/buffer.h"
#include "platform/device3d/shader.h"
#include "platform/device3d/states.h"
#include "platform/device3d/texture.h"
#include "platform/result.h"

namespace korvane {

class Window;

// What the graphics card offers. Tests take some of it away before they make a device.
struct DeviceCaps {
    int maxTextureWidth = 0; // 0 when there is no OpenGL 3.3
    int maxSimultaneousTextures = textureStageCount;
    bool dotProduct3 = true;
    bool twoSidedStencil = true;
    int vertexShaderVersion = 0x0101; // major and minor, a byte each
    int pixelShaderVersion = 0x0104;
    std::array<bool, deviceFormatCount> formats; // for textures, targets and depth buffers
};
DeviceCaps& deviceCaps();

enum class DeviceStatus {
    ok,
    deviceLost,     // nothing can be drawn, and a reset would fail
    deviceNotReset, // wants a reset
    driverInternalError,
    invalidCall,
    outOfVideoMemory
};

struct DeviceSetup {
    Window* window = nullptr; // where present() shows the picture
    int width, height;
    DeviceFormat depth = FMT_D24S8; // FMT_UNKNOWN for none
};

// For lighting. Vertices with a colour have that instead of `diffuse`.
struct DeviceMaterial {
    std::array<float, 4> diffuse, ambient, specular;
    float power;

    friend bool operator==(const DeviceMaterial&, const DeviceMaterial&) = default;
};

struct DeviceLight {
    bool directional;
    std::array<float, 3> place; // or the direction in which the light shines
    std::array<float, 3> diffuse, specular;
    float range, attenuation; // 1 / (1 + attenuation × distance), up to the range

    friend bool operator==(const DeviceLight&, const DeviceLight&) = default;
};

enum ClearFlags { CLEAR_TARGET = 1, CLEAR_ZBUFFER = 2, CLEAR_STENCIL = 4 };

// Since the device was made.
struct DeviceCounters {
    int draws, shaderBuilds;
};

class Device3d {
public:
    using Matrix = std::array<float, 16>;

    static Result<std::shared_ptr<Device3d>> create(const DeviceSetup& setup);
    ~Device3d();
    Device3d(const Device3d&) = delete;
    Device3d& operator=(const Device3d&) = delete;

    // A reset gives the back buffer a new size and everything that was set its first value.
    // Textures and buffers stay.
    DeviceStatus testCooperativeLevel() const;
    DeviceStatus reset(int width, int height);

    // Shows the back buffer in the window, and leaves it there as the window's picture.
    void present();

    // Within the viewport: a colour as vertices have it, the farthest depth, stencil 0.
    void clear(int flags, uint32_t colour = 0);

    // Null stands for the back buffer and its depth buffer. A new target gets a viewport of its
    // size.
    void setRenderTarget(std::shared_ptr<DeviceTexture> target);
    void setDepthStencil(std::shared_ptr<DeviceTexture> depth);

    // It is cut to the target. Screen vertices are cut by it, not moved.
    void setViewport(DeviceViewport viewport);
    DeviceViewport viewport() const;

    void setTransform(TransformState which, const Matrix& matrix);
    const Matrix& transform(TransformState which) const;

    // Lights 0 to 1023; the first eight that are enabled shine.
    void setMaterial(const DeviceMaterial& material);
    void setLight(int light, const DeviceLight& description);
    void lightEnable(int light, bool enable);

    void setRenderState(RenderState state, uint32_t value);
    void setTextureStageState(int stage, TextureStageState state, uint32_t value);
    void setSamplerState(int sampler, SamplerState state, uint32_t value);
    void setSampling(int sampler, TextureSampling sampling);
    void setTexture(int stage, std::shared_ptr<DeviceTexture> texture);
    uint32_t renderState(RenderState state) const;
    uint32_t textureStageState(int stage, TextureStageState state) const;
    uint32_t samplerState(int sampler, SamplerState state) const;
    const std::shared_ptr<DeviceTexture>& texture(int stage) const;

    // Null for the fixed pipeline.
    void setVertexShader(std::shared_ptr<const VertexShader> shader);
    void setPixelShader(std::shared_ptr<const PixelShader> shader);
    const std::shared_ptr<const VertexShader>& vertexShader() const;
    const std::shared_ptr<const PixelShader>& pixelShader() const;
    void setVertexShaderConstant(int first, std::span<const std::array<float, 4>> values);

    void setFVF(uint32_t format);
    // A second buffer has vertices of the same format, with other positions and normals for them:
    // to tween with, or for a vertex shader.
    void setStreamSource(std::shared_ptr<DeviceBuffer> vertices,
                         std::shared_ptr<DeviceBuffer> second = nullptr);
    void setIndices(std::shared_ptr<DeviceBuffer> indices);

    void drawPrimitiveUP(PrimitiveType type, int count, const void* vertices);
    void drawIndexedPrimitive(int firstIndex, int triangleCount);

    // Pictures have one A, R, G, B word a pixel, stencils one byte, rows from the top.
    std::vector<uint32_t> readTarget(const std::shared_ptr<DeviceTexture>& target = nullptr);
    std::vector<uint8_t> readStencil(const std::shared_ptr<DeviceTexture>& depth = nullptr);
    DeviceCounters counters() const;

    // For tests. Reports `status` until a reset, which gives `resetResult`. Losing the device loses
    // what was drawn in targets.
    void simulate(DeviceStatus status, DeviceStatus resetResult = DeviceStatus::ok);

private:
    struct Parts;
    explicit Device3d(std::unique_ptr<Parts> parts);
    std::unique_ptr<Parts> parts_;
};

} // namespace korvane
