#include "view/main_view.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "core/light.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "editor/editor_state.h"
#include "editor/open_scene.h"
#include "editor/settings.h"
#include "formats/images/png.h"
#include "lighting/lighting_run.h"
#include "modelling/primitives.h"
#include "platform/files.h"
#include "render/bitmap_font.h"
#include "render/frame.h"
#include "render/lights.h"
#include "render/render_modes.h"
#include "render/textures.h"
#include "scene/clones.h"
#include "scene/draw_vegetal.h"
#include "scene/scene_device.h"
#include "scene/texture_loading.h"

namespace korvane {
namespace {

using Picture = std::vector<uint32_t>;
constexpr uint32_t background = 0x33333f;

struct ViewTest : testing::Test {
    void SetUp() override {
        startEditor();
        ASSERT_TRUE(initRenderDevice(theRenderDevice, 640, 480).ok());
        ASSERT_TRUE(buildViewFonts(theRenderDevice).ok());
        resetScene(theScene);
        editor.panelsVisible = false;
    }
    void TearDown() override {
        releaseMainView();
        endEditor();
        settings = {};
    }

    static SceneObject& add(Object object, Vec3 position = {}, uint32_t attribute = 0) {
        object.position = position;
        object.attribute = attribute;
        return *theScene.worldObjects.at(*appendObject(theScene.worldObjects, std::move(object)));
    }
    static Picture paint() {
        paintMainView();
        Picture picture = theRenderDevice.d3dDevice->readTarget();
        for (uint32_t& pixel : picture) pixel &= 0xffffff;
        return picture;
    }
    static int count(const Picture& picture, uint32_t colour) {
        return int(std::ranges::count(picture, colour));
    }
};

// A camera for comparison: where it stands, and its axes in the picture.
struct Camera {
    Vec3 eye, right, down, forward;

    Camera() {
        const float turn = 6.2831853f / 4096;
        const float yaw = float(editor.cameraYaw) * turn, pitch = float(editor.cameraPitch) * turn;
        forward = -Vec3{std::sin(yaw) * std::cos(pitch), std::sin(pitch),
                        std::cos(yaw) * std::cos(pitch)};
        eye = editor.cameraTarget - forward * editor.cameraDistance;
        right = normalizeVec3(crossVec3({0, 1, 0}, forward));
        down = crossVec3(forward, right);
    }
    Vec3 ray(float x, float y) const {
        const RenderDevice& device = theRenderDevice;
        return normalizeVec3(forward * device.focalLength + right * (x - float(device.width) / 2) +
                             down * (y - float(device.height) / 2));
    }
    Vec2 pixel(Vec3 p) const {
        const Vec3 way = p - eye;
        const float scale = theRenderDevice.focalLength / dotVec3(way, forward);
        return {float(theRenderDevice.width) / 2 + dotVec3(way, right) * scale,
                float(theRenderDevice.height) / 2 + dotVec3(way, down) * scale};
    }
};

TEST_F(ViewTest, TheGridEndsAtTheSameHeightInEveryWindow) {
    for (const auto& [width, height] : {std::pair(942, 697), {640, 480}, {500, 901}}) {
        ASSERT_TRUE(initRenderDevice(theRenderDevice, width, height).ok());
        const Picture picture = paint();
        int row = 0;
        while (picture[row * width + width / 2] == background) ++row;
        EXPECT_NEAR(height / 2 - row, 147, 1) << width << " x " << height;
    }
}

TEST_F(ViewTest, TheWireOfAMetaballFollowsIt) {
    editor.gridVisible = false;
    add({}); // for the camera to look at
    editor.currentObjectIndex = 0;
    SceneObject& ball = add(*buildUvSphereMesh(1, 8), {}, kindPlain);
    const Picture empty = paint();
    for (const Vec3 place : {Vec3{3, 0, -3}, {-2, 1, 2}}) {
        ball.attribute = kindMetaball;
        ball.position = place;
        const Picture picture = paint();
        const Vec2 middle = Camera().pixel(place);
        const float radius = lengthVec2(Camera().pixel(place + Camera().right) - middle);
        float reach = 0;
        for (int i = 0; i < int(picture.size()); ++i)
            if (picture[i] == 0 && empty[i] != 0)
                reach = std::max(reach, lengthVec2(Vec2{float(i % 640), float(i / 640)} - middle));
        EXPECT_NEAR(reach / radius, std::sqrt(2.0f), 0.1f);
    }
    ball.attribute = kindPlain;
    ball.position = {};
    ball.changed = 1;
    EXPECT_EQ(count(paint(), 0), count(empty, 0)) << "it is no ball any more";
}

TEST_F(ViewTest, ASphereIsWhereARayMeetsIt) {
    editor.gridVisible = false;
    editor.cameraYaw = 700;
    editor.cameraPitch = -200;
    add({}); // it is the current one, in the middle
    constexpr float radius = 2;
    const Vec3 centre{1, 2.5f, -4};
    add(*buildUvSphereMesh(radius, 64), centre);
    const Picture picture = paint();

    const Camera camera;
    const auto missesBy = [&](int x, int y) { // the ray, in pixels at the sphere
        const Vec3 way = centre - camera.eye, ray = camera.ray(float(x), float(y));
        const float along = dotVec3(way, ray);
        const float aside = lengthVec3(way - ray * along);
        return (aside - radius) * theRenderDevice.focalLength / along;
    };
    int inside = 0;
    for (int y = 0; y < theRenderDevice.height; ++y)
        for (int x = 0; x < theRenderDevice.width; ++x) {
            const float distance = missesBy(x, y);
            const bool drawn = picture[y * theRenderDevice.width + x] != background;
            if (distance < -1) {
                ++inside;
                ASSERT_TRUE(drawn) << x << ", " << y;
            } else if (distance > 1 && distance < 50) {
                ASSERT_FALSE(drawn) << x << ", " << y;
            }
        }
    EXPECT_GT(inside, 10000);
}

TEST_F(ViewTest, BracketsStandAtTheCornersOfTheTurnedObject) {
    editor.gridVisible = false;
    SceneObject& object = add(buildBoxMesh(2, 4, 6));
    object.rotation = {0, 90, 0};
    const Picture picture = paint();

    const Vec3 half{3, 2, 1}; // x and z have changed places
    EXPECT_NEAR(object.worldBox[1], half.x, 1e-4f);
    EXPECT_NEAR(object.worldBox[5], half.z, 1e-4f);

    const int width = theRenderDevice.width;
    for (int corner = 0; corner < 8; ++corner) {
        Vec3 place;
        for (int axis = 0; axis < 3; ++axis)
            place[axis] = half[axis] * (corner >> axis & 1 ? 1.05f : -1.05f);
        const Vec2 at = Camera().pixel(place);
        int yellow = 0;
        for (int y = -1; y <= 1; ++y)
            for (int x = -1; x <= 1; ++x)
                yellow += picture[(int(at.y) + y) * width + int(at.x) + x] == 0xffff00;
        const bool behindTheBox = corner == 2;
        EXPECT_EQ(yellow > 0, !behindTheBox) << corner;
    }
}

TEST_F(ViewTest, TheArrowsLookTheSameWhateverIsDrawnBefore) {
    add(buildTexturedBoxMesh(0.5f, 0.5f, 0.5f), {}, kindExterior);
    editor.currentObjectIndex = 0;
    SceneObject& hidden = add(buildTexturedBoxMesh(0.1f, 0.1f, 0.1f), {}, kindExterior);
    const Picture picture = paint();
    hidden.attribute = kindInterior;
    hidden.changed = 1;
    EXPECT_TRUE(paint() == picture);
}

TEST_F(ViewTest, SelectedVerticesHaveSquaresOnObjectsOfAllKinds) {
    editor.gridVisible = false;
    editor.vertexSelectionMode = true;
    const auto squares = [&](WorldKind kind) {
        theScene.worldObjects.clear();
        SceneObject& box = add(buildScriptBoxMesh(2, 2, 2), {}, kind);
        for (Vertex& vertex : box.vertices) vertex.selectMark = 1;
        const Picture picture = paint();
        const size_t width = theRenderDevice.width;
        int count = 0;
        for (size_t i = 0; i + 3 * width + 3 < picture.size(); ++i) {
            int blue = 0;
            for (size_t k = 0; k < 16; ++k) blue += picture[i + k / 4 * width + k % 4] == 0xff;
            count += blue == 16;
        }
        return count;
    };
    const int ofRoom = squares(kindInterior);
    EXPECT_GE(ofRoom, 8);
    EXPECT_EQ(squares(kindPlain), ofRoom);
    EXPECT_EQ(squares(kindExterior), ofRoom);
}

TEST_F(ViewTest, AFigureIsWhiteUnlessItIsOneOfSeveral) {
    SceneObject& figure = add(buildScriptBoxMesh(2, 2, 2));
    const auto tint = [&] {
        paint();
        return figure.viewTint;
    };
    EXPECT_EQ(tint(), (Vec3{1, 0, 0}));
    figure.boneNodes.emplace_back();
    EXPECT_EQ(tint(), (Vec3{1, 1, 1}));
    editor.multipleSelectionMode = figure.selected = true;
    EXPECT_EQ(tint(), (Vec3{0, 1, 1}));
}

TEST_F(ViewTest, TheCurrentPlantHasBracketsOfItsOwn) {
    Vegetal plant;
    ASSERT_TRUE(buildVegetal(plant, false).ok());
    theScene.vegetals.push_back(plant);
    editor.vegetalEditMode = true;
    editor.currentObjectIndex = 0;
    EXPECT_GT(count(paint(), 0xffff00), 10);
}

TEST_F(ViewTest, APlantStandsAtItsPlaceNearAndFar) {
    editor.gridVisible = false;
    add({});
    for (const bool isSwaying : {false, true}) {
        Vegetal plant;
        plant.params.size = 2;
        plant.params.leafSize = 0.5f;
        ASSERT_TRUE(buildVegetal(plant, isSwaying).ok());
        plant.position = {1, 1, -2};
        theScene.vegetals = {plant};
        for (const auto& [distance, form] :
             {std::pair(12.0f, plant.full.get()), {16.5f, plant.sparse.get()}}) {
            editor.cameraDistance = distance;
            const Picture picture = paint();
            size_t seen = 0, faces = 0;
            for (const Object& level : form->levels) {
                faces += level.faces.size();
                for (const Face& face : level.faces) {
                    Vec3 middle = plant.position;
                    for (int k = 0; k < 3; ++k)
                        middle += level.corner(face, k).localPosition * (1 / 3.0f);
                    const Vec2 at = Camera().pixel(middle);
                    seen += picture[int(at.y) * theRenderDevice.width + int(at.x)] != background;
                }
            }
            EXPECT_GE(seen + 2, faces) << "at " << distance; // two leaves are seen from the side
        }
        const Picture still = paint();
        freeVegetalLevels(theScene, theScene.vegetals[0]);
        EXPECT_TRUE(paint() == still);
        theScene.vegetals[0].distortAngles = {0, 0, 20};
        EXPECT_EQ(paint() != still, isSwaying);
    }
}

TEST_F(ViewTest, TheFirstLightingChangesNoTrunkWhileEditing) {
    ASSERT_TRUE(openSceneDevice(theRenderDevice, 640, 480).ok());
    add({});
    ASSERT_TRUE(buildVegetal(theScene.vegetals.emplace_back(), false).ok());
    const Picture before = paint();
    ASSERT_TRUE(lightScene(theScene).ok());
    EXPECT_TRUE(paint() == before);
}

TEST_F(ViewTest, LeavesLookTheSameOnPlantsWithoutBranchesToReplace) {
    editor.gridVisible = false;
    add({});
    PixelImage leaf{{0, 200, 0, 255, 0, 200, 0, 0, 0, 200, 0, 0, 0, 200, 0, 255}, 2, 2, true};
    ASSERT_TRUE(setTextureFromImage(theScene, 1, leaf).ok());
    for (const int depth : {0, 2}) {
        const auto painted = [&](int leafLevel) {
            Vegetal plant;
            plant.params.depth = depth;
            plant.params.leafLevel = leafLevel;
            plant.params.textures.fill(1);
            EXPECT_TRUE(buildVegetal(plant, false));
            theScene.vegetals = {plant};
            return paint();
        };
        EXPECT_TRUE(painted(depth) == painted(3)) << depth;
    }
}

TEST_F(ViewTest, LeavesRepeatTheirPictureAfterATextureThatDoesNot) {
    PixelImage halves{{255, 0, 0, 255, 0, 0, 255, 255, 255, 0, 0, 255, 0, 0, 255, 255}, 2, 2};
    ASSERT_TRUE(setTextureFromImage(theScene, 1, halves).ok());
    setRenderMode(theRenderDevice, texturesClamped);
    ASSERT_TRUE(setTextureFromImage(theScene, 2, halves).ok());
    setRenderMode(theRenderDevice, texturesRepeated);
    Vegetal plant;
    plant.params.textures.fill(1);
    ASSERT_TRUE(buildVegetal(plant, false).ok());

    const auto drawnAfter = [&](int texture) {
        paintMainView(); // for its camera
        EXPECT_TRUE(beginRenderFrame(theRenderDevice));
        clearFrame(theRenderDevice);
        setTextureStage0(theRenderDevice, texture);
        setVegetalEffectDefaults(theScene, plant, *plant.full, editor.cameraEye, {-25, -20, -25});
        endRenderFrame(theRenderDevice);
        return theRenderDevice.d3dDevice->readTarget();
    };
    EXPECT_TRUE(drawnAfter(1) == drawnAfter(2));
}

TEST_F(ViewTest, AWireframeLeavesTheSelectionSolid) {
    editor.gridVisible = false;
    add({});
    add(buildScriptBoxMesh(2, 2, 2), {0, 0, -4}, 1);
    const auto drawn = [&] { return int(paint().size()) - count(paint(), background); };
    const int solid = drawn();
    editor.wireframeMode = true;
    EXPECT_LT(drawn(), solid / 2);
    editor.secondObjectIndex = 1;
    EXPECT_EQ(drawn(), solid);
}

TEST_F(ViewTest, AFloorHidesTheGroundThatItLiesOn) {
    editor.gridVisible = false;
    add(buildTexturedBoxMesh(8, 4, 8), {0, -2, 0}, kindInterior);
    const Picture alone = paint();
    TextureSlot& black = theScene.textureSlots[1] = whiteTextureSlot(4);
    std::ranges::fill(black.pixels, uint8_t(0));
    uploadTexture(theScene, 1);
    setAllFacesTexture(add(buildTexturedBoxMesh(40, 2, 40), {0, 1, 0}, kindExterior), 1);
    const Picture onGround = paint();
    int torn = 0;
    for (float x = -3.5f; x < 4; x += 0.25f)
        for (float z = -3.5f; z < 4; z += 0.25f) {
            const Vec2 at = Camera().pixel({x, 0, z});
            const size_t pixel = size_t(at.y) * theRenderDevice.width + size_t(at.x);
            torn += onGround.at(pixel) != alone.at(pixel);
        }
    EXPECT_EQ(torn, 0);
}

TEST_F(ViewTest, APictureOnAWallIsSeenFromAfar) {
    editor.gridVisible = false;
    editor.cameraDistance = 120;
    editor.cameraYaw = editor.cameraPitch = 0;
    editor.currentObjectIndex = -1;
    add(buildTexturedBoxMesh(60, 30, 200), {0, 0, 100}, kindInterior);
    TextureSlot& black = theScene.textureSlots[1] = whiteTextureSlot(4);
    std::ranges::fill(black.pixels, uint8_t(0));
    uploadTexture(theScene, 1);
    const int blackBefore = count(paint(), 0);
    setAllFacesTexture(add(buildTexturedBoxMesh(6, 6, 0.02f), {}, kindPlain), 1);
    EXPECT_GT(count(paint(), 0), blackBefore + 300);
}

TEST_F(ViewTest, AProjectorGlowsWhateverWasMadeAfterIt) {
    add(buildTexturedBoxMesh(0.1f, 0.1f, 0.1f), {0, -2, 0}, kindProjector);
    add(buildTexturedBoxMesh(8, 4, 8), {0, -2, 0}, kindInterior);
    EXPECT_GT(count(paint(), 0xff0000), 500);
}

TEST_F(ViewTest, AGlassCloneLooksAsItsObjectDoesBeforeOtherGlass) {
    add({}); // for the camera to look at
    const auto addGlass = [](float size, Vec3 position) {
        Object glass = buildBoxMesh(size, size, size);
        glass.position = position;
        glass.attribute = kindGlass;
        return *appendObject(theScene.addedObjects, std::move(glass));
    };
    const int near = addGlass(4, {});
    addGlass(1, {-4, 0, -4});
    const Picture own = paint();
    cloneSettings[0] = {{}, {}, near, CloneMode::added};
    theScene.addedObjects[near]->position = {1000, 0, 1000}; // behind the eye
    EXPECT_TRUE(paint() == own);
    cloneSettings = {};
}

TEST_F(ViewTest, TaggedFacesShowTheirTextureWhileItIsDragged) {
    constexpr uint32_t yellow = 0xffff00;
    for (Face& face : add(buildScriptBoxMesh(4, 4, 4)).faces) face.group = 1;
    editor.currentObjectIndex = 0;
    const int tagged = count(paint(), yellow);
    editor.translationMappingMode = translatesInPicture;
    EXPECT_LT(count(paint(), yellow), tagged / 10);
}

TEST_F(ViewTest, LightsGlowWhereTheyAre) {
    editor.gridVisible = false;
    theScene.lights = {{{1, 2, 3}, {1, 1, 1}, 1, 10},
                       {{100, 0, 100}, {1, 1, 1}, 1, 10}}; // behind the eye
    const Picture picture = paint();
    const Vec2 at = Camera().pixel({1, 2, 3});
    EXPECT_EQ(picture[int(at.y) * theRenderDevice.width + int(at.x)], 0xffffffu);
    EXPECT_GT(count(picture, background), int(picture.size()) * 9 / 10);
}

// That picture is smaller.
TEST_F(ViewTest, TheRingAroundTheCurrentLampIsNotInTheGlow) {
    ASSERT_TRUE(openSceneDevice(theRenderDevice, 640, 480).ok());
    editor.gridVisible = false;
    add({}); // for the camera to look at
    theScene.lights = {{{1, 0, 0}, {1, 1, 1}, 1, 10}};
    theScene.viewDisplayMode = 1;
    const Picture glow = paint();
    editor.lightEditMode = true;
    editor.currentLightIndex = 0;
    const Picture ringed = paint();
    const Vec2 lamp = Camera().pixel({1, 0, 0});
    float farthest = 0;
    for (int i = 0; i < int(glow.size()); ++i)
        if (glow[i] != ringed[i]) {
            const Vec2 at{float(i % theRenderDevice.width), float(i / theRenderDevice.width)};
            farthest = std::max(farthest, lengthVec2(at - lamp));
        }
    EXPECT_GT(farthest, 5);
    EXPECT_LT(farthest, 50);
}

TEST_F(ViewTest, ThePictureComesBackAfterResizingAndLoss) {
    add(buildTexturedBoxMesh(2, 2, 2));
    const Picture before = paint();
    ASSERT_TRUE(initRenderDevice(theRenderDevice, 300, 200).ok());
    paint();
    ASSERT_TRUE(initRenderDevice(theRenderDevice, 640, 480).ok());
    EXPECT_EQ(paint(), before);

    editor.paintRequested = false;
    theRenderDevice.d3dDevice->simulate(DeviceStatus::deviceNotReset);
    paint();
    EXPECT_TRUE(editor.paintRequested) << "the view stays black until somebody moves the mouse";
    EXPECT_EQ(paint(), before);
}

TEST_F(ViewTest, OnlyWhatChangedIsBuiltAnew) {
    for (int i = 0; i < 3; ++i) add(buildBoxMesh(1, 1, 1), {float(i), 0, 0});
    paint();
    const auto rebuilt = [] {
        constexpr int seen = 77; // written into the buffers that there are
        std::string numbers;
        for (const auto& object : theScene.worldObjects) object->viewBuffer->lightIndex = seen;
        paintMainView();
        for (int i = 0; i < theScene.worldObjectCount(); ++i)
            if (theScene.worldObjects[i]->viewBuffer->lightIndex != seen)
                numbers += std::to_string(i);
        return numbers;
    };
    EXPECT_EQ(rebuilt(), "");
    theScene.worldObjects[2]->changed = 1;
    EXPECT_EQ(rebuilt(), "2");
    editor.currentObjectIndex = 1;
    EXPECT_EQ(rebuilt(), "01");
    editor.secondObjectIndex = 2;
    EXPECT_EQ(rebuilt(), "2");
    editor.cameraYaw += 100;
    EXPECT_EQ(rebuilt(), "");
}

TEST_F(ViewTest, AnotherThreadHasTheObjectsToItself) {
    SceneObject& object = add(buildBoxMesh(1, 1, 1));
    editor.gridVisible = false;
    editor.lightingDone = lightingRunning;
    const Picture picture = paint();
    EXPECT_EQ(count(picture, background), int(picture.size()));
    EXPECT_TRUE(object.changed);
}

TEST_F(ViewTest, AWallpaperFillsTheViewOfAnySize) {
    editor.gridVisible = false;
    const std::string path = testing::TempDir() + "wall.png";
    PixelImage image;
    image.width = 2;
    image.height = 1;
    image.pixels = {248, 0, 0, 255, 0, 0, 248, 255};
    ASSERT_TRUE(writePngFile(PngFilter(0), image, path).ok());
    settings.wallpaperPath = path;
    for (const auto& [width, height] : {std::pair(640, 480), {1000, 300}}) {
        ASSERT_TRUE(initRenderDevice(theRenderDevice, width, height).ok());
        const Picture picture = paint();
        const int half = width / 2 * height; // the graphics card may mix the colours in the middle
        EXPECT_NEAR(count(picture, 0xf80000), half, height);
        EXPECT_NEAR(count(picture, 0x0000f8), half, height);
    }

    ASSERT_TRUE(writeFile(path, Bytes{1, 2, 3}).ok());
    settings.wallpaperPath = testing::TempDir() + "missing.png";
    EXPECT_EQ(paint()[0], background);
    EXPECT_FALSE(isViewMessageShown()) << "the program comes without a wallpaper";
    settings.wallpaperPath = path;
    EXPECT_EQ(paint()[0], background);
    EXPECT_TRUE(isViewMessageShown());
}

} // namespace
} // namespace korvane
