#include "render/render_modes.h"

#include <bit>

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
          Case{blendDarken, [](float s, float, float t) { return s * t; }},
          Case{blendInvertedAlpha,
               [](float s, float a, float t) { return s * (1 - a) + t * a; }}}) {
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

// --- Every mode with every value, by the numbers that programs keep -----------------------------

TEST_F(RenderTest, EveryDepthValueComparesOrSwitches) {
    struct Case {
        int value;
        std::array<bool, 3> drawn; // nearer than what is there, as far, farther
        bool written = true;
    };
    for (const auto& [value, drawn, written] :
         {Case{0, {true, true, true}, false}, Case{265, {true, true, true}, false},
          Case{1, {true, true, false}}, Case{264, {true, true, false}},
          Case{17, {true, true, false}, false}, Case{256, {true, false, false}},
          Case{257, {false, false, true}}, Case{258, {true, true, true}},
          Case{259, {true, true, false}}, Case{260, {false, true, true}},
          Case{261, {false, true, false}}, Case{262, {true, false, true}},
          Case{263, {true, true, false}}, Case{266, {true, true, false}}}) {
        begin();
        setRenderMode(device, 1, 1);
        setRenderMode(device, 1, 258);
        drawScreenQuadUV(device, 0.5f, everywhere, {0, 0, 1, 1});
        setRenderMode(device, 1, 266);
        setRenderMode(device, 1, value);
        for (int i = 0; i < 3; ++i)
            drawScreenQuadUV(device, 0.25f + 0.25f * i, {10.0f * i, 0, 10, 10}, {1, 0, 0, 1});
        setRenderMode(device, 1, 1);
        setRenderMode(device, 1, 257); // seen where something nearer was written
        drawScreenQuadUV(device, 0.3f, {0, 5, 10, 5}, {0, 1, 0, 1});
        const auto all = picture();
        for (int i = 0; i < 3; ++i)
            EXPECT_EQ((all[2 * width + 10 * i + 5] & 0xffffff) == 0xff0000, drawn[i])
                << value << ' ' << i;
        EXPECT_EQ((all[7 * width + 5] & 0xffffff) == 0x00ff00, written && drawn[0]) << value;
    }
}

TEST_F(RenderTest, EveryStencilValueMarksOrTests) {
    using Marks = std::array<int, 4>;
    const Marks before{0, 1, 2, 255};
    const auto column = [](int i) { return ScreenRect{10.0f * i, 0, 10, 10}; };
    struct Case {
        int value;
        Marks after;
        std::array<bool, 4> drawn{true, true, true, true};
    };
    for (const auto& [value, after, drawn] :
         {Case{22, {1, 2, 3, 0}}, Case{23, {255, 0, 1, 254}}, Case{24, {1, 1, 1, 1}},
          Case{65, {0, 0, 0, 0}}, Case{32, {1, 2, 3, 255}}, Case{33, {0, 0, 1, 254}},
          Case{25, before, {true, false, false, false}},
          Case{26, before, {false, true, false, false}},
          Case{28, before, {true, false, true, true}}, Case{29, before, {false, true, true, true}},
          Case{30, before, {false, true, true, true}}, Case{31, before, {true, true, false, false}},
          Case{258, before}, Case{74, {1, 0, 0, 0}, {false, true, true, true}},
          Case{75, {0, 0, 0, 0}, {false, true, true, true}},
          Case{76, before, {true, false, false, false}}, Case{1007, {7, 7, 7, 7}},
          Case{2002, before, {false, false, true, false}}}) {
        begin();
        setRenderMode(device, 9, 21);
        setRenderMode(device, 12, 258);
        for (int i = 0; i < 4; ++i) {
            setRenderMode(device, 12, 1000 + before[i]);
            drawScreenQuadColored(device, column(i), {0, 0, 1, 1});
        }
        setRenderMode(device, 12, value);
        drawScreenQuadColored(device, everywhere, {1, 0, 0, 1});
        const auto all = picture();
        const auto marks = device.d3dDevice->readStencil();
        for (int i = 0; i < 4; ++i) {
            EXPECT_EQ(marks[5 * width + 10 * i + 5], after[i]) << value << ' ' << i;
            EXPECT_EQ((all[5 * width + 10 * i + 5] & 0xffffff) == 0xff0000, drawn[i])
                << value << ' ' << i;
        }
    }
}

// Where something is counted behind a surface, by the pass and the way of counting.
TEST_F(RenderTest, PassesMarkBehindSurfacesOnlyWhereAsked) {
    for (const auto& [pass, value, mark] :
         {std::tuple{19, 22, 0}, {34, 22, 1}, {34, 23, 255}, {34, 24, 1}, {19, 24, 0}}) {
        begin();
        setRenderMode(device, 9, 20);
        drawScreenQuadUV(device, 0.2f, everywhere, {0, 0, 1, 1});
        setRenderMode(device, 9, pass);
        setRenderMode(device, 12, value);
        drawScreenQuadUV(device, 0.4f, everywhere, {1, 0, 0, 1});
        EXPECT_EQ(device.d3dDevice->readStencil()[10 * width + 10], mark) << pass << ' ' << value;
        EXPECT_EQ(pixel(10, 10) & 0xffffff, 0x0000ffu);
    }
    begin();
    setRenderMode(device, 9, 20);
    setRenderMode(device, 9, 35);
    drawScreenQuadUV(device, 0.2f, everywhere, {1, 0, 0, 1});
    setRenderMode(device, 6, 0);
    drawScreenQuadUV(device, 0.4f, everywhere, {0, 1, 0, 1});
    EXPECT_EQ(pixel(10, 10) & 0xffffff, 0u) << "depth alone hides what comes behind it";
}

TEST_F(RenderTest, EveryStageValueCombinesTextures) {
    const auto texture = [&](int slot, uint8_t grey) {
        createTextureFromPixels(device, opaqueTexture, slot, 4, 4,
                                {std::vector<uint8_t>(64, grey), 4, 4});
    };
    texture(1, 102);
    texture(2, 51);
    const auto shown = [&](std::initializer_list<std::pair<int, int>> modes) {
        begin();
        setTextureStage0(device, 1);
        setTextureStage1(device, 2);
        for (const auto& [mode, value] : modes) setRenderMode(device, mode, value);
        drawScreenQuadColored(device, everywhere, {0.5f, 0.5f, 0.5f, 1});
        return int(pixel(10, 10) & 0xff);
    };
    EXPECT_NEAR(shown({{5, 1}}), 51, 1);
    EXPECT_NEAR(shown({{5, 6}}), 51, 1);
    EXPECT_NEAR(shown({{5, 81}}), 230, 1);
    EXPECT_NEAR(shown({{5, 0}}), 128, 1) << "no texture";
    EXPECT_NEAR(shown({{5, 1}, {14, 1}, {14, 6}}), 10, 1);
    EXPECT_NEAR(shown({{5, 1}, {14, 1}, {14, 81}}), 102, 1);
    EXPECT_NEAR(shown({{5, 1}, {14, 81}, {14, 0}}), 128, 1) << "no textures";
}

// What drawing reads later: by state, or by the name of a setting.
TEST_F(RenderTest, EveryOtherValueSetsItsStateOrSetting) {
    struct StateCase {
        int mode, value;
        RenderState state;
        uint32_t expected;
    };
    for (const auto& [mode, value, state, expected] : std::initializer_list<StateCase>{
             {4, 4, RS_CULLMODE, CULL_CW},
             {4, 5, RS_CULLMODE, CULL_CCW},
             {4, 0, RS_CULLMODE, CULL_NONE},
             {5, 82, RS_WRAP0, 3},
             {5, 82, RS_WRAP1, 3},
             {5, 83, RS_WRAP0, 0},
             {5, 83, RS_WRAP1, 0},
             {10, 1, RS_LIGHTING, 1},
             {10, 1, RS_SPECULARENABLE, 1},
             {10, 0, RS_LIGHTING, 0},
             {15, 54, RS_LIGHTING, 1},
             {15, 54, RS_SPECULARENABLE, 1},
             {15, 0, RS_SPECULARENABLE, 0},
             {15, 1, RS_SPECULARENABLE, 1},
             {11, 4, RS_SLOPESCALEDEPTHBIAS, std::bit_cast<uint32_t>(-2.0f)},
             {13, 1, RS_DITHERENABLE, 1},
             {13, 0, RS_DITHERENABLE, 0},
             {21, 128, RS_ALPHAREF, 128},
             {21, 257, RS_ALPHAFUNC, CMP_GREATER},
             {21, 264, RS_ALPHATESTENABLE, 1},
             {21, 265, RS_ALPHATESTENABLE, 0},
             {31, 0, RS_CLIPPING, 0},
             {31, 1, RS_CLIPPING, 1},
             {32, 1, RS_ANTIALIASEDLINEENABLE, 1},
             {32, 0, RS_ANTIALIASEDLINEENABLE, 0}}) {
        setRenderMode(device, mode, value);
        EXPECT_EQ(device.d3dDevice->renderState(state), expected) << mode << ' ' << value;
    }

    struct SettingCase {
        int mode, value;
        const char* name;
        int expected;
    };
    for (const auto& [mode, value, name, expected] :
         std::initializer_list<SettingCase>{{7, 8, "Y", 1},
                                            {7, 9, "Y", 0},
                                            {7, 15, "X", 1},
                                            {7, 16, "X", 0},
                                            {8, 37, "M", 0},
                                            {8, 36, "M", 1},
                                            {1, 17, "Q", 17},
                                            {4, 5, "P", 1},
                                            {4, 4, "P", 0},
                                            {6, 18, "N", 1},
                                            {6, 49, "N", 1},
                                            {6, 58, "N", 2},
                                            {6, 1, "N", 0},
                                            {7, 11, "Z", 1},
                                            {7, 12, "Z", 0},
                                            {7, 67, "W", 1},
                                            {7, 66, "W", 0},
                                            {17, 53, "E", 0},
                                            {17, 52, "E", 1},
                                            {28, 73, "L", 2},
                                            {28, 74, "L", 3},
                                            {28, 69, "L", 0},
                                            {28, 68, "L", 1},
                                            {33, 77, "I", 1},
                                            {33, 78, "I", 0},
                                            {9, 57, "J", 57},
                                            {9, 13, "J", 13},
                                            {9, 34, "U", 1},
                                            {9, 19, "U", 0},
                                            {16, 50, "K", 0},
                                            {16, 51, "K", 1},
                                            {18, 53, "d", 0},
                                            {18, 52, "d", 1},
                                            {18, 54, "d", 2},
                                            {19, 56, "e", 0},
                                            {19, 55, "e", 1},
                                            {22, 0, "R", 0},
                                            {22, 1, "R", 1},
                                            {23, 59, "b", 1},
                                            {23, 62, "b", 0},
                                            {23, 60, "a", 1},
                                            {23, 70, "a", 2},
                                            {23, 0x0c00, "a", 0},
                                            {23, 0x0c00, "c", 2},
                                            {23, 0x1c00, "c", 0},
                                            {23, 0x0400, "c", 3},
                                            {23, 0x3c00, "c", 0},
                                            {23, 0x4005, "c", 3},
                                            {23, 60, "a", 1},
                                            {23, 0x3c00 + 61, "a", 0},
                                            {23, 61, "c", 3},
                                            {24, 63, "F", 1},
                                            {24, 64, "F", 2},
                                            {24, 73, "F", 0},
                                            {24, 79, "H", 1},
                                            {24, 80, "H", 0},
                                            {29, 72, "V", 0},
                                            {29, 71, "V", 1},
                                            {30, 0, "Stencil : Replace at End", 0},
                                            {30, 1, "Stencil : Replace at End", 1},
                                            {35, 15, "B", 15},
                                            {35, 16, "B", 1},
                                            {35, 0, "B", 1},
                                            {36, 265, "PC", 0},
                                            {36, 264, "PC", 1}}) {
        setRenderMode(device, mode, value);
        EXPECT_EQ(getRenderSettingValue(device.settings, name), expected) << mode << ' ' << value;
    }

    for (const auto& [value, sampler, filter] : {std::tuple{84, 0, TEXF_LINEAR},
                                                 {85, 1, TEXF_LINEAR},
                                                 {86, 0, TEXF_NONE},
                                                 {87, 1, TEXF_NONE}}) {
        setRenderMode(device, 34, value);
        for (const SamplerState state : {SAMP_MAGFILTER, SAMP_MINFILTER})
            EXPECT_EQ(device.d3dDevice->samplerState(sampler, state), uint32_t(filter)) << value;
        EXPECT_EQ(device.d3dDevice->samplerState(sampler, SAMP_MIPFILTER), uint32_t{TEXF_NONE});
    }
    setTextureStage0(device, -1);
    EXPECT_EQ(device.d3dDevice->samplerState(0, SAMP_MINFILTER), uint32_t{TEXF_LINEAR})
        << "off-screen pictures are smooth";

    for (const auto& [value, target] : {std::pair{14, 38}, {39, 39}, {13, 13}}) {
        setRenderMode(device, 9, value);
        EXPECT_EQ(device.renderTarget, target) << value;
    }
    for (const auto& [value, count] : {std::pair{38, 1}, {47, 10}, {1, 1}}) {
        setRenderMode(device, 8, value);
        EXPECT_TRUE(device.renderTargetsEnabled);
        EXPECT_EQ(device.renderTargetCount, count) << value;
    }
    setRenderMode(device, 8, 0);
    EXPECT_FALSE(device.renderTargetsEnabled);
    for (const auto& [mode, offset] : {std::pair{20, &device.bumpTextureOffset},
                                       {25, &device.displaceTextureOffset},
                                       {26, &device.horizonTextureOffset}}) {
        setRenderMode(device, mode, 700);
        EXPECT_EQ(*offset, 700) << mode;
    }
}

TEST(RenderSettings, AreReadAndWrittenByName) {
    RenderSettings settings;
    for (const auto& [name, value] : std::initializer_list<std::pair<const char*, int>>{
             {"PC", 1},  {"B", 1}, {"H", 1}, {"I", 0},
             {"J", 20},  {"K", 1}, {"L", 1}, {"Q", 1},
             {"M", 1},   {"N", 0}, {"O", 0}, {"P", 0},
             {"R", 1},   {"T", 0}, {"S", 0}, {"U", 0},
             {"W", 0},   {"X", 0}, {"Y", 0}, {"Z", 0},
             {"D", 256}, {"a", 0}, {"c", 0}, {"b", 0},
             {"E", 1},   {"G", 0}, {"F", 0}, {"d", 1},
             {"e", 1},   {"V", 1}, {"A", 0}, {"Pixel Shaders 2.0", 0}}) {
        EXPECT_EQ(getRenderSettingValue(settings, name), value) << name;
        getRenderSettingRef(settings, name) = 7;
        EXPECT_EQ(getRenderSettingValue(settings, name), 7) << name;
    }
    EXPECT_TRUE(settings.others.empty());
    EXPECT_EQ(getRenderSettingValue(settings, "T32"), missingSetting);
    EXPECT_EQ(findRenderSetting(settings, "T32"), nullptr);
    getRenderSettingRef(settings, "T32") = 0;
    EXPECT_EQ(settings.textures32Bit, 0);

    EXPECT_EQ(getRenderSettingValue(settings, "my fog"), missingSetting);
    addRenderSetting(settings, "my fog");
    int& fog = getRenderSettingRef(settings, "my fog");
    EXPECT_EQ(fog, 0);
    fog = 12;
    addRenderSetting(settings, "my fog");
    EXPECT_EQ(*findRenderSetting(settings, "my fog"), 12);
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
