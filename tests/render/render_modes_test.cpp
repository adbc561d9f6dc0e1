#include "render/render_modes.h"

#include "render/primitives.h"
#include "render/textures.h"
#include "render_test.h"

namespace korvane {
namespace {

constexpr ScreenRect everywhere{.x = 0, .y = 0, .width = 200, .height = 150};

TEST_F(RenderTest, BlendsByArithmetic) {
    using Channels = std::array<float, 3>;
    struct Case {
        RenderPreset mode;
        float (*mix)(float source, float alpha, float target);
    };
    const Channels below{0.8f, 0.4f, 0.2f}, above{0.5f, 0.25f, 1};
    const float alpha = 0.25f;
    for (const auto& [mode, mix] :
         {Case{blendOff, [](float s, float, float) { return s; }},
          Case{blendAlpha, [](float s, float a, float t) { return s * a + t * (1 - a); }},
          Case{blendAdditive, [](float s, float a, float t) { return std::min(1.0f, s * a + t); }},
          Case{blendDarken, [](float s, float, float t) { return s * t; }}}) {
        setRenderMode(device, blendOff);
        drawScreenQuadColored(device, everywhere, {below[0], below[1], below[2], 1});
        setRenderMode(device, mode);
        drawScreenQuadColored(device, everywhere, {above[0], above[1], above[2], alpha});
        uint32_t expected = 0;
        for (int k = 0; k < 3; ++k)
            expected = expected << 8 |
                       static_cast<uint32_t>(std::lround(255 * mix(above[k], alpha, below[k])));
        EXPECT_LE(colourDistance(pixel(50, 50), expected), 2) << mode.value;
    }
}

TEST_F(RenderTest, ADepthComparisonWithNeverChangesNothing) {
    setRenderMode(device, depthOn);
    setRenderMode(device, depthMode, modeNever);
    drawScreenQuadColored(device, everywhere, {1, 0, 0, 1});
    EXPECT_EQ(pixel(50, 50) & 0xffffff, 0xff0000u);
}

// Marks with the stencil presets, then shows where a mark is.
TEST_F(RenderTest, StencilPresetsMarkAndTest) {
    const auto mark = [&](RenderPreset mode, ScreenRect rect) {
        setRenderMode(device, passStencilOnly);
        setRenderMode(device, mode);
        drawScreenQuadColored(device, rect, {});
    };
    mark(stencilWriteOne, {.x = 50, .y = 0, .width = 100, .height = 100});
    const auto stencil = device.d3dDevice->readStencil();
    EXPECT_EQ(stencil[50 * width + 20], 0);
    EXPECT_EQ(stencil[50 * width + 70], 1);
    EXPECT_EQ(stencil[50 * width + 120], 1);
    EXPECT_EQ(pixel(70, 50) & 0xffffff, 0u) << "colours stay";

    setRenderMode(device, passStencilTested);
    setRenderMode(device, blendOff);
    setRenderMode(device, stencilWhereNotZero);
    drawScreenQuadColored(device, everywhere, {1, 0, 0, 1});
    const auto drawn = picture();
    for (const auto& [x, shown] : {std::pair{20, false}, {70, true}, {120, true}, {170, false}})
        EXPECT_EQ(drawn[50 * width + x] & 0xffffff, shown ? 0xff0000u : 0u) << x;
}

TEST_F(RenderTest, QuadsWaitTogetherAndKeepTheirStates) {
    const auto quad = [&](float x, float green) {
        drawScreenQuadColored(device, {.x = x, .y = 0, .width = 10, .height = 10},
                              {1, green, 0, 0.5f});
    };
    setRenderMode(device, depthOff);
    setRenderMode(device, quadBatchOpen);
    const int before = device.d3dDevice->counters().draws;
    for (int i = 0; i < 257; ++i) quad(0, 0);
    EXPECT_EQ(device.d3dDevice->counters().draws, before + 1);
    EXPECT_EQ(device.quadBatch.size(), 6u);
    quad(20, 0);
    setRenderMode(device, blendAlpha);
    quad(40, 1);
    drawScreenLine(device, {40, 5}, {60, 5}, {0, 0, 1, 1});
    const auto drawn = picture();
    EXPECT_EQ(drawn[5 * width + 25] & 0xffffff, 0xff0000u);
    EXPECT_LE(colourDistance(drawn[2 * width + 45], 0x7f7f00), 1);
    EXPECT_EQ(drawn[5 * width + 45] & 0xffffff, 0x0000ffu) << "what came later lies above";

    // A side that runs backwards shows the same rectangle.
    begin();
    setRenderMode(device, blendOff);
    drawScreenQuad(device, {.x = 60, .y = 50, .width = -20, .height = 30});
    EXPECT_EQ(pixel(50, 60) & 0xffffff, 0xffffffu);
}

// Such as the frames of a video, which all go into one slot.
TEST_F(RenderTest, WaitingQuadsKeepATextureThatIsReplaced) {
    setRenderMode(device, quadBatchOpen);
    for (const int grey : {80, 200}) {
        const std::vector<uint8_t> texels(16 * 4, uint8_t(grey));
        createTextureFromPixels(device, opaqueTexture, 5, 4, 4, {texels, 4, 4});
        setTextureStage0(device, 5);
        drawScreenQuad(device, {.x = float(grey) / 2, .y = 0, .width = 20, .height = 20});
    }
    const auto drawn = picture();
    EXPECT_EQ(drawn[10 * width + 50] & 0xff, 80u);
    EXPECT_EQ(drawn[10 * width + 110] & 0xff, 200u);
}

TEST_F(RenderTest, UnknownModesAndValuesChangeNothing) {
    const RenderSettings settings = device.settings;
    const auto states = [&] {
        std::vector<uint32_t> all;
        for (int state = 0; state < renderStateCount; ++state)
            all.push_back(device.d3dDevice->renderState(static_cast<RenderState>(state)));
        return all;
    };
    const auto before = states();
    for (const auto& [mode, value] : {std::pair{0, 1},
                                      {2, 1},
                                      {3, 1},
                                      {37, 1},
                                      {-5, 1},
                                      {4, 1},
                                      {6, 7},
                                      {12, 999},
                                      {12, -1},
                                      {17, 0},
                                      {18, 0},
                                      {21, 300},
                                      {24, 0},
                                      {27, 5},
                                      {34, 0},
                                      {36, 0}})
        setRenderMode(device, mode, value);
    EXPECT_EQ(states(), before);
    EXPECT_TRUE(device.settings == settings);
}

} // namespace
} // namespace korvane
