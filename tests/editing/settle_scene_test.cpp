#include "editing/settle_scene.h"

#include "editing_test.h"
#include "modelling/primitives.h"
#include "scene/scene.h"

namespace korvane {
namespace {

using SettleScene = EditingTest;

TEST_F(SettleScene, TheSelectionFallsOnWhatIsThere) {
    ASSERT_TRUE(appendObject(theScene.addedObjects, buildBoxMesh(1, 1, 1)));
    editor.currentObjectIndex = 0;
    settleScene();
    EXPECT_TRUE(editor.addedObjectMode);

    editor.currentObjectIndex = 5;
    settleScene();
    EXPECT_EQ(editor.currentObjectIndex, 0);
}

TEST_F(SettleScene, NamesThatListsCannotShowAreReplaced) {
    ASSERT_TRUE(appendObject(theScene.worldObjects, {}));
    for (const auto& [name, shown] : {std::pair("Tower 12", "Tower 12"),
                                      {"fifteen letters", "fifteen letters"},
                                      {"sixteen letters.", "OBJ"},
                                      {"Ch\xe2teau", "OBJ"},
                                      {"a\tb", "OBJ"}}) {
        theScene.worldObjects[0]->name = name;
        settleScene();
        EXPECT_EQ(theScene.worldObjects[0]->name, shown);
    }
}

} // namespace
} // namespace korvane
