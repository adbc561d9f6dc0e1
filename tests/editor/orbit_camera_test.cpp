#include "editor/orbit_camera.h"

#include "editor_test.h"

namespace korvane {
namespace {

void expectNear(Vec3 value, Vec3 expected) {
    for (int axis = 0; axis < 3; ++axis) EXPECT_NEAR(value[axis], expected[axis], 1e-3) << axis;
}

using OrbitCamera = EditorTest;

TEST_F(OrbitCamera, LooksFromItsAnglesAndDistance) {
    resetEditorState();
    const struct {
        int yaw, pitch;
        float distance;
        Vec3 eye;
    } cases[] = {
        {512, -128, 15, {10.403f, -2.926f, 10.403f}}, // of the first picture
        {1024, 0, 10, {10, 0, 0}},
        {1024 - 8192, 0, 10, {10, 0, 0}}, // turned on and on
        {300, 1024, 10, {0, 10, 0}},
        {1024, 0, 0, {0.1f, 0, 0}}, // a script asks for it, to see with the eyes of an object
    };
    for (const auto& [yaw, pitch, distance, eye] : cases) {
        editor.cameraYaw = yaw;
        editor.cameraPitch = pitch;
        editor.cameraDistance = distance;
        updateOrbitCamera();
        expectNear(editor.cameraEye, eye);
    }
}

TEST_F(OrbitCamera, CirclesTheCurrentObjectWithoutDrifting) {
    resetEditorState();
    editor.cameraPanOffset = {0, 1, 0};
    for (int turn = 0; turn < 3; ++turn) updateOrbitCamera();
    expectNear(editor.cameraTarget, {0, 1, 0});

    for (float x : {10.0f, 20.0f})
        ASSERT_TRUE(appendObject(theScene.worldObjects, triangleAt({x, 0, 0})));
    editor.currentObjectIndex = 1;
    for (int turn = 0; turn < 3; ++turn) updateOrbitCamera();
    expectNear(editor.cameraTarget, {20, 1, 0});

    editor.currentObjectIndex = 5; // deleted meanwhile
    updateOrbitCamera();
    EXPECT_EQ(editor.currentObjectIndex, 0);
    expectNear(editor.cameraTarget, {10, 1, 0});

    editor.multipleSelectionMode = true;
    editor.currentObjectIndex = 1;
    keepViewForPicks();
    expectNear(editor.cameraTarget, {10, 1, 0});
    expectNear(editor.cameraPanOffset, {0, 1, 0}); // nobody has shifted the view
    editor.multipleSelectionMode = false;
    updateOrbitCamera();
    expectNear(editor.cameraTarget, {20, 1, 0});
}

} // namespace
} // namespace korvane
