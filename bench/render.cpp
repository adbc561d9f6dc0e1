// The render device beside an OpenGL program written for the same scene.
#include "compare.h"
#include "patch_wall.h"
#include "render/draw_container.h"
#include "render/frame.h"
#include "render/lights.h"
#include "render/render_modes.h"
#include "render/textures.h"
#include "render/transforms.h"

namespace korvane::bench {
namespace {

using wall::BareProgram, wall::Scene;

// Each object as a scene has it: one part with a texture, and a place of its own.
class RenderProgram {
public:
    explicit RenderProgram(const Scene& scene) : scene_(scene), containers_(scene.vertices.size()) {
        if (!initRenderDevice(device_, wall::width, wall::height)) std::abort();
        for (size_t object = 0; object < containers_.size(); ++object) {
            VertexBufferContainer& container = containers_[object];
            container.flags = withNormal | withUv;
            createVertexBufferContainer(container, int(scene.vertices[object].size()),
                                        int(scene.indices.size()));
            lockContainerVertices(container);
            int number = 0;
            for (const auto& [place, normal, uv] : scene.vertices[object]) {
                setContainerVertexPosition(container, number, {place[0], place[1], place[2]});
                setContainerVertexNormal(container, number, {normal[0], normal[1], normal[2]});
                setContainerVertexUV(container, number++, {uv[0], uv[1]});
            }
            for (size_t i = 0; i < scene.indices.size(); i += 3)
                setContainerTriangle(container, int(i / 3), scene.indices[i], scene.indices[i + 1],
                                     scene.indices[i + 2]);
            unlockContainer(container);
            container.drawnByParts = true;
            container.parts.push_back({.endIndex = uint32_t(scene.indices.size()),
                                       .texture = int(object % wall::textureCount)});
        }
        for (int slot = 0; slot < wall::textureCount; ++slot) {
            std::vector<uint8_t> pixels;
            for (const uint32_t texel : scene.textures[slot])
                for (const int shift : {16, 8, 0, 24}) pixels.push_back(uint8_t(texel >> shift));
            createTextureFromPixels(device_, opaqueTexture, slot, wall::textureSize,
                                    wall::textureSize,
                                    {pixels, wall::textureSize, wall::textureSize});
        }
        context_ = eglGetCurrentContext();
    }
    ~RenderProgram() { releaseRenderDevice(device_); }

    void makeCurrent() {
        eglMakeCurrent(eglGetCurrentDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, context_);
    }

    void frame() {
        beginRenderFrame(device_);
        clearFrame(device_);
        device_.d3dDevice->setTransform(TS_PROJECTION, scene_.projection);
        device_.d3dDevice->setTransform(TS_VIEW, scene_.view);
        for (int light = 0; light < 3; ++light) {
            const auto& [x, y, z] = scene_.suns[light].place;
            const auto& [red, green, blue] = scene_.suns[light].diffuse;
            const Vec3 way = normalizeVec3({x, y, z});
            device_.d3dDevice->setLight(
                light, {true, {way.x, way.y, way.z}, {red, green, blue}, {1, 1, 1}, 0, 0});
            enableLight(device_, light);
        }
        setRenderMode(device_, specularOff);
        setRenderMode(device_, lightingOn);
        for (size_t object = 0; object < containers_.size(); ++object) {
            setWorldMatrix(device_, Matrix4{scene_.worlds[object]});
            device_.currentContainer = &containers_[object];
            drawCurrentContainer(device_);
        }
        endRenderFrame(device_);
        glFinish();
    }

    std::vector<uint32_t> picture() { return device_.d3dDevice->readTarget(); }

    // From a picture in memory to the graphics card.
    void upload(const TextureImage& image) {
        device_.settings.mipChains = true;
        createTextureFromPixels(device_, opaqueTexture, textureSlots::firstFree, image.width,
                                image.height, image);
        setTextureStage0(device_, textureSlots::firstFree);
        device_.d3dDevice->drawIndexedPrimitive(0, 1);
        glFinish();
        setTextureStage0(device_, textureSlots::noTexture);
        releaseTextureSlot(device_.textureTable, textureSlots::firstFree);
        device_.d3dDevice->present();
    }

private:
    const Scene& scene_;
    RenderDevice device_;
    std::vector<VertexBufferContainer> containers_;
    EGLContext context_;
};

const Group render("render", [] {
    const Scene scene;
    RenderProgram ours(scene);
    BareProgram bare(scene);
    wall::compareFrames("2,000 containers, 200,000 faces, 64 textures, 3 lights", ours, bare);

    constexpr int side = 1024;
    const std::vector<uint8_t> pixels(side * side * 4, 128);
    compare(
        "make a 1024 x 1024 texture with its levels", "bare OpenGL",
        [&] {
            ours.makeCurrent();
            ours.upload({pixels, side, side});
        },
        [&] {
            bare.makeCurrent();
            bare.uploadAndMakeLevels(pixels, side);
        },
        "both start from the RGBA picture alone");
    ours.makeCurrent();
});

} // namespace
} // namespace korvane::bench
