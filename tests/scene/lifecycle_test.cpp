#include "scene/lifecycle.h"

#include "modelling/vegetal.h"
#include "render/lights.h"
#include "render/object_containers.h"
#include "scene/slot_pairs.h"
#include "scene/texture_loading.h"
#include "scene_test.h"

namespace korvane {

namespace {

void fillScene() {
    for (ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects})
        for (int i = 0; i < 3; ++i) {
            SceneObject& object = *(*list)[*appendObject(*list, triangleAt({}))];
            object.viewBuffer = buildObjectRenderBuffers(theRenderDevice, object, 0);
            object.shadowMesh = std::make_unique<Object>(triangleAt({}));
            object.cellIndex = 0;
        }
    theRenderDevice.currentContainer = theScene.worldObjects[0]->viewBuffer.get();
    Vegetal plant;
    ASSERT_TRUE(buildVegetal(plant, false).ok());
    theScene.vegetals.push_back(plant);
    setPointLight(theRenderDevice, 0, {}, {1, 1, 1}, 1, 10);
    enableLight(theRenderDevice, 0);
    theRenderDevice.lightCount = 1;
    createWhiteTexture(theScene, 32, 5);
    ensureLightmapsForTextures(theScene);
}

} // namespace

// Leaks and uses of what is gone show in the sanitizer build.
TEST(Lifecycle, FillNewFillAndCloseTwice) {
    for (int start = 0; start < 2; ++start) {
        openWorld();
        EXPECT_EQ(theRenderDevice.lightCount, 0);
        fillScene();
        resetScene(theScene);
        EXPECT_EQ(theScene.worldObjectCount() + theScene.addedObjectCount(), 0);
        EXPECT_TRUE(theScene.vegetals.empty());
        EXPECT_EQ(findNearestLight(theRenderDevice, {}), -1);
        EXPECT_EQ(theRenderDevice.currentContainer, nullptr);
        EXPECT_TRUE(theScene.textureSlots[0].isWhite);
        EXPECT_EQ(findFreeTextureSlot(theScene), 1);
        EXPECT_EQ(getGpuTexture(theRenderDevice.textureTable, 5), nullptr);
        fillScene();
        endWorld();
        EXPECT_EQ(theScene.worldObjectCount(), 0);
    }
}

struct NewScene : SceneTest {};

TEST_F(NewScene, KeepsWhatTheUserPreserves) {
    fillScene();
    resetScene(theScene, {.resetAddedObjects = false,
                          .resetLights = false,
                          .resetVegetals = false,
                          .resetTextures = false});
    EXPECT_EQ(theScene.worldObjectCount(), 0);
    ASSERT_EQ(theScene.addedObjectCount(), 3);
    EXPECT_NE(theScene.addedObjects[0]->viewBuffer, nullptr);
    EXPECT_EQ(theScene.addedObjects[0]->cellIndex, -1) << "names a world object that is gone";
    EXPECT_EQ(theRenderDevice.lightCount, 1);
    EXPECT_EQ(theScene.vegetals.size(), 1u);
    EXPECT_TRUE(theScene.textureSlots[5].used && theScene.bumpMapSlots[5].used);

    clearSceneForLoading(theScene, false);
    EXPECT_EQ(theScene.addedObjectCount(), 0);
    EXPECT_EQ(theRenderDevice.lightCount, 0);
    EXPECT_TRUE(theScene.vegetals.empty());
    EXPECT_TRUE(theScene.textureSlots[5].used);
}

TEST_F(NewScene, UnlitFacesShowTheAmbientColour) {
    const auto firstTexel = [](int entry) {
        Bytes pixels = lightmapEntryPixelsRGBA(theRenderDevice.lightmapAtlas, entry);
        pixels.resize(4);
        return pixels;
    };
    EXPECT_EQ(firstTexel(0), (Bytes{17, 12, 38, 255}));
    EXPECT_EQ(firstTexel(1), (Bytes{6, 4, 30, 255}));
    EXPECT_EQ(firstTexel(7), (Bytes{0, 0, 0, 0}));
    // Scene files store entry numbers: the first cell is entries 8 to 15, at one place of 8 pages.
    EXPECT_EQ(theRenderDevice.lightmapAtlas.lightmapEntries.size(), 8u);
    EXPECT_EQ(theRenderDevice.lightmapAtlas.lightmapLane, 0);

    theScene.ambientColor = {1, 0, 0, 1};
    clearSceneForLoading(theScene, true);
    EXPECT_EQ(firstTexel(0), (Bytes{255, 0, 0, 255}));
    renderAccuracyOption = 64;
    resetScene(theScene);
    EXPECT_EQ(firstTexel(0), (Bytes{17, 12, 38, 255}));
    EXPECT_EQ(theRenderDevice.lightmapAtlas.lightmapEntries[0].side, 64);
}

} // namespace korvane
