// The 3D device beside OpenGL programs written for just one purpose.
#include <cstring>

#include "compare.h"
#include "patch_wall.h"

namespace korvane::bench {
namespace {

using namespace wall;

class OurProgram {
public:
    explicit OurProgram(const Scene& scene) : scene_(scene) {
        device_ = *Device3d::create({.width = width, .height = height});
        for (const auto& patch : scene.vertices) {
            vertices_.push_back(std::make_shared<DeviceBuffer>(patch.size() * sizeof(Vertex)));
            std::memcpy(vertices_.back()->lock().data(), patch.data(),
                        patch.size() * sizeof(Vertex));
            indices_.push_back(std::make_shared<DeviceBuffer>(scene.indices.size() * 4));
            std::memcpy(indices_.back()->lock().data(), scene.indices.data(),
                        scene.indices.size() * 4);
        }
        for (const auto& texels : scene.textures) {
            textures_.push_back(DeviceTexture::create(textureSize, textureSize, 1, FMT_A8R8G8B8));
            std::memcpy(textures_.back()->lockRect(0).bytes, texels.data(), texels.size() * 4);
        }
        for (int i = 0; i < 3; ++i) {
            device_->setLight(i, scene.suns[i]);
            device_->lightEnable(i, true);
        }
        device_->setMaterial({{1, 1, 1, 1}, {1, 1, 1, 1}, {}, 1});
        device_->setRenderState(RS_LIGHTING, 1);
        device_->setSamplerState(0, SAMP_MAGFILTER, TEXF_LINEAR);
        device_->setSamplerState(0, SAMP_MINFILTER, TEXF_LINEAR);
        device_->setTransform(TS_VIEW, scene.view);
        device_->setTransform(TS_PROJECTION, scene.projection);
        device_->setFVF(FVF_XYZ | FVF_NORMAL | FVF_TEX1);
        context_ = eglGetCurrentContext();
    }

    void makeCurrent() {
        eglMakeCurrent(eglGetCurrentDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, context_);
    }

    void frame() {
        device_->clear(CLEAR_TARGET | CLEAR_ZBUFFER);
        for (int object = 0; object < objectCount; ++object) {
            device_->setTransform(TS_WORLD, scene_.worlds[object]);
            device_->setTexture(0, textures_[object % textureCount]);
            device_->setStreamSource(vertices_[object]);
            device_->setIndices(indices_[object]);
            device_->drawIndexedPrimitive(0, 2 * cells * rows);
        }
        glFinish();
    }

    std::vector<uint32_t> picture() { return device_->readTarget(); }

    // Textures reach the graphics card with the first draw that needs them, and leave it with the
    // next picture.
    void upload(const std::vector<std::vector<uint32_t>>& levels) {
        device_->present();
        const int side = int(std::sqrt(levels[0].size()));
        const auto texture = DeviceTexture::create(side, side, int(levels.size()), FMT_A8R8G8B8);
        for (int level = 0; level < int(levels.size()); ++level)
            std::memcpy(texture->lockRect(level).bytes, levels[level].data(),
                        levels[level].size() * 4);
        device_->setTexture(0, texture);
        device_->drawIndexedPrimitive(0, 1);
        glFinish();
        device_->setTexture(0, nullptr);
    }

private:
    const Scene& scene_;
    std::shared_ptr<Device3d> device_;
    std::vector<std::shared_ptr<DeviceBuffer>> vertices_, indices_;
    std::vector<std::shared_ptr<DeviceTexture>> textures_;
    EGLContext context_;
};

const Group device3d("device3d", [] {
    const Scene scene;
    OurProgram ours(scene);
    BareProgram bare(scene);
    compareFrames("2,000 objects, 200,000 faces, 64 textures, 3 lights", ours, bare);

    constexpr int side = 1024;
    std::vector<std::vector<uint32_t>> levels;
    for (int size = side; size > 0; size /= 2) levels.emplace_back(size * size, 0xff808080u);
    compare(
        "upload a 1024 x 1024 texture with its levels", "bare OpenGL",
        [&] {
            ours.makeCurrent();
            ours.upload(levels);
        },
        [&] {
            bare.makeCurrent();
            bare.upload(levels);
        });
    ours.makeCurrent();
});

} // namespace
} // namespace korvane::bench
