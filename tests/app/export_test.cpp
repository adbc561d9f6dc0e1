#include "modeller.h"

#include "../lighting/levels.h"
#include "app/commands.h"
#include "app/scene_files.h"
#include "dialogs/file_browser.h"
#include "editing/key_commands.h"
#include "editing/undo.h"
#include "editor/command_ids.h"
#include "editor/settings.h"
#include "formats/compression/block_stream.h"
#include "player/animation_exports.h"
#include "player/animation_script.h"
#include "render/screen_projection.h"
#include "scene/texture_loading.h"
#include "support/scene_print.h"

namespace korvane {
namespace {

class Export : public Modeller {
protected:
    void SetUp() override {
        Modeller::SetUp();
        browserFolder = folder;
        settings.animTriScreenSize = {64, 48};
        runCommand(CommandId::createCube);
        settle();
    }

    void addKeys() {
        ASSERT_TRUE(runUndoable("keys", [] { return allocateAnimationKeys(2); }));
        theScene.worldObjects[0]->animationKeys.keys[2].position.x += 3;
    }

    void exportAs(CommandId id, const std::string& name, const char* box = nullptr) {
        user.expect("Export", [=](OpenDialog& dialog) {
            dialog.type(1004, name);
            if (box) dialog.press(box);
            dialog.press("Export");
        });
        runCommand(id);
        while (editor.animationPlayState) settle();
    }

    uint32_t numberAt(const std::string& name, size_t offset) const {
        const Bytes file = *readFile(folder + '/' + name);
        BlockStreamReader reader{file, offset};
        return readBlockStreamU32(reader);
    }
};

TEST_F(Export, EveryFormatWritesItsFileAndLeavesTheSceneAsItWas) {
    addKeys();
    theScene.animation.speed = 100;
    const auto before = scenePrint();
    using enum CommandId;
    for (const auto& [id, name] :
         std::vector<std::pair<CommandId, std::string>>{{export3d, "a.3d"},
                                                        {exportAsc, "a.asc"},
                                                        {export3ds, "a.3ds"},
                                                        {exportPcb, "a.pcb"},
                                                        {exportX, "a.x"},
                                                        {exportErl, "a.erl"},
                                                        {exportMap, "a.map"},
                                                        {exportTri, "a.tri"},
                                                        {exportSwf, "a.swf"},
                                                        {movieRayCast, "a.movie"},
                                                        {movieRendering, "b.movie"}}) {
        exportAs(id, name.substr(0, 1));
        ASSERT_TRUE(isRegularFile(folder + '/' + name)) << name;
        EXPECT_EQ(scenePrint(), before) << name;
        EXPECT_PRED_FORMAT2(testing::IsSubstring, '/' + name, editor.viewMessageText);
    }
    EXPECT_EQ(numberAt("a.tri", 8), 12u);
    EXPECT_EQ(numberAt("a.movie", 5), 8u);
    EXPECT_EQ(numberAt("b.movie", 5), 10u);
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "10 frames, 30.0 a second", editor.viewMessageText)
        << "as long as the play of two keys";
}

TEST_F(Export, AModelTellsWhichOfItsPicturesHaveNoName) {
    ASSERT_TRUE(loadTextureIntoSlot(theScene, 5, folder + "/textures/planks.png"));
    theScene.worldObjects[0]->faces[0].texture = 5;
    for (const bool isOpened : {false, true}) {
        exportAs(CommandId::export3d, isOpened ? "opened" : "made", "Export Texture Names");
        EXPECT_EQ(editor.viewMessageText.ends_with(".3d, without a name for these textures: 5"),
                  isOpened)
            << editor.viewMessageText;
        ASSERT_TRUE(saveOpenScene(folder + "/crate.hov", {}));
        openSceneOrBankFile(folder + "/crate.hov");
    }
}

TEST_F(Export, WhatIsOpenedAgainGetsTheEndingByWhichItIsFound) {
    using enum CommandId;
    for (const auto& [id, typed, written] : {std::tuple{export3d, "car 1.5", "car 1.5.3d"},
                                             {export3ds, "car.3DS", "car.3DS"},
                                             {exportMap, "sides.txt", "sides.txt"}}) {
        exportAs(id, typed);
        EXPECT_TRUE(isRegularFile(folder + '/' + written)) << typed;
    }
}

TEST_F(Export, ASequenceAsksAboutItsFirstPicture) {
    exportAs(CommandId::movieRayCast, "clip", "Save as sequence");
    EXPECT_EQ(listFiles(folder, "clip*"), std::vector<std::string>{"clip.movie0.png"});
    user.expect("Export", [](OpenDialog& dialog) {
        dialog.type(1004, "clip");
        dialog.press("Save as sequence");
        dialog.press("Export");
        dialog.press("Forget");
    });
    user.expect("Overwrite ?", "Forget");
    runCommand(CommandId::movieRayCast);
}

TEST_F(Export, AMovieFollowsTheCameraOfTheScript) {
    ASSERT_TRUE(runUndoable("keys", [] { return allocateAnimationKeys(1); }));
    theScene.sceneScript = "int yaw;\nvoid OPEN() { setParam(CAMERA, OFF); }\n"
                           "void LOOP() { yaw = yaw + 300; Camera(yaw, -200, 22); }";
    ASSERT_EQ(compileAnimationScript(), std::vector<std::string>());
    const Vec3 eye = editor.cameraEye;
    exportAs(CommandId::movieRayCast, "clip", "Save as sequence");
    EXPECT_NE(*readFile(folder + "/clip.movie0.png"), *readFile(folder + "/clip.movie1.png"));
    settle();
    EXPECT_EQ(editor.cameraEye, eye);
}

TEST_F(Export, TellsAWrongSizeOrFolderBeforeAnyWork) {
    user.expect("Raycasting Process", [](OpenDialog& dialog) {
        dialog.type(1004, "nowhere/still");
        dialog.press("Process");
        dialog.press("Forget");
    });
    user.expectMessage("nowhere/still.png");
    runCommand(CommandId::pictureRayCast);

    settings.animTriScreenSize = {0, 200};
    user.expectMessage("between 1 and 8192");
    runCommand(CommandId::pictureRayCast);
}

TEST_F(Export, TheDialogTellsWhatThePictureWillLack) {
    const auto noteOf = [&] {
        std::string note;
        user.expect("Raycasting Process", [&](OpenDialog& dialog) {
            note = dialog.text(1110);
            dialog.press("Forget");
        });
        runCommand(CommandId::pictureRayCast);
        return note;
    };
    settings.animTriScreenSize = {theRenderDevice.width, theRenderDevice.height};
    EXPECT_PRED_FORMAT2(testing::IsNotSubstring, "The view has", noteOf());
    settings.animTriScreenSize[0] *= 2;
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "widened", noteOf());

    // The second is seen beside the first.
    addBox(theScene, kindPlain, {}, {10, 10, 10});
    SceneObject& far = addBox(theScene, kindPlain, {}, {10, 10, 10});
    constexpr const char *missing = "farther away will be missing", *nothing = "Nothing will be";
    editor.cameraTarget = {};
    for (const auto& [eye, place, note] : {std::tuple{Vec3{0, 0, -50}, Vec3{15, 0, 70}, missing},
                                           {Vec3{0, 0, -50}, Vec3{0, 0, 70}, ""}, // behind it
                                           {Vec3{0, 0, -50}, Vec3{15, 0, 20}, ""},
                                           {Vec3{0, 0, -150}, Vec3{15, 0, 20}, nothing}}) {
        editor.cameraEye = eye;
        far.position = place;
        const std::string told = noteOf();
        for (const std::string text : {missing, nothing})
            EXPECT_EQ(told.find(text) != std::string::npos, text == note) << told;
    }
}

TEST_F(Export, TheDialogTellsHowManyFramesTheKeysGiveAndThatTheirCamerasAreOff) {
    const auto noteOf = [&](CommandId id) {
        std::string note;
        user.expect("Export", [&](OpenDialog& dialog) {
            note = dialog.text(1110);
            dialog.press("Forget");
        });
        runCommand(id);
        return note;
    };
    using enum CommandId;
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "one frame", noteOf(movieRayCast));
    addKeys();
    theScene.animation.speed = 100;
    for (const auto& [id, frames] : {std::pair{exportTri, "12"},
                                     {exportSwf, "8"},
                                     {movieRayCast, "8"},
                                     {movieRendering, "10"}})
        EXPECT_PRED_FORMAT2(testing::IsSubstring, frames + std::string(" frames for 0.3 seconds"),
                            noteOf(id));
    EXPECT_PRED_FORMAT2(testing::IsNotSubstring, "Camera Animation", noteOf(movieRayCast));
    theScene.animation.cameraKeys[1].eye.x += 3;
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "\"Camera Animation\" is off", noteOf(movieRayCast));
    editor.cameraRenderParam = true;
    EXPECT_PRED_FORMAT2(testing::IsNotSubstring, "Camera Animation", noteOf(movieRayCast));
}

TEST_F(Export, AMovieTellsWhichFigureItsScriptDidNotFind) {
    addKeys();
    theScene.sceneScript = "void OPEN() { resetBonesAnim(0,\"TALL\",1); } void LOOP() {}";
    ASSERT_EQ(compileAnimationScript(), std::vector<std::string>());
    for (const CommandId id : {CommandId::exportTri, CommandId::movieRendering}) {
        exportAs(id, "clip");
        EXPECT_TRUE(editor.viewMessageText.starts_with("Saved: "));
        EXPECT_PRED_FORMAT2(testing::IsSubstring, "no world object has \"TALL\" in its name",
                            editor.viewMessageText);
    }
}

TEST_F(Export, WhatTheViewHidesStaysHidden) {
    const auto countTriangles = [&](const std::string& name) {
        exportAs(CommandId::exportTri, name);
        return numberAt(name + ".tri", 24);
    };
    EXPECT_GT(countTriangles("all"), 0u);
    EXPECT_EQ(shotOfView().hidden, std::vector<bool>{false});
    runCommand(CommandId::toggleEmptyObjects);
    EXPECT_EQ(countTriangles("none"), 0u);
    EXPECT_EQ(shotOfView().hidden, std::vector<bool>{true});
}

TEST_F(Export, PicturesLieOnTheView) {
    const RayCastShot shot = shotOfView();
    const PictureProjection projection(shot.camera, shot.camera.window);
    for (const auto& [x, y] : {std::pair{0, 0}, {700, 30}, {100, 500}}) {
        const Vec3 place = editor.cameraEye + projection.directionThrough(x, y) * 9;
        const auto inView = ScreenProjection(theRenderDevice)(place);
        EXPECT_NEAR(inView->x, x, 0.1);
        EXPECT_NEAR(inView->y, y, 0.1);
    }
}

} // namespace
} // namespace korvane
