// The road of a user in short: each step stands on what the ones before have left.
#include "modeller.h"

#include "app/commands.h"
#include "app/scene_files.h"
#include "dialogs/file_browser.h"
#include "editing/edit_objects.h"
#include "editing/key_commands.h"
#include "editing/transform_commands.h"
#include "editing/undo.h"
#include "editor/current_object.h"
#include "editor/settings.h"
#include "render/lights.h"

namespace korvane {
namespace {

constexpr int nameEdit = 1004, lightingStatus = 1108;

constexpr const char* fallingCrate = R"(
void OPEN()
{
    setParam(SINGLE,OFF);
    resetFixedObjects();
    addFixedObject(0);
    createEnvPhysic(0);
    addProp(0,0);
    propDynamic(0);
}
void LOOP()
{
    calculateEnvPhysic(0,10);
    PARAMETER1=getAddY(0)*100;
}
void CLOSE()
{
}
)";

void moveBy(Vec3 way) {
    ASSERT_TRUE(runUndoable("move", [=] { return transformSelection(Transform::move, way); }));
}

TEST_F(Modeller, ALevelIsBuiltLitSavedOpenedPlayedAndExported) {
    // A room with a passage through one wall, a crate in the air and a lamp.
    runCommand(CommandId::createCube);
    const size_t wallFaces = currentObject()->faces.size();
    runCommand(CommandId::createCube);
    runCommand(CommandId::scaleHalf);
    moveBy({2, 0, 0});
    runCommand(CommandId::booleanAdd);
    EXPECT_GT(theScene.worldObjects[0]->faces.size(), wallFaces);
    runCommand(CommandId::createCube);
    moveBy(-currentObject()->position);
    for (int times = 0; times < 2; ++times) runCommand(CommandId::scaleHalf);
    runCommand(CommandId::convertToAdded);
    ASSERT_TRUE(runUndoable("lamp", [] {
        return addLight({.position = {-1, -1, 1}, .colour = {1, 1, 1}, .attenuation = 0.4f})
                   ? allocateAnimationKeys(2)
                   : notDone();
    }));
    theScene.sceneScript = fallingCrate;

    user.expect("Lighting and Shadows", [](OpenDialog& dialog) {
        dialog.press("Calculate");
        dialog.waitUntil([&] { return dialog.text(lightingStatus) != "Processing..."; });
        dialog.press("Close");
    });
    runCommand(CommandId::toggleLighting);
    ASSERT_TRUE(saveOpenScene(folder + "/level.hov", {.saveLighting = true}));

    endModeller();
    start();
    openSceneOrBankFile(folder + "/level.hov", {});
    ASSERT_EQ(theScene.worldObjectCount(), 2);
    ASSERT_TRUE(theScene.lightingShown);

    // The room is 4 high and the crate 1, so it comes to rest at 1.5.
    for (int play = 0; play < 2; ++play) {
        key(Qt::Key_F3);
        for (int turn = 0; turn < 30; ++turn) settle();
        EXPECT_NEAR(theScene.scriptParameterWords[0], 150, 3);
        key(Qt::Key_F3);
        EXPECT_EQ(theScene.addedObjects.at(0)->position, Vec3{});
    }

    browserFolder = folder;
    settings.animTriScreenSize = {64, 48};
    user.expect("Raycasting Process", [](OpenDialog& dialog) {
        dialog.type(nameEdit, "still");
        dialog.press("Process");
    });
    user.expectMessage("has been saved");
    runCommand(CommandId::pictureRayCast);
    const QImage still(QString::fromStdString(folder + "/still.png"));
    ASSERT_EQ(still.size(), QSize(64, 48));
    EXPECT_GT(still.pixelColor(32, 24).lightness(), 20);
}

} // namespace
} // namespace korvane
