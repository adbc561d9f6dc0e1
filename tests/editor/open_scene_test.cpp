#include "editor/current_object.h"
#include "editor_test.h"
#include "modelling/purify.h"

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

TEST_F(OpenScene, MarksAreClearedInTheEditedList) {
    Object marked = triangleAt({});
    marked.vertices[1].mark = marked.vertices[1].selectMark = 1;
    marked.faces[0].tag = marked.faces[0].group = marked.faces[0].selectMark = 1;
    *appendObject(theScene.addedObjects, std::move(marked));
    EXPECT_EQ(clearObjectVertexFaceMarks(0), nullptr);
    editor.addedObjectMode = true;
    EXPECT_EQ(clearObjectVertexFaceMarks(1), nullptr);
    SceneObject* object = clearObjectVertexFaceMarks(0);
    ASSERT_EQ(object, theScene.addedObjects[0].get());
    const Face& face = object->faces[0];
    EXPECT_EQ(object->vertices[1].mark + object->vertices[1].selectMark, 0);
    EXPECT_EQ(face.tag + face.group, 0u);
    EXPECT_EQ(face.selectMark, 1); // it is transparent
    clearFaceMarks(*object);
    EXPECT_EQ(face.selectMark, 0);
}

} // namespace korvane
