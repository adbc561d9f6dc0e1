#include "render/lights.h"

#include "core/matrix_builders.h"
#include "render/draw_container.h"
#include "render_test.h"

namespace korvane {
namespace {

TEST_F(RenderTest, FindsTheNearestOfTheFirstLights) {
    const auto nearest = [&](Vec3 point, int except = -1) {
        return findNearestLightExcept(device, except, point);
    };
    for (const int light : {3, 7, 9, 70}) {
        setPointLight(device, light, {light * 1.0f, 0, 0}, {1, 1, 1}, 1, 10);
        if (light != 9) enableLight(device, light);
    }
    EXPECT_EQ(nearest({9, 0, 0}), 7);
    EXPECT_EQ(nearest({70, 0, 0}), 7);
    EXPECT_EQ(nearest({9, 0, 0}, 7), 3);
    EXPECT_EQ(nearest({5, 0, 0}), 3) << "the first of two at one distance";
    applyLight(device, 3);
    applyLight(device, 7);
    EXPECT_EQ(nearest({9, 0, 0}), -1);
    for (const int outside : {-1, 1024}) {
        setPointLight(device, outside, {}, {}, 1, 1);
        enableLight(device, outside);
        applyLight(device, outside);
        EXPECT_EQ(computeLightFalloff(device, outside, {1, 1, 1}, {0, 1, 0}), Vec3{});
    }
}

TEST_F(RenderTest, LightFallsOffWithTheDistance) {
    setPointLight(device, 0, {0, 4, 0}, {1, 0.5f, 0.25f}, 0.5f, 4);
    struct Case {
        Vec3 point, normal;
        float expected; // red
    };
    for (const auto& [point, normal, expected] :
         {Case{{0, 0, 0}, {0, 3, 0}, 1 / (4 * 0.5f)}, Case{{0, 2, 0}, {0, 1, 1}, std::sqrt(0.5f)},
          Case{{0, -0.01f, 0}, {0, 1, 0}, 0}, Case{{0, 0, 0}, {0, -1, 0}, 0},
          Case{{0, 0, 0}, {}, 0}}) {
        const Vec3 light = computeLightFalloff(device, 0, point, normal);
        EXPECT_NEAR(light.x, expected, 1e-5f);
        EXPECT_NEAR(light.z, expected / 4, 1e-5f);
    }
    EXPECT_TRUE(std::isfinite(computeLightFalloff(device, 0, {0, 4, 0}, {0, 1, 0}).x));
}

// The colour of each pixel of a sphere follows from its normal.
TEST_F(RenderTest, LightsASphereByTheEquation) {
    VertexBufferContainer sphere;
    sphere.flags = withNormal | withUv;
    constexpr int rows = 60, columns = 120;
    createVertexBufferContainer(sphere, (rows + 1) * (columns + 1), rows * columns * 6);
    lockContainerVertices(sphere);
    for (int r = 0, vertex = 0, triangle = 0; r <= rows; ++r)
        for (int c = 0; c <= columns; ++c, ++vertex) {
            const float a = float(M_PI) * r / rows, b = 2 * float(M_PI) * c / columns;
            const Vec3 n{std::sin(a) * std::cos(b), std::cos(a), std::sin(a) * std::sin(b)};
            setContainerVertexPosition(sphere, vertex, n);
            setContainerVertexNormal(sphere, vertex, n);
            if (r == rows || c == columns) continue;
            setContainerTriangle(sphere, triangle++, vertex, vertex + 1, vertex + columns + 1);
            setContainerTriangle(sphere, triangle++, vertex + 1, vertex + columns + 2,
                                 vertex + columns + 1);
        }
    unlockContainer(sphere);

    device.focalLength = 400;
    setPerspectiveProjection(device);
    setViewMatrix(device, buildViewMatrix4({0, 0, -8}, {0, 0, 1}, -90));
    const Vec3 light = normalizeVec3({1, 0.5f, 1});
    setDirectionalLight(device, 666, light * 7, {0.8f, 0.4f, 0.2f});
    enableLight(device, 666);
    setAmbientLight(device, {0.1f, 0, 0.2f});
    setRenderMode(device, specularOff);
    setRenderMode(device, lightingOn);
    for (const RenderPreset culling : {cullClockwise, cullCounterClockwise}) {
        setRenderMode(device, culling);
        device.currentContainer = &sphere;
        drawCurrentContainer(device);
    }
    EXPECT_EQ(device.frameTriangleCount, 2 * rows * columns * 2);

    const auto drawn = picture();
    const Vec3 eye{0, 0, -8};
    int checked = 0;
    for (int y = 5; y < height; y += 6)
        for (int x = 5; x < width; x += 6) {
            const Vec3 ray = normalizeVec3(unprojectScreenPoint(device, float(x), float(y)) - eye);
            const float b = dotVec3(eye, ray), root = b * b - dotVec3(eye, eye) + 1;
            const uint32_t pixel = drawn[y * width + x] & 0xffffff;
            if (std::abs(root) < 0.05f) continue;
            if (root < 0) {
                EXPECT_EQ(pixel, 0u);
                continue;
            }
            const Vec3 normal = eye + ray * (-b - std::sqrt(root));
            const float facing = std::max(0.0f, -dotVec3(normal, light));
            const uint32_t expected = uint32_t(255 * (0.1f + 0.8f * facing)) << 16 |
                                      uint32_t(255 * 0.4f * facing) << 8 |
                                      uint32_t(255 * (0.2f + 0.2f * facing));
            EXPECT_LE(colourDistance(pixel, expected), 4) << x << ' ' << y;
            ++checked;
        }
    EXPECT_GT(checked, 100);
}

} // namespace
} // namespace korvane
