#include <algorithm>

#include "modeller.h"

#include "app/commands.h"
#include "app/editor_toolbar.h"
#include "editing/edit_objects.h"
#include "editing/vegetal_commands.h"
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

TEST_F(ToolbarModes, EachButtonHasItsPicture) {
    const QImage pictures((programFolder() + "/Data/toolbar.png").c_str());
    EXPECT_EQ(pictures.width(), pictures.height() * int(toolbarButtons().size()));
}

} // namespace
} // namespace korvane
