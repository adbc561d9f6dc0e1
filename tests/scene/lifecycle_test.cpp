#include "scene/lifecycle.h"

#include "core/light.h"
#include "modelling/vegetal.h"
#include "render/lights.h"
#include "render/object_containers.h"
#include "scene/scene_device.h"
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
    theScene.lights.push_back({{}, {1, 1, 1}, 1, 10});
    giveLightsToDevice(theScene);
    enableLight(theRenderDevice, 0);
    createWhiteTexture(theScene, 32, 5);
    ensureLightmapsForTextures(theScene);
}

} // namespace

// Leaks and uses of what is gone show in the sanitizer build.
TEST(Lifecycle, FillNewFillAndCloseTwice) {
    for (int start = 0; start < 2; ++start) {
        openWorld();
        EXPECT_EQ(theScene.lightCount(), 0);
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
    EXPECT_EQ(theScene.lightCount(), 1);
    EXPECT_EQ(theScene.vegetals.size(), 1u);
    EXPECT_TRUE(theScene.textureSlots[5].used && theScene.bumpMapSlots[5].used);

    clearSceneForLoading(theScene, false);
    EXPECT_EQ(theScene.addedObjectCount(), 0);
    EXPECT_EQ(theScene.lightCount(), 0);
    EXPECT_TRUE(theScene.vegetals.empty());
    EXPECT_TRUE(theScene.textureSlots[5].used);
}

TEST_F(NewScene, ADeviceHasTheLampsOfTheSceneThatIsDrawnAndThoseOfTheGame) {
    constexpr int ofGame = 5;
    const auto lampAt = [](float x) { return Light{{x, 0, 0}, {1, 1, 1}, 1, 10}; };
    const auto place = [](int light) { return theRenderDevice.renderLights[light].position.x; };
    setPointLight(theRenderDevice, ofGame, {50, 0, 0}, {1, 1, 1}, 1, 10);
    enableLight(theRenderDevice, ofGame);
    theScene.lights = {lampAt(1), lampAt(2)};
    Scene other;
    other.lights = {lampAt(3)};

    giveLightsToDevice(theScene);
    enableLight(theRenderDevice, 1);
    giveLightsToDevice(other);
    EXPECT_EQ(place(0), 3);
    EXPECT_EQ(findNearestLight(theRenderDevice, {}), ofGame) << "a lamp of no scene shines";
    giveLightsToDevice(theScene);
    EXPECT_EQ(place(0), 1);
    EXPECT_EQ(place(1), 2);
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
