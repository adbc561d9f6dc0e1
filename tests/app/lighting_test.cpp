#include <map>
#include <thread>

#include "modeller.h"

#include "../lighting/levels.h"
#include "app/commands.h"
#include "app/dialogs/lighting_dialogs.h"
#include "app/scene_files.h"
#include "editing/delete_commands.h"
#include "editing/edit_objects.h"
#include "editing/scene_scaling.h"
#include "editing/tools/pick_object.h"
#include "editing/undo.h"
#include "editor/command_ids.h"
#include "lighting/draw/lit_picture.h"
#include "lighting/lighting_run.h"
#include "lighting/lit_scene.h"
#include "lighting/render_data.h"
#include "modelling/primitives.h"
#include "modelling/vegetal.h"
#include "player/animation_script.h"
#include "player/player.h"
#include "render/screen_projection.h"
#include "view/main_view.h"

namespace korvane {
namespace {

constexpr int statusText = 1108;
const std::string wholeScene = "Lighting and Shadows";

void calculate(OpenDialog& dialog, const std::string& expected) {
    dialog.press("Calculate");
    dialog.waitUntil([&] { return dialog.text(statusText) != "Processing..."; });
    EXPECT_PRED_FORMAT2(testing::IsSubstring, expected, dialog.text(statusText));
    dialog.press("Close");
}

// With a crate in the first one.
void showLitRooms(int count) {
    addRooms(theScene, count, 1);
    Object crate = buildTexturedBoxMesh(1, 1, 1);
    crate.position = theScene.worldObjects[0]->position;
    makeCurrent(**appendToScene(theScene.addedObjects, std::move(crate)));
    ASSERT_TRUE(lightScene(theScene));
    theScene.lightingShown = true;
}

// All that the lit view draws the world objects from.
std::vector<float> litWorld() {
    std::vector<float> values;
    const LightmapAtlas& atlas = theRenderDevice.lightmapAtlas;
    for (const auto& object : theScene.worldObjects) {
        EXPECT_TRUE(object->litBuffers.render && object->litBuffers.lightDirection);
        values.insert(values.end(), object->lightIndices.begin(), object->lightIndices.begin() + 6);
        for (const Face& face : object->part->faces) {
            values.push_back(float(face.tag));
            for (int k = 0; k < 3; ++k) {
                const Vertex& corner = object->part->corner(face, k);
                const auto [x, y, z] = corner.worldPosition;
                values.insert(values.end(), {x, y, z, corner.lightmapUv.x, corner.lightmapUv.y});
            }
            for (const uint32_t entry : {face.lightmap, face.lightmapCell}) {
                const Bytes texels = lightmapEntryPixelsRGBA(atlas, int(entry));
                for (size_t i = 0; i < texels.size(); ++i)
                    if (i % 4 != 3) values.push_back(texels[i]);
            }
        }
    }
    return values;
}

TEST_F(Modeller, TheLitViewComesWithCalculateAndIsNotShownStale) {
    addRooms(theScene, 2, 1);
    user.expect(wholeScene, [](OpenDialog& dialog) { calculate(dialog, "Correct processing !"); });
    runCommand(CommandId::toggleLighting);
    EXPECT_TRUE(theScene.lightingShown);
    EXPECT_GT(editor.lightingProgress, 0);

    user.expect("Lightmaps", [](OpenDialog& dialog) {
        dialog.doubleClick(1026, "Lightmap n°3"); // a small page of one colour
        EXPECT_EQ(dialog.picture(1027).pixelColor(337, 337), QColor(17, 12, 38));
        dialog.press("Exit");
    });
    runCommand(CommandId::viewLightmaps);

    for (const bool hasChanged : {false, true}) {
        runCommand(CommandId::toggleLighting);
        EXPECT_FALSE(theScene.lightingShown);
        if (hasChanged) addLamp(theScene, {});
        user.expect(wholeScene, [](OpenDialog& dialog) { dialog.cancel(); });
        runCommand(CommandId::toggleLighting);
        EXPECT_EQ(theScene.lightingShown, !hasChanged);
    }

    theScene.worldObjects[3]->vertices[0].localPosition.x = NAN;
    user.expect(wholeScene, [](OpenDialog& dialog) { calculate(dialog, "info:(3)\n"); });
    runCommand(CommandId::toggleLighting);
}

TEST_F(Modeller, APlantIsBrightTowardsTheSunAndDarkAtNight) {
    resize(smallSize);
    theScene.dayLightDirection = normalizeVec3({1, 1, 0});
    theScene.ambientColor = {0.05f, 0.05f, 0.05f, 1};
    addBox(theScene, kindExterior, {0, 0.5f, 0}, {40, 1, 40});
    Vegetal plant;
    ASSERT_TRUE(buildVegetal(plant, false).ok());
    theScene.vegetals.push_back(plant);
    const auto brightnessFrom = [](int yaw) {
        editor.cameraYaw = yaw;
        editor.cameraPitch = 0;
        editor.cameraDistance = 12;
        editor.cameraPanOffset = {0, -5, 0}; // the crown
        paintMainView();
        const std::vector<uint32_t> picture = theRenderDevice.d3dDevice->readTarget();
        const int width = theRenderDevice.width, height = theRenderDevice.height;
        float sum = 0;
        for (int y = -20; y < 20; ++y)
            for (int x = -20; x < 20; ++x)
                sum += float(picture[(height / 2 + y) * width + width / 2 + x] >> 8 & 255);
        return std::pair(editor.cameraEye.x, sum / 1600);
    };
    std::map<bool, float> atNoon;
    for (const bool isNight : {false, true}) {
        if (isNight) theScene.dayLightColor = {};
        const auto failures = lightScene(theScene);
        ASSERT_TRUE(failures && failures->empty());
        theScene.lightingShown = true;
        for (const int yaw : {0, 1024, 2048, 3072}) {
            const auto [eyeX, brightness] = brightnessFrom(yaw);
            if (isNight)
                EXPECT_LT(brightness, 40) << yaw;
            else if (std::abs(eyeX) > 6)
                atNoon[eyeX < 0] = brightness;
        }
    }
    EXPECT_GT(atNoon.at(true), 100);
    EXPECT_GT(atNoon.at(true), 1.3f * atNoon.at(false));
}

// Without a room they have no lamps and throw no shadows.
TEST_F(Modeller, ThingsFindTheirRoomAgainWhenAnotherAroundThemIsGone) {
    addRooms(theScene, 1, 1);
    Object crate = buildTexturedBoxMesh(1, 1, 1);
    crate.position = theScene.worldObjects[0]->position + Vec3{0, 1, 0};
    ASSERT_TRUE(appendToScene(theScene.addedObjects, std::move(crate)));
    user.expect(wholeScene, [](OpenDialog& dialog) { calculate(dialog, "Correct processing !"); });
    runCommand(CommandId::toggleLighting);
    editor.currentObjectIndex = 0;
    runCommand(CommandId::duplicate);
    settle();
    ASSERT_EQ(theScene.addedObjects[0]->cellIndex, theScene.worldObjectCount() - 1);
    runCommand(CommandId::undo);
    settle();
    EXPECT_EQ(theScene.addedObjects[0]->cellIndex, 0);
}

// As when a recording ends the play that goes on.
TEST_F(Modeller, APlayThatFollowsAnotherAtOnceLightsThingsWhereTheyAre) {
    showLitRooms(2);
    paintMainView();
    theScene.sceneScript = "void OPEN() { toggleAddedAnim(0,OFF); setAddedXYZ(0,8,-2,0); }"
                           " void LOOP() {} void CLOSE() {}";
    ASSERT_EQ(compileAnimationScript(), std::vector<std::string>());
    for (const int play : {1, 2}) {
        startAnimationPlayback();
        paintMainView();
        EXPECT_EQ(theScene.addedObjects[0]->cellIndex, 2) << "room 1 in play " << play;
        stopAnimationPlayback();
    }
}

TEST_F(Modeller, TheLitViewShowsTheNewShapeOfAThingAtOnce) {
    showLitRooms(1);
    const auto picture = [&] {
        editor.messageEnd = {};
        paintMainView();
        return theRenderDevice.d3dDevice->readTarget();
    };
    for (const CommandId edit : {CommandId::growX, CommandId::bevel, CommandId::duplicate}) {
        runCommand(edit);
        settle();
        const auto shown = picture();
        buildAllAddedObjectRenderData(theScene);
        EXPECT_TRUE(picture() == shown) << int(edit);
    }
}

TEST_F(Modeller, CloseAbortsTheLightingAndCalculateBeginsAgain) {
    addRooms(theScene, 1, 1);
    std::atomic<int> runs = 0;
    const auto firstWaitsForEver = [&](const SplitTasks& tasks) {
        if (++runs == 1)
            while (!*tasks.stop) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    };
    user.expect(wholeScene, [&](OpenDialog& dialog) {
        dialog.press("Calculate");
        dialog.waitUntil([&] { return runs == 1; });
        dialog.press("Close");
        EXPECT_EQ(dialog.text(statusText), "Aborted.");
        EXPECT_FALSE(theScene.worldObjects[0]->part);
        calculate(dialog, "Correct processing !");
    });
    showLightingDialog({.sharing = firstWaitsForEver});
    EXPECT_TRUE(theScene.lightingShown);
    EXPECT_EQ(editor.lightingDone, lightingIdle);
}

TEST_F(Modeller, WhatHasNoLightIsNamedAndTheReachOfLampsTold) {
    addBox(theScene, kindInterior, {0, -3, 0}, {60, 6, 10});
    addBox(theScene, kindPlain, {20, -3, 0}, {1, 1, 1}).name = "SIGN";
    addBox(theScene, kindInterior, {200, -3, 0}, {10, 6, 10}).name = "CELL";
    addLamp(theScene, {6, -3, 0});
    user.expect(wholeScene, [](OpenDialog& dialog) {
        calculate(dialog, "2 objects have no light: 1 \"SIGN\", 2 \"CELL\".\n"
                          "They need a lamp nearby: it reaches 12 units");
    });
    runCommand(CommandId::toggleLighting);
}

// Else a lit level looks broken to who hides its houses.
TEST_F(Modeller, TheButtonsHideTheSameInTheLitViewAsWhileEditing) {
    resize(smallSize);
    editor.gridVisible = false;
    std::vector<Vec3> places;
    for (const WorldKind kind :
         {kindInterior, kindExterior, kindPlain, kindExterior, kindExterior}) {
        places.push_back({4 * float(places.size()) - 8, 0, 0});
        addBox(theScene, kind, places.back(), {2, 2, 2});
    }
    Skeleton& figure = theScene.worldObjects.back()->skeleton.emplace();
    figure.bones.emplace_back();
    figure.converted = true;
    for (const Vec3 place : {places[1], {0, 4, 0}}) {
        Object crate = cubeMesh();
        crate.position = place;
        ASSERT_TRUE(appendObject(theScene.addedObjects, std::move(crate)));
    }
    ASSERT_TRUE(lightScene(theScene));
    editor.addedObjectMode = true;
    editor.currentObjectIndex = 1; // out of the way
    editor.cameraDistance = 40;
    editor.cameraYaw = 0;
    for (const bool isLit : {false, true})
        for (const auto& [button, expected] : {std::pair{CommandId::toggleEmptyObjects, "-X-XX"},
                                               {CommandId::toggleExteriorObjects, "XXX--"}}) {
            theScene.lightingShown = isLit;
            runCommand(button);
            editor.messageEnd = {};
            paintMainView();
            const std::vector<uint32_t> picture = theRenderDevice.d3dDevice->readTarget();
            std::string shown, picked;
            for (const Vec3 place : places) {
                const auto at = *ScreenProjection(theRenderDevice)(place);
                const PixelPoint pixel{int(at.x), int(at.y)};
                shown +=
                    picture[pixel.y * theRenderDevice.width + pixel.x] == picture[0] ? '-' : 'X';
                picked += pickObject(rayThroughPixel(pixel)) ? 'X' : '-';
            }
            EXPECT_EQ(shown, expected) << isLit;
            EXPECT_EQ(picked, expected) << isLit;
            runCommand(button);
        }
}

// A ball looks much the same from both sides until it is lit. Of a pit one is to see the inside.
TEST_F(Modeller, ABallIsCalledInsideOutAndAPitIsNot) {
    addWorldObject(theScene, exteriorAt(*buildSphereZMesh(2, 16), {20, 0, 0})).name = "BALL";
    SceneObject& pit = addWorldObject(theScene, exteriorAt(buildScriptBoxMesh(4, 20, 4), {}));
    pit.name = "PIT";
    std::erase_if(pit.faces, [](const Face& face) { return face.normal.y < -0.5f; });
    user.expect(wholeScene, [](OpenDialog& dialog) { calculate(dialog, "of the light: BALL.\n"); });
    runCommand(CommandId::toggleLighting);
}

TEST_F(Modeller, DeletingAndUndoingAfterTheLightingLeaveNoTraceInTheNext) {
    addRooms(theScene, 2, 1);
    ASSERT_TRUE(lightScene(theScene));
    const std::vector<float> lit = litWorld();
    editor.currentObjectIndex = 0;
    ASSERT_TRUE(runUndoable("Delete", deleteSelection));
    ASSERT_EQ(theScene.worldObjectCount(), 3);
    ASSERT_TRUE(lightScene(theScene));
    ASSERT_TRUE(undoLastCommand());
    EXPECT_FALSE(theScene.lightingComputed);
    ASSERT_TRUE(lightScene(theScene));
    EXPECT_TRUE(litWorld() == lit);
}

std::vector<uint32_t> litPicture(Vec3 eye) {
    beginRenderFrame(theRenderDevice);
    clearFrame(theRenderDevice);
    drawLitPicture(prepareLitPicture(theScene, eye, -eye));
    endRenderFrame(theRenderDevice);
    return theRenderDevice.d3dDevice->readTarget();
}

// The level is again just what it was when it was lit.
TEST_F(Modeller, UndoOfWhatWasDoneSinceTheLightingKeepsIt) {
    resize(smallSize);
    addRooms(theScene, 2, 1);
    ASSERT_TRUE(lightScene(theScene));
    theScene.lightingShown = true;
    editor.currentObjectIndex = 0;
    const Vec3 eye{-3, -1, -3};
    const std::vector<uint32_t> before = litPicture(eye);
    const std::vector<float> lit = litWorld();
    for (const CommandId command :
         {CommandId::createCube, CommandId::duplicate, CommandId::setPlain, CommandId::numberNames,
          CommandId::growX, CommandId::apply, CommandId::deleteSelection}) {
        runCommand(command);
        EXPECT_EQ(undoCount(), 1) << int(command);
        runCommand(CommandId::undo);
        EXPECT_TRUE(theScene.lightingShown && theScene.lightingComputed) << int(command);
        EXPECT_TRUE(litWorld() == lit) << int(command);
        EXPECT_TRUE(litPicture(eye) == before) << int(command);
    }
    for (const bool isLitSince : {false, true}) {
        ASSERT_TRUE(runUndoable("full scene scaling", [] { return scaleScene({{2, 1, 2}}); }));
        EXPECT_FALSE(theScene.lightingShown || theScene.lightingComputed);
        if (isLitSince) {
            ASSERT_TRUE(lightScene(theScene));
        }
        runCommand(CommandId::undo);
        EXPECT_EQ(theScene.lightingShown && theScene.lightingComputed, !isLitSince);
        if (!isLitSince) {
            EXPECT_TRUE(litPicture(eye) == before);
        }
    }
}

TEST_F(Modeller, AnObjectStaysWhereItIsWhenItsPivotMoves) {
    resize(smallSize);
    addBox(theScene, kindExterior, {0, 3, 0}, {20, 2, 20});
    for (const bool isAdded : {false, true}) {
        Object box = boxBetween({2, -1, -1}, {4, 1, 1});
        if (isAdded) flipObjectFaces(box, true);
        box.attribute = isAdded ? uint32_t(kindFixed) : uint32_t(kindExterior);
        box.position = {isAdded ? -1.0f : -5.0f, 1, 0};
        box.rotation.y = 30;
        ASSERT_TRUE(
            appendObject(isAdded ? theScene.addedObjects : theScene.worldObjects, std::move(box)));
    }
    ASSERT_TRUE(lightScene(theScene));
    theScene.lightingShown = true;
    const auto clearlyOther = [](const std::vector<uint32_t>& a, const std::vector<uint32_t>& b) {
        int count = 0;
        for (size_t i = 0; i < a.size(); ++i)
            count += std::abs(int(a[i] >> 8 & 255) - int(b[i] >> 8 & 255)) > 20;
        return count;
    };
    const Vec3 eye{-3, -9, 9};
    const std::vector<uint32_t> before = litPicture(eye);
    for (const bool isAdded : {false, true})
        for (const CommandId command : {CommandId::center, CommandId::bound, CommandId::apply}) {
            editor.addedObjectMode = isAdded;
            editor.currentObjectIndex = isAdded ? 0 : 1;
            runCommand(command);
            const std::vector<uint32_t> moved = litPicture(eye);
            runCommand(CommandId::undo);
            EXPECT_TRUE(litPicture(eye) == before) << isAdded << int(command);

            runCommand(command);
            ASSERT_TRUE(lightScene(theScene));
            EXPECT_LT(clearlyOther(moved, litPicture(eye)), 10) << isAdded << int(command);
            runCommand(CommandId::undo);
            ASSERT_TRUE(lightScene(theScene));
        }
}

TEST_F(Modeller, UndoOnAddedObjectsKeepsTheLighting) {
    resize(smallSize);
    addRooms(theScene, 1, 1);
    for (const float x : {-2.0f, 2.0f})
        theScene.addedObjects[*appendObject(theScene.addedObjects, cubeMesh())]->position.x = x;
    ASSERT_TRUE(lightScene(theScene));
    theScene.lightingShown = editor.addedObjectMode = true;
    editor.currentObjectIndex = 1;
    const auto picture = [this] {
        editor.paintRequested = true;
        editor.messageEnd = {};
        settle();
        editor.messageEnd = {};
        paintMainView();
        return theRenderDevice.d3dDevice->readTarget();
    };
    const std::vector<uint32_t> before = picture();
    for (const CommandId command :
         {CommandId::movePositiveX, CommandId::growX, CommandId::deleteSelection}) {
        runCommand(command);
        EXPECT_FALSE(picture() == before) << int(command);
        runCommand(CommandId::undo);
        EXPECT_TRUE(theScene.lightingShown && theScene.lightingComputed) << int(command);
        EXPECT_TRUE(picture() == before) << int(command);
    }
}

TEST_F(Modeller, ALitSceneOpensAsItWasSaved) {
    const std::string path = folder + "/lit.hov";
    addRooms(theScene, 2, 1);
    addWorldObject(theScene, groundOf(40, {1000, 0, 0}));
    addBox(theScene, kindExterior, {1000, -2, 0}, {2, 3, 2}).rotation = {10, 20, 30};
    ASSERT_TRUE(appendObject(theScene.addedObjects, cubeMesh()));
    for (const bool isSoft : {false, true}) {
        theScene.shadowsInLightmap = isSoft;
        if (isSoft) theScene.lightmapSize *= 2; // not as in new scenes
        ASSERT_TRUE(lightScene(theScene));
        theScene.lightingShown = true;
        const std::vector<float> lit = litWorld();

        // What the file lacks is computed again.
        for (const SaveOptions& options :
             {SaveOptions{.saveLighting = true},
              SaveOptions{.saveLighting = true, .saveLightmaps = false}, SaveOptions{}}) {
            ASSERT_TRUE(saveOpenScene(path, options));
            openSceneOrBankFile(path);
            ASSERT_TRUE(theScene.lightingShown && theScene.lightingComputed);
            EXPECT_TRUE(litWorld() == lit)
                << isSoft << options.saveLighting << options.saveLightmaps;
            EXPECT_TRUE(theScene.addedObjects[0]->litBuffers.main);
            ASSERT_TRUE(lightScene(theScene));
            EXPECT_TRUE(litWorld() == lit) << "lit again";
        }
    }
}

} // namespace
} // namespace korvane
