// The render device: one 3D device, the window it draws into, and everything that belongs to
// them. There are two, for the 3D view and for the side panel.
//
// A frame:
//     if (beginRenderFrame(device)) { clearFrame(device); ... }
//     endRenderFrame(device);
//     presentRenderFrame(device);
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "core/matrix4.h"
#include "platform/device3d/device.h"
#include "platform/device3d/effect.h"
#include "platform/result.h"
#include "render/builtin_effects.h"
#include "render/lightmap_atlas.h"
#include "render/render_settings.h"
#include "render/texture_slots.h"
#include "render/texture_table.h"
#include "render/vertex_buffer_container.h"

namespace korvane {

struct RenderLight {
    Vec3 position; // or, of a directional light, the direction in which it shines
    Vec3 colour;
    float attenuation = 0, range = 0;
    bool lightUsed = false; // since the device was made
    bool directional = false;
    bool enabled = false;
    Vec3 baseColour{};  // what the 3D device is given
    float variable = 0; // how much it darkens what lies near it, for containers that name it
};

constexpr int maxRenderLights = 1024;
// Beyond those of a scene, for the sun and for carried lights. Only effects can use it.
constexpr int spareLight = maxRenderLights;
constexpr int maxRenderTargets = 10;

constexpr DeviceMaterial whiteMaterial{
    .diffuse = {1, 1, 1, 1}, .ambient = {1, 1, 1, 1}, .specular = {1, 1, 1, 1}, .power = 20};

// Values of `renderTarget`: the window's picture, or off-screen target i as firstOffScreenTarget +
// i.
constexpr int mainRenderTarget = 13;
constexpr int firstOffScreenTarget = 38;

// Lets a program set parameters of an effect for each part that is drawn with it. The values are
// its own.
struct PartDrawHooks {
    using OnValue = std::function<void(VertexBufferContainer&, uint32_t value, int texture)>;
    OnValue onValueA, onValueC; // with the part's texture
    OnValue onValueB, onValueD; // with its second texture
    std::function<void(VertexBufferContainer&, int texture, int texture2, int layer)> onPartDone;
    std::vector<uint32_t> values;
};

// What the textures of a part are for, where a scene may choose others.
enum PartTexture {
    lightPage,
    colourTexture,
    lightVectors, // a page, too
    bumpMap,
    displacementMap,
    horizonMap,
    partTextureCount
};

struct RenderTargetTexture {
    std::shared_ptr<DeviceTexture> texture, depth;
};

struct ScreenVertex {
    float x, y, z, rhw;
    uint32_t colour;
    float u, v;
};

struct LineVertex {
    Vec3 position;
    uint32_t colour;
};

struct RenderDevice {
    RenderDevice() = default;
    RenderDevice(const RenderDevice&) = delete; // it is known by its address

    // What is set before initRenderDevice. For a scene, openSceneDevice does it.
    Window* window = nullptr; // without one the main picture is off-screen
    bool hasStencil = false;  // wanted before, there after
    bool renderTargetsEnabled = false;
    int renderTargetCount = 0;
    std::array<int, maxRenderTargets> renderTargetSizes{128, 256, 256, 256, 256,
                                                        256, 256, 256, 256, 256};

    std::shared_ptr<Device3d> d3dDevice;
    int width = 1024, height = 768;
    RenderSettings settings;

    int renderTarget = mainRenderTarget;
    std::array<RenderTargetTexture, maxRenderTargets> renderTargets;
    DeviceViewport savedMainViewport{};
    bool depthOnly = false;  // containers leave the colours as they are
    bool frameBegun = false; // by the last beginRenderFrame

    float focalLength = 768; // in pixels, so that a smaller picture shows less of the scene
    float nearPlane = 0.1f, farPlane = 3000;
    float pixelAspect = 1; // width of a pixel by its height
    // As given by the callers, and the last projection. The fourth leads from projected places to
    // pixels.
    Matrix4 viewMatrix, worldMatrix, projectionMatrix, viewportMatrix;
    Matrix4 baseMatrix; // behind every world matrix

    std::array<RenderLight, spareLight + 1> renderLights;
    int lightCount = 0; // how many of them, from the first, belong to the scene that is drawn
    Vec3 ambientColour;

    TextureTable textureTable;
    LightmapAtlas lightmapAtlas;
    int stage0Texture = textureSlots::noTexture, stage1Texture = textureSlots::noTexture;
    int stage0ColourOp = TOP_MODULATE, stage1ColourOp = TOP_MODULATE; // or TOP_ADD
    bool specularEnabled = true;
    DeviceMaterial material = whiteMaterial; // under the lights, of textures without their own

    VertexBufferContainer* currentContainer = nullptr;     // what drawCurrentContainer draws
    VertexBufferContainer* effectSourceOverride = nullptr; // its effect draws the current container
    int frameVertexCount = 0, frameTriangleCount = 0;      // drawn by containers since its begin

    // For immediate use by programs on the engine: 20,000 vertices with a colour, and behind the
    // first container with one set of texture coordinates; those of the fourth have three.
    std::array<VertexBufferContainer, 4> basicContainers;
    VertexBufferContainer* scratchContainer = &basicContainers[2];

    // How parts find their textures: added to their numbers, or chosen by the scene.
    int partTextureBase = 0, partTexture2Base = 0;
    int bumpTextureOffset = textureSlots::bumpMaps;
    int displaceTextureOffset = textureSlots::displacementMaps;
    int horizonTextureOffset = textureSlots::horizonMaps;
    std::function<bool(const ContainerPart&)> partFilter;
    std::array<std::function<int(const ContainerPart&)>, partTextureCount> partTextureSelectors;
    const PartDrawHooks* partDrawHooks = nullptr; // instead of the first textures of own effects

    std::array<BuiltinEffect, builtinEffectCount> builtinEffects;
    std::shared_ptr<const PixelShader> blendPixelShader;

    // Textured screen triangles, or lines in space, that wait to be drawn together.
    bool quadBatchOpen = false;
    std::vector<ScreenVertex> quadBatch;
    std::vector<LineVertex> lineBatch;
};

inline RenderDevice theRenderDevice;   // the 3D view
inline RenderDevice panelRenderDevice; // the side panel

// Makes the 3D device for the record's window, or gives the one that is there a new size. The
// reason of a refusal is for the user: without a first device nothing can be drawn.
Result<void> initRenderDevice(RenderDevice& device, int width, int height);

// Brings back a 3D device that was lost, with lights, targets and textures.
DeviceStatus resetRenderDevice(RenderDevice& device);

// The record can be initialised again, and makes the same kind of device then.
void releaseRenderDevice(RenderDevice& device);

} // namespace korvane
