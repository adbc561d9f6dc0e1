// A device like that of the 3D view, and the pictures that it takes of the lit scene.
#pragma once

#include <gtest/gtest.h>

#include "../levels.h"
#include "core/flip.h"
#include "core/object_planes.h"
#include "lighting/draw/lit_picture.h"
#include "lighting/draw/scene_draw.h"
#include "lighting/draw/skinned_objects.h"
#include "lighting/lighting_run.h"
#include "physics/particles.h"
#include "render/frame.h"
#include "render/render_modes.h"
#include "render/screen_projection.h"
#include "render/textures.h"
#include "scene/lifecycle.h"
#include "scene/particle_mesh.h"
#include "scene/scene_device.h"
#include "scene/texture_loading.h"

namespace korvane {

using Picture = std::vector<uint32_t>;

inline Vec3 channelsOf(uint32_t pixel) {
    return {float(pixel >> 16 & 255), float(pixel >> 8 & 255), float(pixel & 255)};
}

inline int countDifferent(const Picture& a, const Picture& b, float tolerance = 4) {
    int count = 0;
    for (size_t i = 0; i < a.size(); ++i)
        count += lengthVec3(channelsOf(a[i]) - channelsOf(b[i])) > tolerance;
    return count;
}

struct LitStage : testing::Test {
    static constexpr int width = 320, height = 240;
    RenderDevice& device = theRenderDevice;
    std::vector<bool> hidden;
    bool hasViewTests = true;
    bool spotsFade = false;
    std::vector<int> truePictures; // of what lamps throw; the others are even

    void SetUp() override { open(); }
    void TearDown() override {
        freeParticleEmitters();
        endWorld();
    }

    void open() {
        startWorld();
        ASSERT_TRUE(openSceneDevice(device, width, height).ok());
        device.focalLength = height;
        resetScene(theScene);
        // Light that is even can be measured anywhere.
        for (const auto& [slot, texel] : {std::pair{textureSlots::halo, Bytes{0, 0, 0, 0}},
                                          {textureSlots::bumpFalloff, {255, 255, 255, 255}},
                                          {textureSlots::bumpVectors, {128, 128, 255, 255}}})
            if (std::ranges::count(truePictures, slot) == 0)
                createTextureFromPixels(device, alphaTexture, slot, 1, 1, {texel, 1, 1});
    }

    static void paint(Object& object, int16_t slot, std::array<uint8_t, 4> colour) {
        TextureSlot& texture = theScene.textureSlots[slot] = whiteTextureSlot(4);
        texture.hasAlpha = colour[3] < 255;
        for (size_t i = 0; i < texture.pixels.size(); ++i) texture.pixels[i] = colour[i % 4];
        uploadTexture(theScene, slot);
        setAllFacesTexture(object, slot);
    }

    static SceneObject& addCrate(Vec3 position, float side = 1, AddedKind kind = kindDynamic) {
        Object crate = buildScriptBoxMesh(side, side, side);
        crate.position = position;
        crate.attribute = kind;
        return *theScene.addedObjects[*appendObject(theScene.addedObjects, std::move(crate))];
    }

    // Its faces at the height of `y` become a mirror that hides nothing of its image.
    static void polish(Object& object, float y) {
        paint(object, 9, {255, 255, 255, 0});
        for (Face& face : object.faces) {
            face.selectMark = std::ranges::all_of(face.indices, [&](uint32_t index) {
                return object.vertices[index].localPosition.y + object.position.y == y;
            });
            if (!face.selectMark) face.texture = 0;
        }
        const float down = object.attribute == kindInterior ? -1 : 1;
        object.planes[0] = planeOnObject(object, {0, down, 0, -down * y});
        object.planeCount = 1;
    }

    static void light() {
        const auto failures = lightScene(theScene);
        ASSERT_TRUE(failures.ok() && failures->empty());
    }

    Picture shoot(Vec3 eye, Vec3 target, bool withShadows = true) {
        beginRenderFrame(device);
        clearFrame(device);
        SceneImage image = prepareLitPicture(theScene, eye, target - eye, hidden);
        if (!hasViewTests) {
            image.frustum = {};
            for (PlacedCell& cell : image.cells) cell.isInView = cell.isShown;
        }
        image.withParticles = true;
        image.spotsFade = spotsFade;
        drawLitPicture(std::move(image), withShadows);
        endRenderFrame(device);
        return device.d3dDevice->readTarget();
    }

    // With one red particle.
    Picture shootFire(Vec3 eye, Vec3 target, Vec3 fire, float size = 0.5f) {
        auto& fires = *(particleEmitters[0] = std::make_unique<ParticleEmitter>());
        fires.capacity = 1;
        addFixedParticle(fires, fire, {1, 0, 0}, size, textureSlots::white);
        Picture picture = shoot(eye, target);
        particleEmitters[0] = nullptr;
        return picture;
    }

    // With the camera of the last picture.
    Vec3 colourAt(const Picture& picture, Vec3 place) const {
        const auto at = ScreenProjection(device)(place);
        const bool isInside =
            at && at->x >= 0 && at->x < width - 1 && at->y >= 0 && at->y < height - 1;
        EXPECT_TRUE(isInside);
        return isInside ? channelsOf(picture[std::lround(at->y) * width + std::lround(at->x)])
                        : Vec3{};
    }
};

} // namespace korvane
