#include "scene/object_removal.h"
#include "scene_test.h"

namespace korvane {

struct SceneObjects : SceneTest {};

TEST_F(SceneObjects, AFullSceneRefusesTheNextOneAndStaysAsItWas) {
    for (int i = 0; i < maxSceneObjects; ++i)
        ASSERT_EQ(*appendObject(theScene.worldObjects, triangleAt({})), i);
    const auto refused = appendObject(theScene.worldObjects, triangleAt({}));
    EXPECT_FALSE(refused.ok());
    EXPECT_EQ(refused.reason(), "You can not apply such a tranformation on the object without "
                                "overpassing face and vertex limitation.\n"
                                "A scene can have 2048 world objects and 2048 added objects.");
    EXPECT_EQ(theScene.worldObjectCount(), 2048);
    EXPECT_TRUE(appendObject(theScene.addedObjects, triangleAt({})).ok());
}

TEST_F(SceneObjects, TheLastObjectTakesTheRemovedNumberWithAllThatIsKnownAboutIt) {
    for (const float x : {0.0f, 1.0f, 2.0f, 3.0f})
        *appendObject(theScene.worldObjects, triangleAt({x, 0, 0}));
    for (const int cell : {-1, 0, 1, 3}) {
        const int added = *appendObject(theScene.addedObjects, triangleAt({}));
        theScene.addedObjects[added]->cellIndex = cell;
    }
    SceneObject& last = *theScene.worldObjects[3];
    last.selected = true;
    last.visible = false;
    last.storedPositions[2].emplace();

    ObjectList& world = theScene.worldObjects;
    world[0]->links = {1, 3};
    ObjectRemoval removal = removeObjects(theScene, world, {world[1].get()});
    EXPECT_EQ(removal.removed[1]->position.x, 1);
    EXPECT_EQ(world[0]->links, std::vector{1});
    ASSERT_EQ(theScene.worldObjectCount(), 3);
    EXPECT_EQ(theScene.worldObjects[1].get(), &last);
    EXPECT_TRUE(last.selected && !last.visible && last.storedPositions[2]);
    for (const auto& [added, cell] : {std::pair{0, -1}, {1, 0}, {2, -1}, {3, 1}})
        EXPECT_EQ(theScene.addedObjects[added]->cellIndex, cell) << added;

    ObjectRemoval rest = removeObjects(theScene, world, {world[0].get(), world[2].get()});
    EXPECT_EQ(rest.newNumbers, (std::vector{-1, 0, -1}));
    returnObjects(theScene, world, std::move(rest));
    returnObjects(theScene, world, std::move(removal));
    for (int i = 0; i < 4; ++i) EXPECT_EQ(world[i]->position.x, float(i));
    EXPECT_EQ(theScene.addedObjects[3]->cellIndex, 3);

    world[0]->links = {1, 3};
    dropLastObject(theScene, world);
    EXPECT_EQ(world[0]->links, std::vector{1});
    EXPECT_EQ(theScene.addedObjects[3]->cellIndex, -1);
}

} // namespace korvane
