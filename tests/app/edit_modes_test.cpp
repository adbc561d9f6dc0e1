#include <algorithm>

#include "modeller.h"

#include "app/commands.h"
#include "app/editor_toolbar.h"
#include "editing/edit_objects.h"
#include "editing/undo.h"
#include "editing/vegetal_commands.h"
#include "editor/command_ids.h"
#include "editor/current_object.h"
#include "editor/edit_modes.h"
#include "modelling/primitives.h"

namespace korvane {
namespace {

using Id = CommandId;
using ToolbarModes = Modeller;

int stateOf(Id button) {
    for (const ToolbarButton& each : toolbarButtons())
        if (each.id == int(button)) return each.state;
    return 0;
}

TEST_F(ToolbarModes, WhatCanBePressedDoesSomething) {
    constexpr Id modes[] = {Id::faceSelectionMode,
                            Id::vertexSelectionMode,
                            Id::faceCreationMode,
                            Id::multipleSelectionMode,
                            Id::addedObjectMode,
                            Id::vegetalEditMode,
                            Id::poseVegetalMode,
                            Id::poseAddedMode,
                            Id::lightEditMode,
                            Id::lightSetMode,
                            Id::paintingMode,
                            Id::mappingMode,
                            Id::curveX,
                            Id::stretchY};
    for (ObjectList* list : {&theScene.addedObjects, &theScene.worldObjects}) {
        const auto box = appendToScene(*list, buildTexturedBoxMesh(2, 2, 2));
        ASSERT_TRUE(box);
        (*box)->paintedMapping = true; // else the painting asks for one
    }
    theScene.vegetals.emplace_back();
    editor.poseVegetalIndex = 0;
    editor.poseAddedObject = std::make_unique<Object>(buildBoxMesh(1, 1, 1));

    int offered = 0;
    for (const Id first : modes)
        for (const Id second : modes) {
            resetEditModes();
            makeCurrent(*theScene.worldObjects[0]);
            runCommand(first);
            ASSERT_TRUE(stateOf(first) & TBSTATE_CHECKED) << int(first);
            const int before = stateOf(second);
            if (!(before & TBSTATE_ENABLED)) continue;
            ++offered;
            runCommand(second);
            EXPECT_NE(stateOf(second) & TBSTATE_CHECKED, before & TBSTATE_CHECKED)
                << int(second) << " beside " << int(first);
        }
    EXPECT_GT(offered, int(std::size(modes)));
}

TEST_F(ToolbarModes, EveryWayOutOfAModeLeadsBackToTheObjectThatWasCurrent) {
    for (int i = 0; i < 6; ++i)
        ASSERT_TRUE(appendToScene(theScene.worldObjects, buildTexturedBoxMesh(1, 1, 1)));
    const auto edit = [](const SceneEdit& what) { ASSERT_TRUE(runUndoable("edit", what)); };
    const auto addPlant = [] { return createVegetal({.depth = 1}); };
    const auto addTag = [] {
        const auto made = appendToScene(theScene.addedObjects, buildTexturedBoxMesh(1, 1, 1));
        return made ? Result<void>() : made.refusal();
    };
    struct Way {
        const char* what;
        Id in;
        std::vector<Id> out;
    };
    const Way ways[] = {
        {"the button of the plants", Id::vegetalEditMode, {Id::vegetalEditMode}},
        {"All World", Id::vegetalEditMode, {Id::selectAllWorld}},
        {"All Added",
         Id::vegetalEditMode,
         {Id::selectAllAdded, Id::multipleSelectionMode, Id::addedObjectMode}},
        {"the last plant", Id::vegetalEditMode, {Id::deleteSelection}},
        {"Undo of the last plant", Id::vegetalEditMode, {Id::undo}},
        {"All World from the added objects", Id::addedObjectMode, {Id::selectAllWorld}},
        {"All Added twice",
         Id::selectAllAdded,
         {Id::selectAllAdded, Id::multipleSelectionMode, Id::addedObjectMode}},
        {"the last added object", Id::addedObjectMode, {Id::deleteSelection}},
    };
    for (const auto& [what, in, out] : ways) {
        resetEditModes();
        while (theScene.addedObjects.size() > 0) removeFromScene(*theScene.addedObjects.back());
        theScene.vegetals.clear();
        editor.currentObjectIndex = 5;
        editor.secondObjectIndex = 4;
        edit(addTag);
        edit(addPlant);
        runCommand(in);
        ASSERT_TRUE(editor.vegetalEditMode || editor.addedObjectMode) << what;
        for (const Id command : out) runCommand(command);
        EXPECT_FALSE(editor.vegetalEditMode || editor.addedObjectMode) << what;
        EXPECT_EQ(std::pair(editor.currentObjectIndex, editor.secondObjectIndex), std::pair(5, 4))
            << what;
    }
}

// The next command would work on something else.
TEST_F(ToolbarModes, AnUndoThatChangesTheModeSaysSo) {
    runCommand(Id::createCube);
    runCommand(Id::convertToAdded);
    runCommand(Id::movePositiveX);
    runCommand(Id::addedObjectMode);
    runCommand(Id::undo);
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "added objects", editor.viewMessageText);
}

TEST_F(ToolbarModes, EachButtonHasItsPicture) {
    const QImage pictures((programFolder() + "/Data/toolbar.png").c_str());
    EXPECT_EQ(pictures.width(), pictures.height() * int(toolbarButtons().size()));
}

} // namespace
} // namespace korvane
