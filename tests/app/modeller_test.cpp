#include "modeller.h"

#include <set>

#include <QMenu>

#include "app/commands.h"
#include "editing/edit_objects.h"
#include "editor/command_ids.h"
#include "editor/current_object.h"
#include "editor/settings.h"
#include "scene/scene.h"
#include "view/panels/builtin_panels.h"

namespace korvane {
namespace {

bool isRed(const QColor& colour) { return colour.red() > 100 && colour.green() < 60; }

TEST_F(Modeller, ShowsTheGroundAndThePanels) {
    Area ground = layout().view;
    ground.y += ground.height / 2;
    ground.height /= 2;
    const auto dark = [](const QColor& colour) { return colour.lightness() < 100; };
    EXPECT_GT(countPixels(ground, dark), 200) << "the lines of its grid";
    const auto panelColour = [](const QColor& colour) {
        return colour == QColor(settings.panelColorR, settings.panelColorG, settings.panelColorB);
    };
    EXPECT_GT(countPixels(layout().userOptions, panelColour), 10'000);
}

TEST_F(Modeller, MakesTheFirstCubeByTwoClicks) {
    click(windows->userOptionsWindow, 271, 104); // opens "Create Objects"
    click(windows->userOptionsWindow, 72, 164);  // "Cube"
    ASSERT_EQ(theScene.worldObjectCount(), 1);
    EXPECT_EQ(theScene.worldObjects[0]->faces.size(), 12u);
    EXPECT_GT(countPixels(layout().view, isRed), 5000) << "the current object is red";
}

// What the menu of a right click into the view has to choose from; empty when none comes.
class RightClick : public Modeller {
protected:
    std::set<std::string> choices() {
        send(QEvent::MouseButtonPress, windows->viewWindow, 200, 200, Qt::RightButton);
        send(QEvent::MouseButtonRelease, windows->viewWindow, 200, 200, Qt::RightButton);
        settle();
        std::set<std::string> found;
        QWidget* menu = QApplication::activePopupWidget();
        if (!menu) return found;
        collect(menu->actions(), found);
        menu->close();
        return found;
    }

private:
    static void collect(const QList<QAction*>& actions, std::set<std::string>& found) {
        for (const QAction* action : actions) {
            if (!action->isEnabled()) continue;
            found.insert(action->text().section('\t', 0, 0).toStdString());
            if (action->menu()) collect(action->menu()->actions(), found);
        }
    }
};

TEST_F(RightClick, OffersWhatTheSelectionCanDo) {
    const auto expect = [&](const char* state, const std::set<std::string>& offered,
                            const std::set<std::string>& notOffered) {
        const std::set<std::string> found = choices();
        for (const std::string& caption : offered)
            EXPECT_TRUE(found.contains(caption)) << state << ": " << caption;
        for (const std::string& caption : notOffered)
            EXPECT_FALSE(found.contains(caption)) << state << ": " << caption;
    };
    expect("an empty scene", {"Cube"}, {"Delete"});
    runCommand(CommandId::createCube);
    expect("one object", {"Cube", "Delete", "Convert to added"}, {"Add Boolean", "Painter"});
    runCommand(CommandId::createSphere);
    expect("two objects", {"Delete", "Add Boolean", "Painter"}, {"Compile to Morph Object"});
    runCommand(CommandId::convertToAdded);
    expect("an added object", {"Delete", "Convert to world"}, {"Cube", "Convert to added"});
    runCommand(CommandId::addedObjectMode);
    ASSERT_TRUE(currentObject());
    expect("back from the added objects", {"Delete", "Convert to added"}, {"Convert to world"});
}

TEST_F(Modeller, NewAsksWhatToKeep) {
    for (const auto& [buttons, objectsLeft] : std::vector<std::pair<std::vector<std::string>, int>>{
             {{"Forget"}, 1}, {{"preserving World Objects", "Do"}, 1}, {{"Do"}, 0}}) {
        if (theScene.worldObjects.empty()) runCommand(CommandId::createCube);
        editor.cameraDistance = 1.5f; // so close that the ground before the eye is cut off
        user.expect("New...", [captions = buttons](OpenDialog& dialog) {
            for (const std::string& caption : captions) dialog.press(caption);
        });
        runCommand(CommandId::newScene);
        settle();
        EXPECT_EQ(theScene.worldObjectCount(), objectsLeft) << buttons.front();
        EXPECT_EQ(editor.cameraDistance, objectsLeft ? 1.5f : ViewCamera().cameraDistance);
    }
    EXPECT_TRUE(theScene.textureSlots[0].used) << "new objects need a texture";
}

TEST_F(Modeller, NewBeginsWithItsOwnSettings) {
    const auto changeAll = [](Scene& scene) {
        scene.viewDisplayMode = 2;
        scene.highPrecision = scene.displacementMapping = scene.shadowsInLightmap = true;
        scene.treeShadows = false;
        scene.dayLightColor = scene.lightColor = scene.ambientColor = {0, 1, 0, 0};
        scene.dayLightDirection = {0, 1, 0};
        scene.lightRadius = 3;
    };
    for (const bool keepLights : {false, true}) {
        changeSettings(changeAll);
        theScene.scriptParameterWords = {37};
        SceneSettings expected;
        if (keepLights) {
            expected.dayLightColor = theScene.dayLightColor;
            expected.dayLightDirection = theScene.dayLightDirection;
            expected.lightRadius = theScene.lightRadius;
        }
        user.expect("New...", [=](OpenDialog& dialog) {
            if (keepLights) dialog.press("preserving Lights");
            dialog.press("Do");
        });
        runCommand(CommandId::newScene);
        EXPECT_EQ(theScene.settings(), expected) << "with the old lights: " << keepLights;
        EXPECT_EQ(theScene.scriptParameterWords[0], 0) << "they belong to the old script";
    }
}

TEST_F(Modeller, TellsAboutTexturesThatAreGone) {
    runCommand(CommandId::createCube);
    runCommand(CommandId::createCube);
    setAllFacesTexture(*theScene.worldObjects[0], 77);
    const auto hover = [&](int x) {
        for (int i = 0; i < 40; ++i) move(windows->viewWindow, x + i, 20);
    };
    hover(20);
    EXPECT_TRUE(tipIsShown());
    EXPECT_EQ(editor.currentObjectIndex, 0) << "the bad object is shown";
    editor.currentObjectIndex = 1;
    hover(80);
    EXPECT_EQ(editor.currentObjectIndex, 1) << "the user works on another one";
    EXPECT_FALSE(tipIsShown()) << "nothing is wrong with the sky";
    setAllFacesTexture(*theScene.worldObjects[0], 0);
    hover(140);
    EXPECT_FALSE(tipIsShown());
}

TEST_F(Modeller, EndsAndStartsAgainWithItsSettings) {
    click(windows->userOptionsWindow, 271, 104);
    click(windows->userOptionsWindow, 72, 164);
    settings.panelColorR = 120;
    const PixelSize size = windows->mainWindow.size();
    endModeller();
    start();
    EXPECT_EQ(settings.panelColorR, 120);
    EXPECT_EQ(settings.windowSizeX, 1240) << "wider than this screen, but still wished for";
    EXPECT_EQ(windows->mainWindow.size().width, size.width);
    EXPECT_EQ(windows->mainWindow.size().height, size.height) << "it must not grow";
    EXPECT_EQ(theScene.worldObjectCount(), 0);
}

TEST_F(Modeller, AMaximisedWindowComesBackMaximisedAndKeepsItsOwnSize) {
    const auto desktopSets = [&](Qt::WindowStates state) {
        for (QWidget* widget : QApplication::topLevelWidgets())
            if (widget->isVisible()) widget->setWindowState(state);
        settle();
    };
    resize(smallSize);
    settle();
    desktopSets(Qt::WindowMaximized);
    endModeller();
    start();
    EXPECT_TRUE(windows->mainWindow.isMaximised());
    EXPECT_EQ(settings.windowSizeX, smallSize.width);
    desktopSets(Qt::WindowNoState);
    endModeller();
    start();
    EXPECT_FALSE(windows->mainWindow.isMaximised());
}

TEST_F(Modeller, ANewSizeOfTheWindowOutlivesACrash) {
    resize(smallSize);
    settle();
    const Bytes file = *readFile(folder + "/korvane.cfg");
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "size_window_x = [640]",
                        std::string(file.begin(), file.end()));
}

TEST_F(Modeller, WhatFindsNothingToWorkOnSaysWhy) {
    const auto messageOf = [](CommandId id) {
        editor.viewMessageText.clear();
        runCommand(id);
        return editor.viewMessageText;
    };
    EXPECT_EQ(messageOf(CommandId::undo), "There is nothing to undo.");
    EXPECT_EQ(messageOf(CommandId::center), "There is no current object.");
    EXPECT_EQ(messageOf(CommandId::fitScene), "There is no current object.");
    runCommand(CommandId::createCube);
    runCommand(CommandId::multipleSelectionMode);
    EXPECT_EQ(messageOf(CommandId::center), "No object is selected.");
    EXPECT_EQ(messageOf(CommandId::lightEditMode), "First leave the mode that is on.");
    user.expect("Something Green", "Forget");
    EXPECT_EQ(messageOf(CommandId::createVegetal), "") << "the user knows what he has cancelled";
}

TEST_F(Modeller, PanelsHaveLettersWithoutTheirFont) {
    endModeller();
    std::filesystem::remove_all(folder + "/Fonts");
    start();
    const auto dark = [](const QColor& colour) { return colour.lightness() < 60; };
    EXPECT_GT(countPixels(layout().userOptions, dark), 500);
}

TEST_F(Modeller, OneEscapeEndsOnePanelThatHangsAtTheStart) {
    const std::string hangs = "void OPEN()\n{\nwhile (1==1) init(\"Hangs\");\n}\n"
                              "void LOOP()\n{\n}\n";
    ASSERT_TRUE(writeFile("Panels/a.panel", Bytes(hangs.begin(), hangs.end())));
    postMessage({.id = WM_KEYDOWN, .wParam = VK_ESCAPE});
    EXPECT_EQ(defineBuiltinPanels().reason(),
              "a.panel: the panel is there, but not as it was meant\n"
              "OPEN was stopped with Escape, in line 3");
    EXPECT_FALSE(escapeIsWaiting());
    EXPECT_EQ(panelList.at(panelList.count() - 2)->name, "Example Panel");
}

TEST_F(Modeller, KeysShowAndHidePanelsAndTextures) {
    const int width = layout().view.width;
    key(Qt::Key_F2);
    EXPECT_EQ(layout().view.width, width + 290);
    key(Qt::Key_F2);
    EXPECT_EQ(layout().view.width, width);
    const int height = layout().view.height;
    key(Qt::Key_F1);
    EXPECT_EQ(layout().view.height, height - 160);
    const auto white = [](const QColor& colour) { return colour.lightness() > 245; };
    EXPECT_GT(countPixels(layout().textures, white), 96 * 96) << "the white texture of a new scene";
}

} // namespace
} // namespace korvane
