#include "editing/tools/view_edit_tool.h"

#include "../editing_test.h"
#include "core/matrix_builders.h"
#include "core/object_kinds.h"
#include "editor/orbit_camera.h"
#include "modelling/primitives.h"
#include "render/transforms.h"
#include "scene/scene.h"

namespace korvane {
namespace {

struct ViewEditTool : EditingTest {
    void SetUp() override {
        EditingTest::SetUp();
        editor.cameraYaw = editor.cameraPitch = 0; // looks along -z
        editor.cameraDistance = 20;
    }

    // The larger `z`, the nearer it is to the eye.
    void addBall(float x, float z, uint32_t attribute = kindPlain) {
        Object ball = *buildUvSphereMesh(2, 8);
        ball.position = {x, 0, z};
        ball.attribute = attribute;
        ASSERT_TRUE(appendObject(theScene.worldObjects, std::move(ball)));
    }

    // As the view does for each picture.
    void paint() {
        updateOrbitCamera();
        setPerspectiveProjection(theRenderDevice);
        setViewMatrix(theRenderDevice, buildViewMatrix4(editor.cameraEye,
                                                        editor.cameraTarget - editor.cameraEye, 0));
    }

    void turn(int x, int y, bool button) {
        editor.viewMouseX = x;
        editor.viewMouseY = y;
        editor.mouseButtonState = button;
        runViewEditTool();
    }

    void click(int x = 320, int y = 240) {
        paint();
        editor.mousePressArea = areaView;
        turn(x, y, true);
        turn(x + 2, y, false);
    }
};

TEST_F(ViewEditTool, ADragTurnsTheCameraHoweverOftenThePointerIsRead) {
    addBall(0, 0);
    addBall(0, 5);
    editor.currentObjectIndex = 0;
    for (const int step : {1, 10, 100}) {
        const int yaw = editor.cameraYaw, pitch = editor.cameraPitch;
        paint();
        editor.mousePressArea = areaView;
        turn(100, 100, true);
        for (int moved = step; moved <= 100; moved += step) turn(100 + moved, 100 - moved, true);
        turn(200, 0, false);
        turn(300, 300, false); // the button is up
        EXPECT_EQ(editor.cameraYaw - yaw, 400) << step;
        EXPECT_EQ(editor.cameraPitch - pitch, -400) << step;
        EXPECT_EQ(editor.currentObjectIndex, 0) << "no click";
    }

    const int yaw = editor.cameraYaw;
    editor.mousePressArea = areaPanels;
    turn(0, 0, true);
    turn(100, 0, true);
    EXPECT_EQ(editor.cameraYaw, yaw) << "the press belongs to the panels";
}

TEST_F(ViewEditTool, AClickTakesTheNearestObjectThatIsShown) {
    addBall(0, 0);
    addBall(0, -8);
    addBall(0, 8, kindExterior);
    addBall(0, 15, 3); // of the kind that is never shown
    editor.currentObjectIndex = 0;
    click();
    EXPECT_EQ(editor.currentObjectIndex, 2);
    EXPECT_EQ(editor.secondObjectIndex, 0);
    EXPECT_TRUE(editor.objectInfoRequest);

    editor.currentObjectIndex = 1; // the camera follows it
    editor.exteriorObjectsVisible = false;
    click();
    EXPECT_EQ(editor.currentObjectIndex, 0);

    click(10, 10);
    EXPECT_EQ(editor.currentObjectIndex, 0) << "a click beside all objects";

    Object box = buildBoxMesh(1, 1, 1);
    box.position = {0, 0, 5};
    ASSERT_TRUE(appendObject(theScene.addedObjects, std::move(box)));
    click();
    EXPECT_TRUE(editor.addedObjectMode);
    EXPECT_EQ(editor.currentObjectIndex, 0);
}

// One sees through the near wall of a room.
TEST_F(ViewEditTool, AClickGoesThroughTheNearWallOfARoom) {
    Object room = buildTexturedBoxMesh(10, 10, 10);
    ASSERT_TRUE(appendObject(theScene.worldObjects, std::move(room)));
    addBall(0, 0);
    editor.currentObjectIndex = 0;
    click();
    EXPECT_EQ(editor.currentObjectIndex, 1);

    theScene.worldObjects[0]->attribute = kindPlain;
    click();
    EXPECT_EQ(editor.currentObjectIndex, 0);
}

} // namespace
} // namespace korvane
