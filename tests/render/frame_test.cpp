#include "render/frame.h"

#include <filesystem>
#include <fstream>
#include <sstream>

#include "core/matrix_builders.h"
#include "render/lights.h"
#include "render/primitives.h"
#include "render/render_log.h"
#include "render/textures.h"
#include "render_test.h"

namespace korvane {
namespace {

Vec3 row3(const Matrix4& m) { return {m[12], m[13], m[14]}; }

// Where the matrices of the device put a point.
Vec3 toPixel(const RenderDevice& device, Vec3 point) {
    const Vec4 p = projectPointMatrix4({point.x, point.y, point.z, 1},
                                       device.viewMatrix * device.projectionMatrix);
    return transformPointMatrix4({p.x, p.y, p.z}, device.viewportMatrix);
}

TEST_F(RenderTest, LinesInSpaceMeetTheirPixels) {
    device.focalLength = height;
    setPerspectiveProjection(device);
    setViewMatrix(device, buildViewMatrix4({3, -2, -9}, {-0.2f, 0.1f, 1}, 20));
    setWorldMatrix(device, {});
    for (const Vec3 point : {Vec3{0, 0, 0}, Vec3{1, 0.5f, 2}, Vec3{-0.8f, 0.6f, 1}}) {
        begin();
        const Vec3 place = toPixel(device, point);
        const int x = static_cast<int>(std::lround(place.x)),
                  y = static_cast<int>(std::lround(place.y));
        drawScreenQuadColored(device, {.x = float(x), .y = float(y), .width = 1, .height = 1},
                              {1, 0, 0, 1});
        EXPECT_EQ(pixel(x, y) & 0xffffff, 0xff0000u);

        begin();
        for (const Vec3 way : {Vec3{1, 0, 0}, Vec3{0, 1, 0}})
            drawLine3D(device, point - way, point + way, {0, 1, 0, 1});
        const auto lines = picture();
        bool hit = false;
        for (int dy = -1; dy <= 1; ++dy)
            for (int dx = -1; dx <= 1; ++dx)
                hit |= (lines[(y + dy) * width + x + dx] & 0xffffff) == 0x00ff00;
        EXPECT_TRUE(hit) << x << ' ' << y;

        const Vec3 eye = row3(inverseMatrix4(device.viewMatrix).value());
        const Vec3 ray = unprojectScreenPoint(device, place.x, place.y) - eye;
        const float along = dotVec3(point - eye, ray) / dotVec3(ray, ray);
        EXPECT_LT(lengthVec3(eye + ray * along - point), 0.02f);
    }
}

TEST_F(RenderTest, PixelsNeedNotBeSquare) {
    std::array<float, 2> fromMiddle;
    for (const int aspect : {1, 2}) {
        device.pixelAspect = float(aspect);
        setPerspectiveProjection(device);
        setViewMatrix(device, buildViewMatrix4({0, 0, -9}, {0, 0, 1}, 0));
        fromMiddle[aspect - 1] = toPixel(device, {1, 0, 0}).x - width / 2;
    }
    EXPECT_GT(std::abs(fromMiddle[0]), 10);
    EXPECT_NEAR(fromMiddle[1], fromMiddle[0] / 2, 0.01f);
}

// Everything that a paint sets itself.
void paint(RenderDevice& device) {
    clearFrame(device);
    setRenderMode(device, toTarget(firstOffScreenTarget));
    clearFrame(device);
    setRenderMode(device, stageUntextured);
    drawScreenQuadColored(device, {.x = 0, .y = 0, .width = 64, .height = 64}, {0, 0.5f, 1, 1});
    setRenderMode(device, toTarget(mainRenderTarget));
    setTextureStage0(device, -1);
    drawScreenQuad(device, {.x = 10, .y = 10, .width = 100, .height = 80});
    setTextureStage0(device, 5);
    drawScreenQuad(device, {.x = 60, .y = 60, .width = 90, .height = 80});
    setRenderMode(device, stageUntextured);
}

TEST_F(RenderTest, PicturesComeBackAfterTheDeviceWasLost) {
    const std::vector<uint8_t> texels(16 * 4, 200);
    createTextureFromPixels(device, opaqueTexture, 5, 4, 4, {texels, 4, 4});
    setPointLight(device, 3, {1, 2, 3}, {1, 1, 1}, 1, 10);
    paint(device);
    const auto before = picture();
    EXPECT_GT(colourDistance(before[20 * width + 20], 0), 100);

    device.d3dDevice->simulate(DeviceStatus::deviceLost);
    EXPECT_FALSE(beginRenderFrame(device));
    device.d3dDevice->simulate(DeviceStatus::deviceNotReset);
    EXPECT_FALSE(beginRenderFrame(device)) << "the frame of the reset is not drawn";
    endRenderFrame(device);
    presentRenderFrame(device);
    ASSERT_TRUE(beginRenderFrame(device));
    paint(device);
    EXPECT_EQ(picture(), before);
}

TEST_F(RenderTest, NothingIsDrawnIntoATargetThatIsNotThere) {
    drawScreenQuad(device, {.x = 0, .y = 0, .width = 50, .height = 50});
    setRenderMode(device, toTarget(firstOffScreenTarget + 7));
    clearFrame(device);
    setViewportFull(device);
    drawScreenQuadColored(device, {.x = 0, .y = 0, .width = 150, .height = 50}, {1, 0, 0, 1});
    setRenderMode(device, toTarget(mainRenderTarget));
    drawScreenQuad(device, {.x = 100, .y = 100, .width = 10, .height = 10});
    const auto drawn = picture();
    EXPECT_EQ(drawn[10 * width + 10] & 0xffffff, 0xffffffu);
    EXPECT_EQ(drawn[10 * width + 100] & 0xffffff, 0u);
    EXPECT_EQ(drawn[105 * width + 105] & 0xffffff, 0xffffffu);
}

TEST_F(RenderTest, ViewportsAreCutToTheTarget) {
    setViewportRect(device, 0, -50, 100, 75);
    drawScreenQuad(device, {.x = 0, .y = -50, .width = 200, .height = 200});
    const auto drawn = picture();
    EXPECT_EQ(drawn[74 * width + 99] & 0xffffff, 0xffffffu);
    EXPECT_EQ(drawn[75 * width + 50] & 0xffffff, 0u);
    EXPECT_EQ(drawn[50 * width + 100] & 0xffffff, 0u);

    ASSERT_TRUE(initRenderDevice(device, 1023, 767).ok());
    EXPECT_EQ(device.viewportMatrix(0, 0), 511);
    EXPECT_EQ(device.viewportMatrix(3, 1), 383);
    EXPECT_TRUE(initRenderDevice(device, 0, 0).ok()) << "a window that is folded away";
}

TEST_F(RenderTest, TwoDevicesDoNotDisturbEachOther) {
    RenderDevice panel;
    ASSERT_TRUE(initRenderDevice(panel, 40, 30).ok());
    for (RenderDevice* each : {&device, &panel, &device, &panel}) {
        ASSERT_TRUE(beginRenderFrame(*each));
        clearFrame(*each);
        setRenderMode(*each, each == &panel ? blendAdditive : blendOff);
        drawScreenQuadColored(*each, {.x = 5, .y = 5, .width = 10, .height = 10}, {0.5f, 0, 0, 1});
        drawScreenQuadColored(*each, {.x = 5, .y = 5, .width = 10, .height = 10}, {0, 0.5f, 0, 1});
    }
    endRenderFrame(panel);
    EXPECT_EQ(panel.d3dDevice->readTarget()[10 * 40 + 10] & 0xffffff, 0x7f7f00u);
    EXPECT_EQ(pixel(10, 10) & 0xffffff, 0x007f00u);
    releaseRenderDevice(panel);
    EXPECT_FALSE(beginRenderFrame(panel));
    EXPECT_TRUE(initRenderDevice(panel, 40, 30).ok()) << "it can come back";
    releaseRenderDevice(panel);
}

TEST(RenderLog, StartsAnewWithEachRun) {
    const std::string path = testing::TempDir() + "lib3d_log.txt";
    setenv("KORVANE_FOLDER", testing::TempDir().c_str(), 1);
    std::ofstream(path) << "last run\n";
    writeRenderLog("it is off");
    renderLogEnabled = true;
    writeRenderLog("first");
    writeRenderLog("second");
    renderLogEnabled = false;
    std::ostringstream log;
    log << std::ifstream(path).rdbuf();
    std::filesystem::remove(path);
    unsetenv("KORVANE_FOLDER");
    EXPECT_EQ(log.str(), "first\nsecond\n");
}

} // namespace
} // namespace korvane
