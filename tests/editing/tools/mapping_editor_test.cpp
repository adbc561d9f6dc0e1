#include "editing/tools/mapping_editor.h"

#include "../editing_test.h"
#include "editing/mode_commands.h"
#include "editing/tools/mapping_drags.h"
#include "editing/tools/overlay_windows.h"
#include "editing/tools/view_edit_tool.h"
#include "editing/uv_commands.h"
#include "editor/command_ids.h"
#include "editor/edit_modes.h"
#include "editor/spray_colour.h"
#include "scene/scene.h"

namespace korvane {
namespace {

constexpr std::array<Vec2, 4> startUv{{{0.25f, 0.25f}, {0.5f, 0.25f}, {0.5f, 0.5f}, {0.25f, 0.5f}}};

// A quad of two selected faces, all its points selected.
struct MappingEditor : EditingTest {
    void SetUp() override {
        EditingTest::SetUp();
        ASSERT_TRUE(initRenderDevice(theRenderDevice, 1000, 800));
        Object quad;
        for (const Vec2 uv : startUv)
            quad.vertices.push_back({.localPosition = {uv.x * 8, uv.y * 4, 0}, .uv = uv});
        quad.faces = {{.indices = {0, 1, 2}, .group = 1}, {.indices = {0, 2, 3}, .group = 1}};
        ASSERT_TRUE(appendObject(theScene.worldObjects, std::move(quad)));
        editor.currentObjectIndex = 0;
        editor.cursorArea = editor.mousePressArea = editor.rightPressArea = areaView;
        ASSERT_TRUE(toggleMappingView());
        runViewEditTool();
    }

    static Object& quad() { return *theScene.worldObjects[0]; }
    static Vec2 pixelOf(Vec2 uv) { return Vec2{10, 279} + uv * 512; }

    static void moveTo(Vec2 pixel) {
        editor.viewMouseX = int(std::lround(pixel.x));
        editor.viewMouseY = int(std::lround(pixel.y));
        runViewEditTool();
    }

    static void begin(bool& button, Vec2 from, Vec2 to, int moves = 5) {
        moveTo(from);
        button = true;
        for (int i = 0; i <= moves; ++i) moveTo(from + (to - from) * (float(i) / float(moves)));
    }

    static void drag(bool& button, Vec2 from, Vec2 to, int moves = 5) {
        begin(button, from, to, moves);
        button = false;
        runViewEditTool();
    }

    static void expectUv(const std::function<Vec2(Vec2)>& wanted) {
        for (size_t i = 0; i < startUv.size(); ++i)
            EXPECT_LT(lengthVec2(quad().vertices[i].uv - wanted(startUv[i])), 1e-4f) << i;
    }

    static Vec2 unmoved(Vec2 uv) { return uv; }

    bool &left = editor.mouseButtonState, &right = editor.viewMouseMode;
};

TEST_F(MappingEditor, TheWindowFitsIntoASmallView) {
    for (const auto& [width, height] : std::vector<std::pair<int, int>>{{494, 489}, {494, 329}}) {
        ASSERT_TRUE(initRenderDevice(theRenderDevice, width, height));
        const auto [frame, closeBox, title] = mappingWindowLayout();
        EXPECT_GE(frame.y, 0) << height;
        EXPECT_LE(frame.x + frame.width, float(width)) << height;
        EXPECT_LE(closeBox.x + closeBox.width, frame.x + frame.width) << height;
        const MappingProjection view;
        const ScreenRect square = mappingSquare();
        EXPECT_LT(lengthVec2(view.toScreen({1, 0}) - Vec2{square.x + square.width, square.y}),
                  0.01f);
    }
}

TEST_F(MappingEditor, ADragIsOneStepWithOneResultAtAnyRate) {
    const Vec2 low = pixelOf(startUv[0]) - Vec2{2, 2}, high = pixelOf(startUv[2]) + Vec2{2, 2};
    const struct {
        const char* what;
        bool& button;
        Vec2 from, to;
        Vec2 (*wanted)(Vec2);
    } cases[] = {
        {"move",
         right,
         {400, 700},
         {464, 572},
         [](Vec2 uv) {
             return uv + Vec2{0.125f, -0.25f};
         }},
        {"twice as wide",
         left,
         high,
         {2 * high.x - low.x, high.y},
         [](Vec2 uv) {
             return Vec2{2 * uv.x - (0.25f - 2.0f / 512), uv.y};
         }},
        {"a quarter turn",
         right,
         low,
         {high.x, low.y},
         [](Vec2 uv) {
             return Vec2{0.75f - uv.y, uv.x};
         }},
    };
    for (const auto& row : cases)
        for (const int moves : {5, 500}) {
            SCOPED_TRACE(row.what + (" in " + std::to_string(moves)));
            drag(row.button, row.from, row.to, moves);
            expectUv(row.wanted);
            EXPECT_EQ(undoCount(), 1);
            ASSERT_TRUE(undoLastCommand());
            expectUv(unmoved);
        }

    drag(right, low + Vec2{1, 1}, low + Vec2{1, 1});
    begin(left, high, high + Vec2{50, 50});
    endDrags();
    moveTo(high);
    EXPECT_EQ(undoCount(), 0) << "a click on a handle, and a drag that was broken off";
}

TEST_F(MappingEditor, AStoredPointIsReadByPointsAndByFaces) {
    ASSERT_TRUE(storeSelectedPoint());
    ASSERT_TRUE(projectSelectedFacesRound());
    ASSERT_TRUE(readStoredPoint());
    expectUv([](Vec2) { return Vec2{0.375f, 0.375f}; });
    ASSERT_TRUE(gatherFacesAtStoredPoint());
    EXPECT_LT(lengthVec2(quad().vertices[3].uv - Vec2{0.325f, 0.425f}), 1e-4f);
}

TEST_F(MappingEditor, OnlyPointsOfSelectedFacesAreSelected) {
    const auto selected = [] {
        std::string marks;
        for (const Vertex& vertex : quad().vertices) marks += vertex.selectMark ? '1' : '0';
        return marks;
    };
    quad().faces[1].group = 0;
    drag(left, {800, 100}, {810, 110});
    EXPECT_EQ(selected(), "1111") << "beside the window";
    drag(left, pixelOf({0.1f, 0.1f}), pixelOf({0.9f, 0.9f}));
    EXPECT_EQ(selected(), "1110");
    drag(left, pixelOf(startUv[1]), pixelOf(startUv[1]) + Vec2{2, 0});
    EXPECT_EQ(selected(), "0100") << "a click";
    drag(left, {200, 265}, {200, 265});
    EXPECT_EQ(selected(), "0100") << "the title";
    drag(left, {538, 270}, {538, 270});
    EXPECT_EQ(selected(), "0100") << "the close box";
    EXPECT_EQ(editor.pendingCommand, CommandId::mappingMode);
}

TEST_F(MappingEditor, DetachedFacesLeaveTheirNeighboursAlone) {
    quad().morphFrames = {{"open", std::vector<MorphVertex>(4)}};
    quad().morphFrames[0].vertices[2].position = {7, 0, 0};
    quad().faces[1].group = 0;
    ASSERT_TRUE(detachSelectedMapping());
    EXPECT_FALSE(detachSelectedMapping()) << "nothing is shared any more";
    ASSERT_TRUE(movePoints(UvPoints::ofSelectedFaces, [](Vec2) { return Vec2{}; }));
    ASSERT_EQ(quad().vertexCount(), 6u);
    EXPECT_EQ(quad().corner(quad().faces[1], 1).uv, startUv[2]);
    EXPECT_EQ(quad().corner(quad().faces[0], 2).uv, Vec2{});
    EXPECT_EQ(quad().morphFrames[0].vertices.at(quad().faces[0].indices[2]).position.x, 7);
}

TEST_F(MappingEditor, AProjectionGoesByTheAxesOfTheObject) {
    editor.cameraEye = {10, 0, 1};
    ASSERT_TRUE(projectSelectedFacesFlat());
    expectUv([](Vec2 uv) { return Vec2{0.5f, uv.y * 4 - 1}; }); // seen from its edge
    quad().rotation = {0, 90, 0};
    ASSERT_TRUE(projectSelectedFacesFlat());
    expectUv([](Vec2 uv) { return uv * 4 - Vec2{1, 1}; });
}

TEST_F(MappingEditor, AWallSeenOnADiagonalIsNotLaidOntoALine) {
    editor.cameraTarget = {};
    for (const float turn : {0.0f, 90.0f})
        for (const Vec3 eye : {Vec3{-10, 0, -10}, Vec3{10, -10, -10}, Vec3{-7, 7, 7}}) {
            quad().rotation = {0, turn, 0};
            editor.cameraEye = eye;
            ASSERT_TRUE(projectSelectedFacesFlat());
            const auto [low, high] = *boundsOfSelectedPoints(quad());
            EXPECT_EQ(high - low, (Vec2{1, 1})) << turn << " degrees, eye at x " << eye.x;
        }
}

TEST_F(MappingEditor, WhatIsProjectedCanBeReadFromBothSides) {
    for (const bool isBehind : {false, true}) {
        editor.cameraEye = {0, 0, isBehind ? 10.0f : -10.0f};
        ASSERT_TRUE(projectSelectedFacesFlat());
        expectUv([&](Vec2 uv) {
            const Vec2 place = uv * 4 - Vec2{1, 1};
            return Vec2{isBehind ? 1 - place.x : place.x, place.y};
        });
    }
}

TEST_F(MappingEditor, AProjectedPictureLiesAlikeOnFloorsThatSlantALittle) {
    editor.cameraEye = {0, -10, 1};
    editor.cameraTarget = {};
    std::vector<Vec2> onLevelFloor;
    for (const Vec3 rotation : {Vec3{90, 0, 0}, {91, 0, 0}, {89, 0, 0}, {90, 1, 0}, {90, -1, 0}}) {
        quad().rotation = rotation;
        ASSERT_TRUE(projectSelectedFacesFlat());
        std::vector<Vec2> uvs;
        for (const Vertex& vertex : quad().vertices) uvs.push_back(vertex.uv);
        if (onLevelFloor.empty()) onLevelFloor = uvs;
        EXPECT_EQ(uvs, onLevelFloor) << rotation.x << ' ' << rotation.y;
    }
}

TEST_F(MappingEditor, TheShownRangeIsNeverEmpty) {
    for (int i = 0; i < 30; ++i) narrowMappingRange();
    EXPECT_GT(editor.uvRangeMax[0], editor.uvRangeMin[0]);
    ASSERT_TRUE(mergeSelectedPoints());
    showSelectedPoints();
    EXPECT_NEAR(editor.uvRangeMin[1], 0.37f, 1e-6f);
    EXPECT_NEAR(editor.uvRangeMax[1], 0.38f, 1e-6f);
}

TEST_F(MappingEditor, FacesFarBesideThePictureAreFound) {
    for (Vertex& vertex : quad().vertices) {
        vertex.uv.x += 30;
        vertex.selectMark = 0;
    }
    showSelectedPoints();
    EXPECT_NEAR(editor.uvRangeMin[0], 30 + startUv[0].x, 0.02f);
    EXPECT_NEAR(editor.uvRangeMax[0], 30 + startUv[2].x, 0.02f);
}

TEST_F(MappingEditor, ATextureFollowsThePointerUntilAClick) {
    ASSERT_TRUE(toggleMappingView());
    startMappingRotation();
    for (const float x : {30.0f, 200.0f}) moveTo({x, 0});
    const auto turned = [](Vec2 uv) { return Vec2{1, 1} - uv; };
    expectUv(turned);
    startMappingTranslation();
    moveTo({225, 50});
    right = true;
    runViewEditTool();
    EXPECT_FALSE(right) << "or a menu would open";
    moveTo({500, 500});
    expectUv([&](Vec2 uv) { return turned(uv) + Vec2{0.5f, 1}; });
    EXPECT_EQ(undoCount(), 2);
}

TEST_F(MappingEditor, TheSprayWindowGivesTheColourThatItShows) {
    editor.mappingViewShown = false;
    editor.texturePaintingMode = true;
    const struct {
        Vec2 press;
        Vec3 colour;
    } presses[] = {
        {{111, 185}, {0.2253f, 0.5f, 0.2747f}}, // the middle of the field
        {{65, 80}, {0.1126f, 0.25f, 0.1374f}},  // a quarter of the bar
        {{157, 80}, {0.6126f, 0.75f, 0.6374f}},
        {{21, 264}, {1, 1, 0}}, // a new colour has no shade
    };
    for (const auto& [press, colour] : presses) {
        drag(left, press, press);
        const auto [red, green, blue, alpha] = paintColor();
        EXPECT_LT(lengthVec3(Vec3{red, green, blue} - colour), 0.02f) << press.x;
    }
}

} // namespace
} // namespace korvane
