// Scene files as programs on the engine open them.
#include <gtest/gtest.h>

#include "lighting/draw/lit_picture.h"
#include "platform/files.h"
#include "ray_caster/ray_cast_scene.h"
#include "render/device_picture.h"
#include "render/frame.h"
#include "scene/file/open_scene_file.h"
#include "scene/lifecycle.h"
#include "scene/model_objects.h"
#include "scene/scene_device.h"

namespace korvane {
namespace {

std::string sample(const std::string& name) { return programFolder() + "/Data/Samples/" + name; }

struct Level {
    RenderDevice device;
    Scene scene;

    explicit Level(const std::string& name, bool withDevice = true) {
        scene.renderDevice = &device;
        if (withDevice) {
            const auto opened = openSceneDevice(device, 320, 240);
            EXPECT_TRUE(opened.ok()) << opened.reason();
        }
        const auto loaded = openSceneFile(scene, sample(name));
        EXPECT_TRUE(loaded.ok()) << loaded.reason();
    }

    PixelImage shoot(Vec3 eye, Vec3 direction) {
        if (beginRenderFrame(device)) {
            clearFrame(device);
            drawLitPicture(prepareLitPicture(scene, eye, direction));
        }
        endRenderFrame(device);
        return readDevicePicture(device);
    }
};

constexpr Vec3 eye{8, -7, 24}, look{-8, 6, -18};

TEST(Level, TwoAreDrawnSideBySideOnDevicesOfTheirOwn) {
    startWorld();
    {
        Level level("level.hov");
        ASSERT_FALSE(level.scene.vegetals.empty());
        const PixelImage alone = level.shoot(eye, look);
        size_t bright = 0;
        for (size_t i = 0; i < alone.pixels.size(); i += 4)
            bright += alone.pixels[i] + alone.pixels[i + 1] + alone.pixels[i + 2] > 150;
        EXPECT_GT(bright, alone.pixels.size() / 4 / 3);

        Level other("cellar.hov");
        other.shoot({}, look);
        EXPECT_EQ(level.shoot(eye, look).pixels, alone.pixels);
        EXPECT_FALSE(theRenderDevice.d3dDevice);
    }
    endWorld();
}

TEST(Level, IsFurnishedAndAskedByRaysWithoutAnyDevice) {
    startWorld();
    {
        Level level("level.hov", false);
        auto furniture = loadModelObjects(level.scene, sample("furniture.3d"));
        ASSERT_TRUE(furniture.ok()) << furniture.reason();
        EXPECT_EQ(furniture->report, "");
        for (Object& object : furniture->objects) {
            object.position += Vec3{0, -100, 0};
            const std::string name = object.name;
            // Any of its corners is seen from outside, in the picture that lies beside the model.
            const Vec3 corner = object.position + object.vertices[0].localPosition;
            const Vec3 middle = object.position;
            EXPECT_GT(object.faces[0].texture, 0) << name;
            ASSERT_TRUE(appendObject(level.scene.worldObjects, std::move(object)).ok());
            const RayCastScene rays = prepareRayCastScene(level.scene);
            const auto hit =
                intersectRayWithScene(rays, corner + 3 * (corner - middle),
                                      middle + 0.01f * (corner - middle), RayKind::camera);
            ASSERT_TRUE(hit) << name;
            EXPECT_EQ(rays.objects[hit->object].mesh->source->name, name);
            level.scene.worldObjects.pop_back();
        }
    }
    endWorld();
}

} // namespace
} // namespace korvane
