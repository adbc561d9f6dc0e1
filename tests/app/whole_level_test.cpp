// The road of a user in short: each step stands on what the ones before have left.
#include "modeller.h"

#include "../net/waiting.h"
#include "app/commands.h"
#include "app/open_file.h"
#include "app/scene_files.h"
#include "dialogs/file_browser.h"
#include "dialogs/modal_dialog.h"
#include "editing/edit_objects.h"
#include "editing/key_commands.h"
#include "editing/pose_commands.h"
#include "editing/transform_commands.h"
#include "editing/undo.h"
#include "editor/command_ids.h"
#include "editor/current_object.h"
#include "editor/settings.h"
#include "formats/export/movie.h"
#include "render/lights.h"
#include "scene_faults.h"

namespace korvane {
namespace {

constexpr int nameEdit = 1004, newTextureBox = 1006, newMappingBox = 1040, lightingStatus = 1108;

enum WorldObject { room, passage, yard, figure };
constexpr int picturesOfFall = 30;

constexpr const char* fallingCrate = R"(
void OPEN()
{
    setParam(SINGLE,OFF);
    resetFixedObjects();
    addFixedObject(0);
    createEnvPhysic(0);
    addProp(0,0);
    propDynamic(0);
    initSound();
    loadSound(0,"Data/Samples/sounds/knock.wav",0);
    playSound(0,1);
    PARAMETER2=0;
}
void LOOP()
{
    calculateEnvPhysic(0,10);
    setWorldBones(3,0,1,0.5);
    PARAMETER1=getAddY(0)*100;
    PARAMETER2=PARAMETER2+1;
}
void CLOSE()
{
}
)";

class WholeLevel : public Modeller {
protected:
    void SetUp() override {
        // A file stands for the sound card.
        setenv("SDL_AUDIODRIVER", "disk", 1);
        setenv("SDL_DISKAUDIOFILE", heardFile.c_str(), 1);
        Modeller::SetUp();
        resize(smallSize);
    }

    void TearDown() override {
        Modeller::TearDown();
        unsetenv("SDL_AUDIODRIVER");
    }

    static void edit(const SceneEdit& change) { ASSERT_TRUE(runUndoable("edit", change)); }

    static void moveTo(Vec3 place) {
        const Vec3 way = place - currentObject()->position;
        if (way != Vec3{}) edit([=] { return transformSelection(Transform::move, way); });
    }

    // Its side is 4, halved so many times.
    static void addCube(int halvings, Vec3 place) {
        runCommand(CommandId::createCube);
        for (int times = 0; times < halvings; ++times) runCommand(CommandId::scaleHalf);
        moveTo(place);
    }

    void buildRoomWithPassage() {
        addCube(0, {});
        const size_t wallFaces = currentObject()->faces.size();
        addCube(1, {2, 0, 0});
        runCommand(CommandId::booleanAdd);
        EXPECT_GT(theScene.worldObjects[room]->faces.size(), wallFaces);
        openFile(folder + "/textures/bricks.png");
    }

    void makeTheFloorAMirror() {
        SceneObject& walls = *theScene.worldObjects[room];
        makeCurrent(walls);
        for (Face& face : walls.faces) face.group = isOfFloor(walls, face);
        user.expect("Property set", "Apply");
        runCommand(CommandId::setReflection);
        for (Face& face : walls.faces) face.group = 0;
    }

    static bool isOfFloor(const Object& walls, const Face& face) {
        return std::ranges::all_of(face.indices, [&](uint32_t corner) {
            return walls.vertices[corner].localPosition.y + walls.position.y > 1.99f;
        });
    }

    void hangLamp() {
        runCommand(CommandId::lightSetMode);
        clickNearMiddle(60, -30);
        runCommand(CommandId::lightSetMode);
    }

    void clickNearMiddle(int right, int down) {
        settle();
        const int x = layout().view.width / 2 + right, y = layout().view.height / 2 + down;
        move(windows->viewWindow, x, y);
        click(windows->viewWindow, x, y);
    }

    void buildYardWithStain() {
        addCube(0, {0, 0, 10});
        runCommand(CommandId::setExterior);
        user.expect("Mapper Painting", [](OpenDialog& dialog) {
            for (const int control : {newMappingBox, newTextureBox, IDOK}) dialog.press(control);
        });
        runCommand(CommandId::paintingMode);
        const Bytes blank = stainedPixels();
        clickNearMiddle(9, 9);
        runCommand(CommandId::paintingMode);
        EXPECT_TRUE(stainedPixels() != blank);
    }

    static const Bytes& stainedPixels() {
        return theScene.textureSlots[size_t(theScene.worldObjects[yard]->faces[0].texture)].pixels;
    }

    void plantTreeUnderSun() {
        user.expect("Something Green", "Generate");
        runCommand(CommandId::createVegetal);
        runCommand(CommandId::setDayLightVector);
    }

    void buildFigure() {
        addCube(1, {0, -3, 10});
        for (const CommandId id : {CommandId::setExterior, CommandId::tesselate,
                                   CommandId::newBiped, CommandId::treeWeights})
            runCommand(id);
        editor.pickedBoneId = editor.currentBoneKey = 1;
        edit([] { return turnPickedBone({0, 0, 40}); });
        edit(storeCurrentBoneKey);
    }

    void addCrateAndScript() {
        addCube(2, {});
        runCommand(CommandId::convertToAdded);
        edit([] { return allocateAnimationKeys(2); });
        theScene.sceneScript = fallingCrate;
    }

    void light() {
        user.expect("Lighting and Shadows", [](OpenDialog& dialog) {
            dialog.press("Calculate");
            dialog.waitUntil([] { return editor.lightingDone != lightingRunning; });
            EXPECT_TRUE(dialog.text(lightingStatus).starts_with("Correct processing !"));
            dialog.press("Close");
        });
        runCommand(CommandId::toggleLighting);
    }

    void saveQuitAndOpen() {
        const Bytes bricks = theScene.textureSlots[0].pixels, stain = stainedPixels();
        const Vec3 sun = theScene.dayLightDirection;
        ASSERT_TRUE(saveOpenScene(folder + "/level.hov", {.saveLighting = true}));
        const auto file = readSceneFile(folder + "/level.hov");
        ASSERT_TRUE(file) << file.reason();
        EXPECT_EQ(lossesOf(*file, SceneForm::plain), std::vector<std::string>());

        endModeller();
        start();
        resize(smallSize);
        openSceneOrBankFile(folder + "/level.hov", {});
        ASSERT_EQ(theScene.worldObjectCount(), figure + 1);
        ASSERT_TRUE(theScene.lightingShown);
        EXPECT_TRUE(theScene.textureSlots[0].pixels == bricks && stainedPixels() == stain);
        EXPECT_EQ(theScene.dayLightDirection, sun);
        EXPECT_EQ(theScene.vegetals.size(), 1u);
        EXPECT_EQ(theScene.lightCount(), 1);

        const SceneObject& walls = *theScene.worldObjects[room];
        EXPECT_EQ(walls.planeCount, 1u);
        for (const Face& face : walls.faces)
            EXPECT_EQ(face.selectMark != 0, isOfFloor(walls, face));
        const auto& skeleton = theScene.worldObjects[figure]->skeleton;
        ASSERT_TRUE(skeleton);
        EXPECT_NE(skeleton->bones[1].eulerKeys[1], skeleton->bones[1].eulerKeys[0]);
    }

    bool hasHeardSound() const {
        const auto heard = readFile(heardFile);
        return heard && std::ranges::any_of(*heard, [](uint8_t byte) { return byte != 0; });
    }

    // The room is 4 high and the crate 1, so it comes to rest at 1.5.
    void play() {
        std::filesystem::remove(heardFile);
        key(Qt::Key_F3);
        while (editor.animationPlayState && theScene.scriptParameterWords[1] < picturesOfFall)
            settle();
        EXPECT_NEAR(theScene.scriptParameterWords[0], 150, 3);
        EXPECT_TRUE(becomesTrue([&] { return hasHeardSound(); }));
        key(Qt::Key_F3);
        EXPECT_EQ(theScene.addedObjects.at(0)->position, Vec3{});
    }

    void exportStillAndMovie() {
        browserFolder = folder;
        settings.animTriScreenSize = {64, 48};
        user.expect("Raycasting Process", [](OpenDialog& dialog) {
            dialog.type(nameEdit, "still");
            dialog.press("Process");
        });
        runCommand(CommandId::pictureRayCast);
        EXPECT_PRED_FORMAT2(testing::IsSubstring, "/still.png, 64 x 48", editor.viewMessageText);
        const QImage still(QString::fromStdString(folder + "/still.png"));
        ASSERT_EQ(still.size(), QSize(64, 48));
        const QColor mean = still.scaled(1, 1, {}, Qt::SmoothTransformation).pixelColor(0, 0);
        EXPECT_GT(mean.red(), mean.blue() + 25) << "red bricks in a yellow light";

        user.expect("Export", [](OpenDialog& dialog) {
            dialog.type(nameEdit, "clip");
            dialog.press("Save as sequence");
            dialog.press("Export");
        });
        runCommand(CommandId::movieRayCast);
        const auto frame = [&](int number) {
            return QImage(
                QString::fromStdString(sequenceFramePath(folder + "/clip.movie", number)));
        };
        ASSERT_EQ(frame(5).size(), still.size());
        EXPECT_TRUE(frame(5) != frame(0)) << "the crate falls";
    }

    const std::string heardFile = folder + "/heard.raw";
};

TEST_F(WholeLevel, IsBuiltLitSavedOpenedPlayedAndExported) {
    buildRoomWithPassage();
    makeTheFloorAMirror();
    hangLamp();
    buildYardWithStain();
    plantTreeUnderSun();
    buildFigure();
    addCrateAndScript();
    light();
    ASSERT_NO_FATAL_FAILURE(saveQuitAndOpen());
    play();
    play();
    exportStillAndMovie();
}

} // namespace
} // namespace korvane
