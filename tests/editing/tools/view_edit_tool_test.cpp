#include "editing/tools/view_edit_tool.h"

#include "../editing_test.h"
#include "core/light.h"
#include "core/matrix_builders.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/triangle.h"
#include "editing/bank_commands.h"
#include "editing/derived_objects.h"
#include "editing/edit_objects.h"
#include "editing/macro_language.h"
#include "editing/mode_commands.h"
#include "editing/replay.h"
#include "editing/tools/deformation.h"
#include "editing/tools/free_rotation.h"
#include "editing/tools/pick_object.h"
#include "editing/tools/rectangle_selection.h"
#include "editing/tools/selection_tools.h"
#include "editor/edit_modes.h"
#include "editor/orbit_camera.h"
#include "modelling/primitives.h"
#include "render/transforms.h"
#include "scene/scene.h"
#include "support/scene_print.h"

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

    void click(const Object& object, Vec3 local) {
        paint();
        const ScreenPoint at = *projectionOf(object)(local);
        click(int(at.x), int(at.y));
    }

    void band(PixelPoint from, PixelPoint to) {
        paint();
        editor.mousePressArea = areaView;
        editor.keyStates[VK_SPACE] = true;
        turn(from.x, from.y, true);
        editor.keyStates[VK_SPACE] = false;
        turn(to.x, to.y, true);
        turn(to.x, to.y, false);
    }

    void rightDrag(PixelPoint to, int moves) {
        editor.rightPressArea = areaView;
        editor.viewMouseMode = true;
        for (int i = 0; i <= moves; ++i) turn(to.x * i / moves, to.y * i / moves, false);
        editor.viewMouseMode = false;
        turn(to.x, to.y, false);
    }

    // Of side 4, and the current object.
    SceneObject& addCube(uint32_t kind, Vec3 position = {}, Vec3 rotation = {}) {
        Object cube = buildTexturedBoxMesh(4, 4, 4);
        cube.attribute = kind;
        cube.position = position;
        cube.rotation = rotation;
        SceneObject& added = **appendToScene(theScene.worldObjects, std::move(cube));
        makeCurrent(added);
        turn(0, 0, false);
        return added;
    }

    static auto selectedFaces() {
        return std::ranges::count(currentObject()->faces, 1, &Face::group);
    }
    static auto selectedVertices() {
        return std::ranges::count(currentObject()->vertices, 1, &Vertex::selectMark);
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
    click();
    EXPECT_EQ(editor.currentObjectIndex, 2);
    EXPECT_EQ(editor.secondObjectIndex, 2);
    EXPECT_TRUE(editor.viewMessageText.starts_with("No object is green now."));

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

TEST_F(ViewEditTool, AClickGoesThroughWhatIsTooNearToBeDrawn) {
    addBall(0, 0);
    theRenderDevice.nearPlane = 1;
    for (const auto& [gap, picked] : {std::pair(0.5f, 0), {1.5f, 1}}) {
        addBall(0, editor.cameraDistance - 2 - gap);
        paint();
        EXPECT_EQ(pickObject(rayThroughPixel({320, 240}))->number, picked) << gap;
        theScene.worldObjects.pop_back();
    }
}

// The judge tries every face where it lies in the world.
TEST_F(ViewEditTool, APickFindsTheFaceAndPointOfAFarAndTurnedObject) {
    for (const uint32_t kind : {kindInterior, kindPlain}) {
        Object mesh = *buildTorusMesh(4, 1.5f, 12);
        mesh.position = {3000, -200, 900};
        mesh.rotation = {50, 20, 70};
        mesh.attribute = kind;
        SceneObject& ring = **appendToScene(theScene.worldObjects, std::move(mesh));
        makeCurrent(ring);
        computeObjectWorldGeometry(ring);
        paint();
        int hits = 0;
        for (int y = 0; y < 480; y += 9)
            for (int x = 0; x < 640; x += 9) {
                const PickRay ray = rayThroughPixel({x, y});
                std::optional<TriangleCrossing> best;
                for (const Face& face : ring.faces) {
                    const auto hit = segmentCrossesTriangle(cornersOfFace(ring, face), ray.start,
                                                            ray.start + ray.direction * 40);
                    if (hit && hit->fromFront == (kind == kindInterior) &&
                        (!best || hit->parameter < best->parameter))
                        best = hit;
                }
                const auto picked = pickFaceOfCurrentObject(ray);
                ASSERT_EQ(picked.has_value(), best.has_value()) << x << ", " << y;
                if (!picked) continue;
                ++hits;
                EXPECT_LT(lengthVec3(picked->point - best->point), 0.02f);
                EXPECT_LT(dotVec3(picked->normal, ray.direction), 0);
                EXPECT_NEAR(ScreenProjection(theRenderDevice)(picked->point)->x, x, 0.2);
            }
        EXPECT_GT(hits, 100);
    }
}

TEST_F(ViewEditTool, KeysDecideWhichFacesAClickSelects) {
    addCube(kindPlain);
    ASSERT_TRUE(toggleFaceSelection());
    const struct {
        const char* what;
        bool control, shift;
        int faces;
    } clicks[] = {{"one more", false, true, 1},
                  {"the flat region", false, false, 2},
                  {"one less", true, true, 1},
                  {"all that hang together", true, false, 2}};
    for (const auto& [what, control, shift, faces] : clicks) {
        editor.keyStates[VK_CONTROL] = control;
        editor.keyStates[VK_SHIFT] = shift;
        click(330, 235);
        EXPECT_EQ(selectedFaces(), faces) << what;
    }
    ASSERT_TRUE(toggleVertexSelection());
    EXPECT_EQ(selectedVertices(), 4);
}

TEST_F(ViewEditTool, TheFaceBandCanLeaveOutWhatIsTurnedAway) {
    for (const auto& [kind, seen] : {std::pair{kindPlain, 2}, {kindInterior, 10}}) {
        addCube(kind, {500, 0, 0}, {0, 90, 0});
        editor.faceSelectionMode = true;
        editor.cullInSelection = false;
        band({639, 479}, {0, 0});
        EXPECT_EQ(selectedFaces(), 12);
        editor.cullInSelection = editor.keyStates[VK_MENU] = true;
        band({0, 0}, {639, 479});
        EXPECT_EQ(selectedFaces(), 12 - seen);
        editor.keyStates[VK_MENU] = false;
        band({0, 0}, {639, 479});
        EXPECT_EQ(selectedFaces(), seen);
    }
}

TEST_F(ViewEditTool, SeveralObjectsAreTakenByBandAndDoubleClick) {
    const SceneObject &behindTheEye = addCube(kindPlain, {0, 0, 40}),
                      &beside = addCube(kindPlain, {8, 0, 0}), &middle = addCube(kindPlain);
    ASSERT_TRUE(toggleMultipleSelection());
    band({240, 160}, {400, 320});
    EXPECT_TRUE(middle.selected);
    EXPECT_FALSE(behindTheEye.selected || beside.selected);
    const auto tellsOfLamps = [] {
        return editor.viewMessageText.find("Lamps and added objects stay") != std::string::npos;
    };
    EXPECT_FALSE(tellsOfLamps());
    theScene.lights = {{{0, 1, 0}, {1, 1, 1}, 1, 10}};
    band({240, 160}, {400, 320});
    EXPECT_TRUE(tellsOfLamps());
    editor.keyStates[VK_MENU] = true;
    band({240, 160}, {400, 320});
    editor.keyStates[VK_MENU] = false;
    EXPECT_FALSE(tellsOfLamps()) << "who lets objects go: " << editor.viewMessageText;
    band({240, 160}, {400, 320});
    const Vec3 target = editor.cameraTarget;
    click(beside, {});
    click(beside, {});
    EXPECT_TRUE(beside.selected && middle.selected);
    EXPECT_FALSE(toggleMode(EditMode::lights));
    paint();
    EXPECT_EQ(editor.cameraTarget, target) << "the next one is no longer where the user saw it";
    const ViewCamera shown = editor;
    editor.animationPlayState = true;
    updateOrbitCamera();
    EXPECT_EQ(editor.cameraTarget, beside.position) << "a game looks beside its player";
    editor.animationPlayState = false;
    static_cast<ViewCamera&>(editor) = shown; // as the end of a play does
    ASSERT_TRUE(toggleMultipleSelection());
    paint();
    EXPECT_EQ(editor.cameraTarget, beside.position) << "the wheel leads to it again";
}

TEST_F(ViewEditTool, AnInterruptedBandSelectsNothingAndIsNoClick) {
    const std::pair<const char*, std::function<void()>> interruptions[] = {
        {"a command or a lost focus", endDrags},
        {"Undo", [] { EXPECT_TRUE(undoLastCommand()); }},
        {"Tab", [] { editor.currentObjectIndex = 0; }}};
    addCube(kindPlain);
    editor.vertexSelectionMode = editor.keyStates[VK_SPACE] = true;
    for (const auto& [what, interrupt] : interruptions) {
        SceneObject& cube = addCube(kindPlain);
        ASSERT_TRUE(runUndoable("", [&] { return changePlacement(cube), Result<void>(); }));
        paint();
        editor.mousePressArea = areaView;
        turn(0, 0, true);
        turn(600, 400, true);
        interrupt();
        runViewEditTool();
        turn(600, 400, false);
        EXPECT_EQ(editor.rubberBand, RubberBand::none) << what;
        EXPECT_EQ(selectedVertices(), 0) << what;
    }
}

TEST_F(ViewEditTool, AStretchMakesAFrustumAtAnyRateAndIsOneStep) {
    for (const int moves : {5, 500}) {
        const SceneObject& cube = addCube(kindPlain);
        const auto before = scenePrint();
        ASSERT_TRUE(toggleDeformation(Deformation::stretch, 1));
        rightDrag({448, 336}, moves); // both factors are 2
        float volume = 0;
        for (const Face& face : cube.faces) {
            const auto [a, b, c] = cornersOfFace(cube, face, &Vertex::localPosition);
            volume += dotVec3(a, crossVec3(b, c)) / 6;
        }
        EXPECT_NEAR(std::abs(volume), 64 * 7 / 3.0, 0.01);

        click();
        rightDrag({448, 336}, moves);
        EXPECT_NEAR(boundingBox(cube).high.x, 8, 0.001) << "on from the committed shape";
        ASSERT_TRUE(undoLastCommand());
        EXPECT_EQ(scenePrint(), before);
        EXPECT_FALSE(isOn(EditMode::stretch));
    }
}

TEST_F(ViewEditTool, ADeformationReachesTheMorphFrames) {
    SceneObject& cube = addCube(kindPlain);
    MorphFrame& frame = cube.morphFrames.emplace_back();
    for (const Vertex& vertex : cube.vertices) frame.vertices.push_back({vertex.localPosition, {}});
    ASSERT_TRUE(toggleDeformation(Deformation::stretch, 1));
    rightDrag({448, 336}, 3);
    EXPECT_EQ(cube.morphFrames[0].vertices[0].normal, cube.vertices[0].normal);
    computeFrameNormals(cube); // shows the first frame, as opening a file does
    EXPECT_NEAR(boundingBox(cube).high.x, 4, 0.001);
}

TEST_F(ViewEditTool, ADeformationHarmsNoOtherMesh) {
    addCube(kindPlain);
    SceneObject& cube = addCube(kindPlain);
    ASSERT_TRUE(toggleDeformation(Deformation::stretch, 0));
    ASSERT_TRUE(replaceMesh(cube, buildBoxMesh(1, 1, 1)));
    rightDrag({384, 288}, 1); // both factors are 1
    EXPECT_NEAR(boundingBox(cube).high.x, 0.5, 0.001) << "not the shape from before the command";

    editor.currentObjectIndex = 0;
    const auto before = scenePrint();
    rightDrag({100, 100}, 3);
    EXPECT_EQ(scenePrint(), before);
    EXPECT_EQ(editor.stretchMode, 0);
}

TEST_F(ViewEditTool, TheClickThatEndsAFreeRotationSelectsNothing) {
    addCube(kindPlain, {0, 0, 6});
    const SceneObject& cube = addCube(kindPlain);
    ASSERT_TRUE(startFreeRotation());
    turn(280, 220, false); // from the menu
    turn(320, 240, false);
    click();
    EXPECT_EQ(cube.rotation, (Vec3{10, 5, 0}));
    EXPECT_EQ(currentObject(), &cube);
    EXPECT_FALSE(isFreeRotationActive());
}

TEST_F(ViewEditTool, ThingsAreSetDownOnTheSideThatIsSeen) {
    editor.cameraPitch = -900; // from above
    editor.poseAddedObject = std::make_unique<Object>(buildBoxMesh(3, 1, 1));
    editor.poseAddedObject->rotation = {0, 0, 90};
    for (const auto& [kind, floor] : {std::pair{kindInterior, 102.0f}, {kindPlain, 98.0f}}) {
        addCube(kind, {float(kind) * 50, 100, 0});
        ASSERT_TRUE(toggleLightPosing());
        click(5, 5);
        click();
        ASSERT_EQ(theScene.lightCount(), 1);
        EXPECT_NEAR(theScene.lights[0].position.y, floor - 0.25, 0.001);
        EXPECT_EQ(pickLightUnderCursor(), 0);
        ASSERT_TRUE(undoLastCommand() && toggleLightPosing() && toggleAddedPosing());

        click();
        click(); // through the first
        ASSERT_EQ(theScene.addedObjectCount(), 2);
        EXPECT_NEAR(theScene.addedObjects[1]->position.y, floor - 1.5, 0.001);
        ASSERT_TRUE(undoLastCommand() && undoLastCommand() && toggleAddedPosing());
    }
}

TEST_F(ViewEditTool, CopiesKeepWhatTheUserGaveTheObject) {
    const SceneObject& ground = addCube(kindPlain);
    Object model = buildBoxMesh(1, 1, 1);
    model.position = {50, 0, 0};
    model.text = "INIT:NO SHADOW";
    model.attribute = kindUnbreakable;
    model.propKind = propSphere;
    model.envMapping = 1;
    model.faces[0].selectMark = 1; // transparent
    parseObjectPropertyString(model);
    const ObjectTraits given = model;

    makeCurrent(**appendToScene(theScene.addedObjects, std::move(model)));
    ASSERT_TRUE(duplicateObjects() && getObjectToReplicate() && getBankObject(0));
    makeCurrent(**appendToScene(theScene.addedObjects, buildBoxMesh(2, 2, 2)));
    ASSERT_TRUE(replaceByBankObject(0));
    makeCurrent(ground);
    ASSERT_TRUE(toggleAddedPosing());
    click();

    ASSERT_EQ(theScene.addedObjectCount(), 4);
    for (const int copy : {1, 2, 3}) {
        const SceneObject& object = *theScene.addedObjects[copy];
        ObjectTraits expected = given;
        expected.name = object.name;
        if (copy == 2) { // it took the place of another object
            expected.attribute = kindDynamic;
            expected.propKind = propBox;
        }
        EXPECT_TRUE(object.traits() == expected) << copy;
        EXPECT_EQ(object.faces[0].selectMark, 1) << copy;
    }
}

TEST_F(ViewEditTool, LeavingTheAddedObjectsGivesTheSelectionOfBeforeTheClick) {
    addCube(kindInterior, {50, 0, 0});
    addCube(kindInterior);
    EXPECT_FALSE(toggleAddedObjectMode());
    ASSERT_TRUE(appendObject(theScene.addedObjects, buildBoxMesh(1, 1, 1)));
    click();
    ASSERT_TRUE(editor.addedObjectMode && toggleAddedObjectMode());
    EXPECT_EQ(editor.currentObjectIndex, 1);
    EXPECT_EQ(editor.secondObjectIndex, 0);
}

TEST_F(ViewEditTool, ADroppedTextureLeavesTheSelectionAlone) {
    SceneObject& cube = addCube(kindPlain);
    for (Face& face : cube.faces) face.group = 1;
    editor.thumbnailTextureSlot = 7;
    paint();
    for (const auto& [area, faces] : {std::pair{areaPanels, 0}, {areaView, 2}}) {
        editor.textureDragActive = true;
        editor.cursorArea = area;
        turn(330, 235, false);
        EXPECT_EQ(std::ranges::count(cube.faces, 7, &Face::texture), faces);
        EXPECT_FALSE(editor.textureDragActive);
    }
    EXPECT_EQ(selectedFaces(), 12);
}

TEST_F(ViewEditTool, AReplayRepeatsLargeBandsAndCreatedFaces) {
    const auto run = [](const char* line) {
        ASSERT_TRUE(runUndoable("", [&] {
            static_cast<void>(executeMacroLine(line));
            recordMacroText(line);
            return Result<void>();
        }));
    };
    run("ADD SPHERE 4.000 32");
    ASSERT_TRUE(currentObject());
    ASSERT_TRUE(toggleFaceSelection());
    band({0, 0}, {320, 479});
    ASSERT_GT(selectedFaces(), 500);
    run("FACES DEL");

    ASSERT_TRUE(toggleFaceSelection() && toggleFaceCreation());
    const SceneObject& ball = *currentObject();
    const uint32_t faces = ball.faceCount();
    for (const Vec3 near : {Vec3{0, 0, 4}, {0, 0, 4}, {0, 4, 0}, {0, -4, 0}}) {
        EXPECT_EQ(ball.faceCount(), faces) << "a corner counts once";
        editor.cameraYaw = 0; // the hand moves in each click, and the vertices lie close
        click(ball, near);
    }
    EXPECT_EQ(ball.faceCount(), faces + 1);

    const auto before = scenePrint();
    ASSERT_TRUE(replayJournal());
    EXPECT_EQ(scenePrint(), before);
}

TEST_F(ViewEditTool, ARestrictedSelectionStaysWithinTheEarlierOne) {
    addBall(0, 0);
    editor.currentObjectIndex = 0;
    editor.vertexSelectionMode = editor.keyStates[VK_SPACE] = true;
    editor.mousePressArea = areaView;
    paint();
    turn(0, 0, false);
    std::vector<Vertex>& vertices = theScene.worldObjects[0]->vertices;
    const auto selectAll = [&] {
        turn(1, 1, true);
        turn(639, 479, false);
        return vertices.size() - size_t(std::ranges::count(vertices, 0, &Vertex::selectMark));
    };
    vertices[3].selectMark = 1;
    toggleSelectionRestriction();
    EXPECT_EQ(vertices[3].selectMark, 0);
    EXPECT_EQ(selectAll(), 1u);
    toggleSelectionRestriction();
    EXPECT_EQ(selectAll(), vertices.size());
}

TEST_F(ViewEditTool, AClickThatTakesTheCameraAwayTellsTheWayOut) {
    addBall(0, 0);
    Object lawn = buildTexturedBoxMesh(400, 1, 400);
    lawn.position = {150, 6, -150};
    lawn.attribute = kindExterior;
    lawn.boundingRadius = 300;
    ASSERT_TRUE(appendObject(theScene.worldObjects, std::move(lawn)));
    editor.currentObjectIndex = 0;
    editor.cameraPitch = -400;
    click();
    EXPECT_EQ(editor.viewMessageText, "");
    click(320, 460);
    ASSERT_EQ(editor.currentObjectIndex, 1);
    EXPECT_NE(editor.viewMessageText.find("Fit object"), std::string::npos);
}

} // namespace
} // namespace korvane
