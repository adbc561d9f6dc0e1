#include "editor/current_object.h"
#include "editor_test.h"

namespace korvane {

using OpenScene = EditorTest;

TEST_F(OpenScene, NumbersOfTheEditorFollowTheirObjects) {
    for (int i = 0; i < 4; ++i) *appendObject(theScene.worldObjects, triangleAt({}));
    editor.drawLimit.selector = -4; // the last one
    ObjectList& world = theScene.worldObjects;
    ObjectRemoval removal = removeFromOpenScene(world, {world[1].get()});
    EXPECT_EQ(editor.drawLimit.selector, -2);
    returnToOpenScene(world, std::move(removal));
    EXPECT_EQ(editor.drawLimit.selector, -4);
    removeFromOpenScene(world, {world[0].get(), world[3].get()});
    EXPECT_EQ(editor.drawLimit.selector, 0);

    editor.currentObjectIndex = editor.secondObjectIndex = 1;
    emptyOpenScene();
    EXPECT_EQ(editor.currentObjectIndex, -1);
    EXPECT_EQ(editor.secondObjectIndex, -1);
}

TEST_F(OpenScene, TheCurrentObjectIsThatOfTheEditedList) {
    *appendObject(theScene.worldObjects, triangleAt({1, 0, 0}));
    *appendObject(theScene.addedObjects, triangleAt({2, 0, 0}));
    EXPECT_EQ(currentObject(), nullptr);
    editor.currentObjectIndex = 0;
    EXPECT_EQ(currentObject()->position.x, 1);
    editor.addedObjectMode = true;
    EXPECT_EQ(currentObject()->position.x, 2);
    editor.currentObjectIndex = 1;
    EXPECT_EQ(currentObject(), nullptr);
}

} // namespace korvane
