#include <algorithm>
#include <bit>
#include <functional>
#include <vector>

#include "modeller.h"

#include "animation/key_blend.h"
#include "app/commands.h"
#include "app/scene_files.h"
#include "core/object_kinds.h"
#include "dialogs/file_questions.h"
#include "editing/edit_objects.h"
#include "editing/key_commands.h"
#include "editing/undo.h"
#include "editor/command_ids.h"
#include "editor/copied_skeleton.h"
#include "editor/playback.h"
#include "lighting/draw/scene_image.h"
#include "modelling/primitives.h"
#include "player/animation_script.h"
#include "player/player.h"
#include "render/frame.h"
#include "scene/file/scene_file.h"
#include "scene/lifecycle.h"
#include "script_api/scene_builtins.h"
#include "view/draw_morphed.h"
#include "view/main_view.h"

namespace korvane {
namespace {

ObjectList& world = theScene.worldObjects;
ObjectList& added = theScene.addedObjects;

struct Animation : Modeller {
    // Turned, far from the origin, and with its pivot beside its middle.
    static SceneObject& box(ObjectList& list, float size = 2) {
        Object mesh = buildTexturedBoxMesh(size, 4, 6);
        for (Vertex& vertex : mesh.vertices) vertex.localPosition += Vec3{1, 2, 3};
        mesh.name = "BOX";
        mesh.position = {100, -20, 30};
        mesh.rotation = {10, 35, -70};
        SceneObject& object = **appendToScene(list, std::move(mesh));
        makeCurrent(object);
        return object;
    }

    // At key k it has gone 10 k along x, and has turned.
    static void walk(SceneObject& object, int keyCount) {
        static_cast<void>(allocateAnimationKeys(keyCount));
        for (int key = 1; key <= keyCount; ++key) {
            applyAnimationKey(key);
            object.position.x += 10 * float(key);
            object.rotation.y += 50 * float(key);
            ASSERT_TRUE(storeObjectsAnimationKey(false));
        }
        applyAnimationKey(0);
    }

    static void step(float frames) {
        editor.frameTimeStep = frames;
        stepAnimationPlayback();
    }

    void act(CommandId command) {
        editor.pendingCommand = command;
        settle();
    }

    static Bytes saved() { return encodeOpenScene({})->bytes; }
};

TEST_F(Animation, KeysPlayAtOneSpeedWhateverTheFrameRate) {
    SceneObject& door = box(world);
    walk(door, 3);
    editor.scriptRenderParams.single = false;
    for (const int pictures : {1, 7, 150}) {
        startAnimationPlayback();
        door.changed = 0;
        for (int i = 0; i < pictures; ++i) step(150.0f / float(pictures));
        EXPECT_NEAR(door.position.x, 115, 1e-2) << pictures;
        EXPECT_FALSE(door.changed) << "its buffer would be built for every picture";
        step(200); // half way from the last key back to the first
        EXPECT_NEAR(door.position.x, 115, 1e-2);
        step(75);
        EXPECT_NEAR(door.position.x, 102.5, 1e-2);
        EXPECT_EQ(theScene.animation.loopCount, 1);
        stopAnimationPlayback();
    }
}

TEST_F(Animation, EveryEndOfAPlayRunsCloseOnceAndLeavesTheFileAsItWas) {
    SceneObject& door = box(world);
    SceneObject& crate = box(added);
    crate.castsShadow = 0;
    walk(door, 2);
    theScene.sceneScript = "int closed;\nvoid OPEN() { PARAMETER1 = 7; SPEED = 20; }\n"
                           "void LOOP() { }\nvoid CLOSE() { closed = closed + 1; }";
    ASSERT_EQ(compileAnimationScript(), std::vector<std::string>());
    ScriptProgram& program = *animationScript();
    const ScriptWord* closed =
        getScriptVariable(program, scriptGlobals, findScriptGlobalIndex(program, "closed")).words;
    settle();
    const Bytes before = saved();

    const std::vector<std::function<void()>> ends{
        [&] { key(Qt::Key_F3); },
        [] { step(1000); },
        [] { playback.endRequested = true, step(1); },
        [] { editor.scriptRenderParams.executeScript = false, stopAnimationPlayback(); },
    };
    int32_t plays = 0;
    for (const auto& end : ends) {
        startAnimationPlayback();
        step(10);
        keepMeshUntilPlayEnds(crate);
        crate.vertices[0].localPosition.y += 1;
        crate.visible = crate.animated = editor.interactionsEnabled = false;
        crate.position.z = 5;
        ASSERT_TRUE(appendObject(added, buildTexturedBoxMesh(1, 1, 1)));
        end();
        ASSERT_FALSE(editor.animationPlayState) << plays;
        EXPECT_EQ(std::bit_cast<int32_t>(*closed), ++plays);
        EXPECT_TRUE(crate.visible && crate.animated && editor.interactionsEnabled);
        settle();
        EXPECT_TRUE(saved() == before) << plays;
    }
}

TEST_F(Animation, AGameMaySetTheNumberOfKeysAlone) {
    SceneObject& door = box(world);
    const Vec3 place = door.position;
    const CameraKey camera = currentCameraKey();
    editor.cameraRenderParam = true;
    for (const auto& [keyCount, whilePlaying] :
         {std::pair{1, false}, {40, false}, {3, false}, {900, true}}) {
        if (!whilePlaying) theScene.animation.keyCount = keyCount;
        startAnimationPlayback();
        theScene.animation.keyCount = keyCount;
        for (int i = 0; i < keyCount; ++i) {
            step(100);
            EXPECT_EQ(door.position, place) << keyCount;
            EXPECT_EQ(editor.cameraEye, camera.eye) << keyCount;
        }
        stopAnimationPlayback();
    }
}

// A game goes on to its next level: the end of the old play must not touch that.
TEST_F(Animation, ALevelThatTakesThePlaceOfAPlayedOneStaysWhole) {
    box(world), box(added);
    theScene.sceneScript = "void OPEN() { PARAMETER1 = 7; }\nvoid LOOP() { PARAMETER1 = 8; }";
    theScene.scriptParameterWords[0] = 3;
    const Bytes level = saved();
    const std::vector<std::pair<const char*, std::function<void()>>> ways{
        {"opened", [&] { ASSERT_TRUE(installSceneFile(theScene, *decodeSceneFile(level))); }},
        {"built",
         [] {
             resetScene(theScene);
             box(world), box(added);
         }},
    };
    using Act = std::function<void()>;
    const std::vector<std::pair<const char*, std::function<void(const Act&)>>> plays{
        {"in the view",
         [](const Act& bringNextLevel) {
             startAnimationPlayback();
             step(1);
             bringNextLevel();
         }},
        {"by its owner",
         [](const Act& bringNextLevel) {
             SteppedPlay play(2);
             EXPECT_TRUE(play.nextFrame());
             bringNextLevel();
             EXPECT_FALSE(play.nextFrame());
         }},
        {"until it tells something",
         [](const Act& bringNextLevel) {
             int told = 0;
             const auto tell = std::exchange(scriptHost.showMessage, [&](const std::string&) {
                 if (told++ == 0) bringNextLevel();
             });
             startAnimationPlayback();
             EXPECT_GT(told, 0);
             scriptHost.showMessage = tell;
         }},
        {"for a movie",
         [](const Act& bringNextLevel) {
             startAnimationRecording({[&] { return bringNextLevel(), true; }, [] {}});
             step(1);
             recordShownFrame();
         }},
    };
    for (const auto& [how, bringNextLevel] : ways)
        for (const auto& [played, playUntil] : plays) {
            SCOPED_TRACE(std::string(how) + ", played " + played);
            playUntil(bringNextLevel);
            EXPECT_FALSE(editor.animationPlayState);
            startAnimationPlayback();
            stopAnimationPlayback();
            EXPECT_EQ(world.size(), 1u);
            EXPECT_EQ(added.size(), 1u);
            EXPECT_EQ(theScene.scriptParameterWords[0], 3);
        }
}

TEST_F(Animation, ExportsAndRecordingsGetEvenFramesUpToTheLastKey) {
    SceneObject& door = box(world);
    SceneObject& crate = box(world); // goes the same way, moved by the script
    walk(door, 2);
    applyAnimationKey(1);
    theScene.sceneScript = "float x;\nvoid OPEN() { x=100; toggleWorldAnim(1,OFF); }\n"
                           "void LOOP() { x+=0.01*SPEED*TIME_DT; setXYZ(1,x,0,0); }";
    const std::vector<float> expected{100, 105, 110, 115};
    std::vector<float> seen;
    const auto take = [&] {
        EXPECT_NEAR(crate.position.x, door.position.x, 0.6);
        EXPECT_GT(editor.frameTimeStep, 0.1) << "scripts divide by it";
        seen.push_back(door.position.x);
        return true;
    };
    for (SteppedPlay play(2); play.nextFrame();) take();
    EXPECT_EQ(seen, expected);
    EXPECT_EQ(door.position.x, 110);

    seen.clear();
    int finished = 0;
    theScene.animation.speed = 200;
    startAnimationRecording({take, [&] { ++finished; }});
    while (editor.animationPlayState) settle();
    EXPECT_EQ(seen, expected);
    EXPECT_EQ(finished, 1);
}

// In the view, in its movies and in all others.
TEST_F(Animation, KeysHoldTheirObjectsAndTheCameraKeepsToWhatLoopMoves) {
    SceneObject& lift = box(world);
    SceneObject& crate = box(added);
    walk(lift, 2);
    theScene.sceneScript =
        "int x; int seen; float column;\n"
        "void OPEN() { x=0; toggleAddedAnim(0,OFF); FocusAdded(0); Camera(200,-60,8); }\n"
        "void LOOP() { drawText3DParam(\"X\",x+7,-2,8,1,1,1,1);\n"
        "x=x+7; setAddedXYZ(0,x,-2,8); setXYZ(0,0,x,0); column=xProj(x,-2,8);\n"
        "seen=isMouseOnAdded(0)*isAddedVisible(0); }";
    ASSERT_EQ(compileAnimationScript(), std::vector<std::string>());
    const auto global = [&program = *animationScript()](const char* name) {
        return getScriptVariable(program, scriptGlobals, findScriptGlobalIndex(program, name))
            .words;
    };
    const ScriptWord *column = global("column"), *seen = global("seen");
    const float middle = float(theRenderDevice.width) / 2;
    editor.viewMouseX = int(middle);
    editor.viewMouseY = theRenderDevice.height / 2;
    int pictures = 0;
    const auto isRight = [&] {
        EXPECT_EQ(lift.position.y, -20) << "its keys hold it";
        EXPECT_EQ(crate.position.x, float(7 * ++pictures));
        EXPECT_EQ(editor.cameraTarget, crate.position);
        EXPECT_NEAR(column->f, middle, 1);
        EXPECT_EQ(seen->i, 1);
        return pictures < 3;
    };
    startAnimationRecording({isRight, [] {}});
    while (editor.animationPlayState) settle();
    EXPECT_EQ(pictures, 3);

    pictures = 0;
    for (SteppedPlay play(2); play.nextFrame();) isRight();
    EXPECT_EQ(pictures, 4);

    pictures = 0;
    startAnimationPlayback();
    for (int i = 0; i < 3; ++i) {
        paintMainView();
        isRight();
        const ScreenRect label = ScriptPicture::texts.at(0);
        EXPECT_NEAR(label.x + label.width / 2, middle, 2);
    }
    stopAnimationPlayback();
}

TEST_F(Animation, AKeyShowsItsCameraWhateverIsCurrent) {
    SceneObject &house = box(world), &tree = box(added);
    tree.position = {80, -10, 50};
    editor.cameraRenderParam = true;
    ASSERT_TRUE(runUndoable("keys", [] { return allocateAnimationKeys(1); }));
    std::array<CameraKey, 2> stored;
    for (const int key : {0, 1}) {
        applyAnimationKey(key);
        makeCurrent(house);
        editor.cameraYaw = 700 + 2000 * key;
        editor.cameraPitch = -500 * key;
        editor.cameraDistance = 20;
        editor.cameraPanOffset = {3, 1, float(key)};
        paintMainView();
        ASSERT_TRUE(runUndoable("store", [] { return storeCameraAnimationKey(false); }));
        stored[size_t(key)] = currentCameraKey();
        makeCurrent(tree);
    }
    const auto isAt = [&](size_t key) {
        paintMainView();
        EXPECT_LT(lengthVec3(editor.cameraEye - stored[key].eye), 0.01f) << key;
        EXPECT_LT(lengthVec3(editor.cameraTarget - stored[key].target), 0.01f) << key;
    };
    for (const int key : {0, 1}) applyAnimationKey(key), isAt(size_t(key));
    startAnimationPlayback();
    stopAnimationPlayback();
    isAt(0);
    makeCurrent(house);
    paintMainView();
    EXPECT_EQ(editor.cameraTarget, house.position) << "what is chosen then comes into the middle";
}

TEST_F(Animation, AKeyShowsTheWholeTurnOfABakedBodyUntilThatIsMoved) {
    SceneObject& crate = box(added);
    walk(crate, 2);
    PlacementKey& fallen = crate.animationKeys.keys.at(1);
    fallen.orientation = eulerDegreesToQuaternion({0, 0, 130});
    const auto standsAsTheKeySays = [&] {
        editor.paintRequested = true;
        settle();
        return currentPlacement(crate).positions == placementOfKey(fallen).positions;
    };
    EXPECT_FALSE(standsAsTheKeySays());
    applyAnimationKey(1);
    EXPECT_TRUE(standsAsTheKeySays());
    ASSERT_TRUE(runUndoable("lift", [&] {
        changePlacement(crate).position.y -= 5;
        return Result<void>();
    }));
    EXPECT_FALSE(standsAsTheKeySays());
    EXPECT_EQ(currentPlacement(crate).positions, composePlacement(crate).positions);
    runCommand(CommandId::undo);
    EXPECT_TRUE(standsAsTheKeySays());
    applyAnimationKey(2);
    EXPECT_EQ(currentPlacement(crate).positions, composePlacement(crate).positions);
}

TEST_F(Animation, WithoutKeysABakedBodyKeepsTheTurnThatIsSeen) {
    SceneObject& crate = box(added);
    for (const float y : {40.0f, 90.0f}) {
        ASSERT_TRUE(allocateAnimationKeys(2));
        crate.animationKeys.keys.at(1) = keyWithRotation(
            {1, 2, 3}, quaternionOfMatrix4(placementOfKey({{}, {70, y, -100}, {}}).normals),
            crate.rotation);
        applyAnimationKey(1);
        const Matrix4 seen = currentPlacement(crate).positions;
        ASSERT_NE(seen, composePlacement(crate).positions);
        ASSERT_TRUE(runUndoable("", [] { return allocateAnimationKeys(0); }));
        for (int i = 0; i < 16; ++i)
            EXPECT_NEAR(composePlacement(crate).positions[i], seen[i], 1e-5) << y;
        runCommand(CommandId::undo);
        settle();
        EXPECT_EQ(currentPlacement(crate).positions, seen);
        ASSERT_TRUE(allocateAnimationKeys(0));
    }
}

TEST_F(Animation, ABakedBodyThatIsCopiedOrBecomesAWorldObjectKeepsItsTurn) {
    SceneObject& crate = box(added);
    ASSERT_TRUE(allocateAnimationKeys(2));
    crate.animationKeys.keys.at(1) = keyWithRotation(
        {1, 2, 3}, quaternionOfMatrix4(placementOfKey({{}, {70, 40, -100}, {}}).normals), {});
    applyAnimationKey(1);
    const Matrix4 seen = currentPlacement(crate).positions;
    const auto expectAsSeen = [&](const Object& object, const char* when) {
        for (int i = 0; i < 16; ++i)
            EXPECT_NEAR(composePlacement(object).positions[i], seen[i], 1e-5) << when;
    };
    editor.multipleSelectionMode = crate.selected = true;
    runCommand(CommandId::duplicate);
    expectAsSeen(*added.back(), "a copy lies on its original");
    editor.multipleSelectionMode = false;

    runCommand(CommandId::convertToWorld);
    const SceneObject& scenery = *theScene.worldObjects.back();
    expectAsSeen(scenery, "at once");
    applyAnimationKey(0);
    applyAnimationKey(1);
    expectAsSeen(scenery, "at its key");
}

// Between two keys it would turn the long way round.
TEST_F(Animation, ABakedBodyThatRollsOnDoesSoAsAWorldObject) {
    constexpr int last = 40;
    constexpr float step = 20;
    ASSERT_TRUE(allocateAnimationKeys(last));
    for (const int axis : {0, 1, 2}) {
        SceneObject& ball = box(added);
        ball.animationKeys.keys.resize(last + 1);
        for (int key = 0; key <= last; ++key) {
            Vec3 turn;
            turn[axis] = step * float(key);
            ball.animationKeys.keys.at(key).orientation = eulerDegreesToQuaternion(turn);
        }
        makeCurrent(ball);
        runCommand(CommandId::convertToWorld);
        const auto& keys = theScene.worldObjects.back()->animationKeys.keys;
        for (int key = 1; key <= last; ++key)
            ASSERT_NEAR(lengthVec3(keys.at(key).rotation - keys.at(key - 1).rotation), step, 0.1)
                << "axis " << axis << ", key " << key;
    }
}

TEST_F(Animation, ABakedBodyLiesAsItFellWhenItsPivotMoves) {
    SceneObject& crate = box(added);
    for (Vertex& vertex : crate.vertices) vertex.localPosition.x += 3;
    ASSERT_TRUE(allocateAnimationKeys(2));
    crate.animationKeys.keys.at(1) =
        keyWithRotation({1, 2, 3}, eulerDegreesToQuaternion({0, 0, 90}), {});
    applyAnimationKey(1);
    makeCurrent(crate);
    const auto corner = [&] {
        settle();
        return transformPointMatrix4(crate.vertices[0].localPosition,
                                     currentPlacement(crate).positions);
    };
    const Vec3 before = corner();
    for (const CommandId id : {CommandId::center, CommandId::undo}) {
        runCommand(id);
        EXPECT_LT(lengthVec3(corner() - before), 1e-5f) << (id == CommandId::undo ? "undone" : "");
    }
}

TEST_F(Animation, ABodyThatTurnedOnItsSpotIsDrawnAnewAfterThePlay) {
    SceneObject& crate = box(added);
    ASSERT_TRUE(allocateAnimationKeys(2));
    crate.animationKeys.keys.at(1).orientation = eulerDegreesToQuaternion({0, 0, 130});
    startAnimationPlayback();
    crate.changed = 0;
    step(100);
    EXPECT_NE(crate.matrixMode, 0u);
    step(100); // to a key without a turn
    EXPECT_EQ(crate.matrixMode, 0u);
    stopAnimationPlayback();
    EXPECT_TRUE(crate.changed);
}

TEST_F(Animation, UndoGivesBackUnstoredMovesAndKeysThatWereCutOff) {
    SceneObject& door = box(world);
    walk(door, 3);
    editor.viewMessageText.clear();
    applyAnimationKey(2);
    applyAnimationKey(0);
    EXPECT_EQ(editor.viewMessageText, "");
    door.position.z = 77;
    applyAnimationKey(2);
    EXPECT_EQ(door.position, (Vec3{120, -20, 30}));
    EXPECT_TRUE(editor.viewMessageText.starts_with("The keys took back a move"));
    runCommand(CommandId::undo);
    EXPECT_EQ(door.position, (Vec3{100, -20, 77}));

    for (const int count : {1, 4})
        ASSERT_TRUE(runUndoable("", [=] { return allocateAnimationKeys(count); }));
    EXPECT_EQ(door.animationKeys.keys.at(4).position.x, 110);
    runCommand(CommandId::undo);
    runCommand(CommandId::undo);
    ASSERT_EQ(theScene.animation.keyCount, 3);
    EXPECT_EQ(door.animationKeys.keys.at(3).position.x, 130);
}

TEST_F(Animation, FreedKeysLeaveTheSceneWhereTheyStartedIt) {
    SceneObject& door = box(world);
    SceneObject& crate = box(added);
    freeAnimationKeys();
    const Vec3 place = door.position;
    EXPECT_EQ(place, (Vec3{100, -20, 30})) << "without keys nothing moves";
    editor.cameraDistance = 40;
    walk(door, 3);
    crate.animationKeys.keys[2].orientation = {0, 1, 0, 0};
    editor.cameraDistance = 7;
    applyAnimationKey(2);
    ASSERT_NE(door.position, place);
    freeAnimationKeys();
    EXPECT_EQ(door.position, place);
    EXPECT_EQ(crate.matrixMode, 0u);
    EXPECT_EQ(editor.cameraDistance, 40);
    EXPECT_EQ(theScene.animation.keyCount, 0);
    EXPECT_TRUE(door.animationKeys.keys.empty());
}

TEST_F(Animation, WhatNoKeyMovesStaysWhereTheUserHasPutIt) {
    SceneObject& lift = box(world);
    SceneObject& crate = box(added);
    walk(lift, 2);
    const std::vector<std::function<void()>> plays{
        [&] { key(Qt::Key_F3), step(120), key(Qt::Key_F3); },
        [&] { act(CommandId::calculateScriptAnimation); },
        [] {
            ASSERT_TRUE(runUndoable("export", [] {
                for (SteppedPlay play(2); play.nextFrame();) {
                }
                return Result<void>();
            }));
        },
    };
    for (size_t i = 0; i < plays.size(); ++i) {
        SceneObject& ball = box(world); // younger than the keys
        settle();
        for (SceneObject* object : {&ball, &crate})
            ASSERT_TRUE(runUndoable("", [&] {
                changePlacement(*object).position.z += 50;
                return Result<void>();
            }));
        makeCurrent(ball);
        runCommand(CommandId::apply);
        EXPECT_EQ(ball.rotation, Vec3()) << i;
        const Vec3 ballPlace = ball.position, cratePlace = crate.position;
        const std::vector<std::string> steps = actionLabels();
        plays[i]();
        EXPECT_EQ(actionLabels(), steps) << i << ": Undo has nothing to show for it";
        ASSERT_FALSE(editor.animationPlayState) << i;
        applyAnimationKey(1);
        EXPECT_EQ(ball.position, ballPlace) << i;
        EXPECT_EQ(crate.position, cratePlace) << i;
        EXPECT_EQ(lift.position.x, 110) << i;
        applyAnimationKey(0);
        runCommand(CommandId::undo);
        runCommand(CommandId::undo);
        runCommand(CommandId::undo);
        applyAnimationKey(2);
        EXPECT_EQ(ball.position.z, 30) << i;
        EXPECT_EQ(crate.position.z, cratePlace.z - 50) << i;
        applyAnimationKey(0);
    }
}

// Whoever follows the message that names the way keeps the move.
TEST_F(Animation, AMoveThatTheKeysTookBackCanStillBeStored) {
    SceneObject& door = box(world);
    SceneObject& lift = box(added);
    walk(door, 2);
    walk(lift, 2);
    applyAnimationKey(1);
    door.position.z = 77;
    applyAnimationKey(2);
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "\"BOX\". To keep it: Ctrl+Z, then \"Store this",
                        editor.viewMessageText);
    runCommand(CommandId::undo);
    EXPECT_EQ(theScene.animation.currentKey, 1);
    EXPECT_EQ(lift.position, lift.animationKeys.keys[1].position);
    ASSERT_TRUE(storeObjectsAnimationKey(false));
    applyAnimationKey(0);
    applyAnimationKey(1);
    EXPECT_EQ(door.position, (Vec3{110, -20, 77}));

    // What no key moves goes on standing still.
    SceneObject& crate = box(world);
    settle();
    crate.position.z = 50;
    door.position.z = 88;
    key(Qt::Key_F3), step(120), key(Qt::Key_F3);
    runCommand(CommandId::undo);
    ASSERT_TRUE(storeObjectsAnimationKey(false));
    for (const int shown : {2, 1}) {
        applyAnimationKey(shown);
        EXPECT_EQ(crate.position.z, 50) << shown;
    }
    EXPECT_EQ(door.position.z, 88);
}

// "Store this to animation Key" after an Undo writes nothing but what was moved there.
TEST_F(Animation, AfterUndoEverythingStandsAtTheShownKey) {
    SceneObject& door = box(world);
    SceneObject& lift = box(world);
    walk(door, 5);
    walk(lift, 5);
    const std::vector<PlacementKey> path = door.animationKeys.keys;
    const auto isOnPath = [&] {
        return std::ranges::equal(door.animationKeys.keys, path, {}, &PlacementKey::position,
                                  &PlacementKey::position);
    };
    const auto edit = [](const SceneEdit& what) { ASSERT_TRUE(runUndoable("edit", what)); };
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"keys that are passed on the way",
         [&] {
             edit([&] { return changePlacement(lift).position.z = 77, Result<void>(); });
             for (const int key : {1, 2, 5}) applyAnimationKey(key);
         }},
        {"fewer keys",
         [&] {
             applyAnimationKey(3);
             edit([] { return allocateAnimationKeys(1); });
             EXPECT_EQ(editor.viewMessageText, "") << "nothing was moved";
         }},
        {"no keys",
         [&] {
             applyAnimationKey(3);
             edit([&] { return changePlacement(lift).position.z = 77, Result<void>(); });
             edit([] { return allocateAnimationKeys(0); });
             EXPECT_EQ(door.position, path[3].position) << "without keys all stays where it is";
             EXPECT_EQ(lift.position.z, 77);
         }},
        {"an object that was deleted at another key",
         [&] {
             applyAnimationKey(1);
             makeCurrent(lift);
             runCommand(CommandId::deleteSelection);
             applyAnimationKey(0);
         }},
        {"a play",
         [&] {
             applyAnimationKey(2);
             edit([&] { return changePlacement(lift).position.z = 77, Result<void>(); });
             key(Qt::Key_F3), step(120), key(Qt::Key_F3);
         }},
    };
    for (const auto& [what, act] : cases) {
        applyAnimationKey(0);
        editor.viewMessageText.clear();
        act();
        runCommand(CommandId::undo);
        EXPECT_EQ(door.position, path.at(size_t(theScene.animation.currentKey)).position) << what;
        edit([] { return storeObjectsAnimationKey(false); });
        EXPECT_TRUE(isOnPath()) << what;
    }
}

TEST_F(Animation, AShapeGoesTheSameWayAfterItsPivotHasChanged) {
    for (const bool moves : {false, true})
        for (const CommandId command :
             {CommandId::center, CommandId::bound, CommandId::merge, CommandId::addToSelected}) {
            discardAnimationKeys();
            box(world, 7);
            SceneObject& door = box(world);
            ASSERT_TRUE(allocateAnimationKeys(2));
            if (moves) walk(door, 2);
            const auto atKey = [&](const Vertex& vertex) {
                return transformPointMatrix4(vertex.localPosition,
                                             placementOfKey(door.animationKeys.keys[2]).positions);
            };
            const Vec3 corner = atKey(door.vertices[0]);
            const auto isThere = [&](const Vertex& v) {
                return lengthVec3(atKey(v) - corner) < 1e-3;
            };
            runCommand(command);
            EXPECT_TRUE(std::ranges::any_of(door.vertices, isThere)) << int(command) << moves;
            runCommand(CommandId::undo);
            EXPECT_TRUE(isThere(door.vertices[0])) << int(command) << moves;
        }
}

TEST_F(Animation, SeveralObjectsTurnAtTheShownKeyAlone) {
    SceneObject &door = box(world), &wall = box(world, 7);
    walk(door, 2);
    applyAnimationKey(1);
    editor.multipleSelectionMode = door.selected = wall.selected = true;
    const Vec3 corner = door.vertices[0].localPosition;
    Matrix4 turned = composePlacement(door).normals;
    rotateMatrix4EulerDegrees(turned, {0, 45, 0});
    runCommand(CommandId::rotate45Y);
    EXPECT_EQ(door.vertices[0].localPosition, corner) << "the other keys show the mesh, too";
    for (int i = 0; i < 16; ++i) EXPECT_NEAR(composePlacement(door).normals[i], turned[i], 1e-5);
}

TEST_F(Animation, ABakedTurnIsTheTurnThatWasSeen) {
    for (const Vec3 angles : {Vec3{5, 10, 20}, {179, 0, 3}, {2, 181, 0}, {0, 4, 180}}) {
        const Matrix4 seen = placementOfKey({{}, angles, {}}).normals;
        const Matrix4 baked =
            placementOfKey(keyWithRotation({}, quaternionOfMatrix4(seen), {10, 35, -70})).normals;
        for (int i = 0; i < 16; ++i) EXPECT_NEAR(baked[i], seen[i], 1e-5) << angles.x;
    }
}

TEST_F(Animation, TheBakeStoresWhatTheScriptMovesAndLeavesTheRest) {
    SceneObject& crate = box(added);
    SceneObject& byHand = box(added);
    walk(byHand, 3);
    theScene.sceneScript = "void LOOP() { setAddedXYZ(0, KEY + 1, 0, 0); }";
    ASSERT_EQ(compileAnimationScript(), std::vector<std::string>());
    for (int time = 0; time < 2; ++time) {
        act(CommandId::calculateScriptAnimation);
        std::vector<float> places;
        for (const PlacementKey& key : crate.animationKeys.keys) places.push_back(key.position.x);
        EXPECT_EQ(places, (std::vector<float>{100, 1, 2, 3}));
        EXPECT_EQ(byHand.animationKeys.keys[3].position.x, 130);
    }
}

TEST_F(Animation, KeysAndSkeletonsComeBackFromFilesAndFromTheBackup) {
    SceneObject& door = box(world);
    walk(door, 2);
    door.skeleton.emplace().bones.resize(2);
    door.skeleton->bones[0].children = {1};
    door.skeleton->bones[1].eulerKeys[3] = {1, 2, 3};
    const auto byName = [&](const char* verb, CommandId action) {
        user.expect(verb, [verb](OpenDialog& dialog) {
            dialog.type(fileNameEdit, "walk 1.5");
            dialog.press(verb);
        });
        act(action);
    };
    byName("Export", CommandId::exportAnimation);
    byName("Export", CommandId::exportBoneTree);
    discardAnimationKeys();
    door.skeleton.reset();
    byName("Import", CommandId::importAnimation);
    byName("Import", CommandId::importBoneTree);
    EXPECT_EQ(door.animationKeys.keys.at(2).position.x, 120);
    ASSERT_TRUE(door.skeleton);

    for (const auto& [turn, expected] : {std::pair(0, Vec3{1, 2, 3}), {1040, {-3, 2, 1}}}) {
        copiedSkeleton = door.skeleton;
        door.skeleton->bones[1].eulerKeys[3] = {};
        user.expect("Optionnal Keyframmer Transformation", [box = turn](OpenDialog& dialog) {
            if (box) dialog.press(box);
            dialog.press("Apply");
        });
        act(CommandId::pasteBoneKeys);
        EXPECT_EQ(door.skeleton->bones[1].eulerKeys[3], expected);
    }
}

TEST_F(Animation, ObjectsBecomeFramesWhichAreDrawnWithoutTouchingTheMesh) {
    box(world, 2);
    box(world, 8);
    ASSERT_TRUE(appendToScene(world, buildUvSphereMesh(1, 6)));
    user.expectMessage("Object 2 has");
    runCommand(CommandId::compileMorphObject);
    removeFromScene(*world[2]);
    user.expect("Morph compilation ?", "Forget");
    runCommand(CommandId::compileMorphObject);
    ASSERT_EQ(world.size(), 2u);
    user.expect("Morph compilation ?", "Sure, Compile all Objects to one.");
    runCommand(CommandId::compileMorphObject);
    ASSERT_EQ(world.size(), 1u);
    const SceneObject& morph = *world[0];
    ASSERT_EQ(morph.frameCount(), 2u);
    editor.cameraDistance = 30;
    startAnimationPlayback();
    settle();

    for (const bool lit : {false, true}) {
        const auto covered = [&](float t) {
            EXPECT_TRUE(beginRenderFrame(theRenderDevice));
            clearFrame(theRenderDevice);
            if (lit)
                drawMorphedObject(prepareSceneImage(theScene, editor.cameraEye), morph, {},
                                  {0, 9, t}, true);
            else
                drawMorphedObject(theRenderDevice, morph, {}, {0, 9, t});
            endRenderFrame(theRenderDevice);
            const auto pixels = theRenderDevice.d3dDevice->readTarget();
            return std::ranges::count_if(pixels, [&](uint32_t p) { return p != pixels[0]; });
        };
        const auto wide = covered(1), half = covered(0.5f), narrow = covered(0);
        EXPECT_TRUE(0 < narrow && narrow < half && half < wide) << narrow << ' ' << wide << lit;
    }
    EXPECT_EQ(morph.vertices[0].localPosition, morph.morphFrames[1].vertices[0].position);
}

} // namespace
} // namespace korvane
