#include "app/commands.h"
#include "app/texture_strip.h"
#include "editing/tools/pick_object.h"
#include "editor/command_ids.h"
#include "modeller.h"
#include "scene/scene.h"

namespace korvane {
namespace {

TEST_F(Modeller, AClickTakesWhatThePictureShowsThere) {
    constexpr CommandId sphere = CommandId::createSphere, torus = CommandId::createTorus;
    runCommand(sphere);
    runCommand(torus);
    theScene.worldObjects[0]->position = {4, -1, 3};
    editor.gridVisible = false;
    editor.cameraPitch = -400;
    editor.cameraDistance = 20;
    editor.paintRequested = true;
    settle();

    const std::vector<uint32_t> picture = theRenderDevice.d3dDevice->readTarget();
    const int width = theRenderDevice.width;
    const uint32_t background = picture[0];
    // The current object is red.
    const auto isRed = [](uint32_t c) { return (c >> 16 & 255) > 60 && (c & 0xffff) == 0; };
    int seen[3] = {};
    for (int y = 2; y < theRenderDevice.height - 40; y += 3)
        for (int x = 2; x < width - 2; x += 3) {
            const uint32_t colour = picture[y * width + x];
            bool even = true; // edges, lines and the white marks may fall on either side
            for (int dy = -1; dy <= 1; ++dy)
                for (int dx = -1; dx <= 1; ++dx) {
                    const uint32_t other = picture[(y + dy) * width + x + dx];
                    even &= (other == background) == (colour == background) &&
                            isRed(other) == isRed(colour) && (other & 0xff) < 0xf0;
                }
            if (!even) continue;
            editor.viewMouseX = x;
            editor.viewMouseY = y;
            const auto picked = pickAnyObjectUnderCursor();
            const int shown = colour == background ? -1 : isRed(colour) ? 1 : 0;
            ASSERT_EQ(picked ? picked->number : -1, shown) << x << ", " << y;
            ++seen[shown + 1];
        }
    for (const int pixels : seen) EXPECT_GT(pixels, 1000);
}

TEST_F(Modeller, WhatAClickTellsOfAnObjectGoesWhenItIsNoLongerTrue) {
    runCommand(CommandId::createSphere);
    runCommand(CommandId::createCube);
    theScene.worldObjects[0]->position.x += 9;
    const std::pair<const char*, std::function<void()>> changes[]{
        {"renamed", [] { theScene.worldObjects[1]->name = "HOUSE"; }},
        {"moved", [] { theScene.worldObjects[1]->position.x += 1; }},
        {"another one is current", [] { editor.currentObjectIndex = 0; }},
        {"deleted", [] { runCommand(CommandId::deleteSelection); }},
    };
    for (const auto& [what, make] : changes) {
        editor.currentObjectIndex = 1;
        settle();
        click(windows->viewWindow, theRenderDevice.width / 2, theRenderDevice.height / 2);
        ASSERT_EQ(editor.currentObjectIndex, 1) << what;
        for (const bool isTrue : {true, false}) {
            editor.paintRequested = true;
            settle();
            EXPECT_EQ(tipIsShown(), isTrue) << what;
            if (isTrue) make();
        }
    }
}

TEST_F(Modeller, ADragLongAfterAClickIsNoDoubleClick) {
    runCommand(CommandId::createCube);
    runCommand(CommandId::multipleSelectionMode);
    showTextureStrip(true);
    settle();
    const PixelPoint cube{theRenderDevice.width / 2, theRenderDevice.height / 2};
    const PixelPoint thumbnail{layout().textures.x - layout().view.x + 60,
                               layout().textures.y - layout().view.y + 60};
    for (const bool isDouble : {false, true}) {
        const int pause = isDouble ? 100 : 4000;
        theScene.worldObjects[0]->selected = false;
        click(windows->viewWindow, cube.x, cube.y);
        clickTime += pause;
        click(windows->viewWindow, cube.x, cube.y);
        EXPECT_EQ(theScene.worldObjects[0]->selected, isDouble);

        clickTime += 4000;
        click(windows->viewWindow, thumbnail.x, thumbnail.y);
        clickTime += pause;
        if (isDouble) user.expect("Textures", [](OpenDialog& dialog) { dialog.press("Ok"); });
        send(QEvent::MouseButtonPress, windows->viewWindow, thumbnail.x, thumbnail.y);
        settle();
        EXPECT_EQ(editor.textureDragActive, !isDouble);
        send(QEvent::MouseButtonRelease, windows->viewWindow, thumbnail.x, thumbnail.y);
        settle();
        clickTime += 4000;
    }
}

TEST_F(Modeller, AWorldCanBeBegunBesideAddedObjectsAlone) {
    for (const CommandId id :
         {CommandId::createCube, CommandId::convertToAdded, CommandId::addedObjectMode}) {
        runCommand(id);
        settle();
    }
    editor.paintRequested = true;
    settle();
    runCommand(CommandId::createSphere);
    EXPECT_EQ(theScene.worldObjectCount(), 1);
}

} // namespace
} // namespace korvane
