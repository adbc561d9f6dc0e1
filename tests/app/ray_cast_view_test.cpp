#include "modeller.h"

#include "core/normals.h"
#include "core/object_kinds.h"
#include "editing/edit_objects.h"
#include "lighting/lighting_run.h"
#include "modelling/primitives.h"
#include "player/animation_exports.h"
#include "player/animation_script.h"
#include "player/player.h"
#include "scene/bump_maps.h"
#include "scene/environment_maps.h"
#include "scene/texture_loading.h"
#include "view/main_view.h"

namespace korvane {
namespace {

constexpr int columns = 12, rows = 8;
using Regions = std::array<Vec3, columns * rows>; // their mean colours, 0 to 255

// A film by rays and the play of the same scene show the same world.
struct RayCastView : Modeller {
    void SetUp() override {
        Modeller::SetUp();
        resize(smallSize);
        settle(); // the view takes the size with its next picture
        theScene.sceneScript = "void OPEN() { setParam(SHOWINFOS,OFF); setParam(LIGHTS,OFF);"
                               " setParam(SHOWGRID,OFF); setParam(OBJINFOS,OFF); }"
                               " void LOOP() {} void CLOSE() {}";
        ASSERT_EQ(compileAnimationScript(), std::vector<std::string>());
    }

    template <class ColourAt>
    static Regions regionsOf(int width, int height, const ColourAt& colourAt) {
        Regions sums;
        std::array<float, columns * rows> counts{};
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                const int region = y * rows / height * columns + x * columns / width;
                sums[region] += colourAt(x, y);
                ++counts[region];
            }
        for (size_t i = 0; i < sums.size(); ++i) sums[i] = sums[i] / counts[i];
        return sums;
    }

    // Of the play and of the still from the same place.
    static std::array<Regions, 2> shoot() {
        startAnimationPlayback();
        editor.messageEnd = {};
        paintMainView();
        const int width = theRenderDevice.width, height = theRenderDevice.height;
        const std::vector<uint32_t> shown = theRenderDevice.d3dDevice->readTarget();
        RayCastShot shot = shotOfView();
        shot.size = {width / 4, height / 4};
        const auto still = exportRayCastImage(theScene, shot);
        stopAnimationPlayback();
        EXPECT_TRUE(still);
        return {
            regionsOf(width, height,
                      [&](int x, int y) {
                          const uint32_t p = shown[size_t(y) * width + x];
                          return Vec3{float(p >> 16 & 255), float(p >> 8 & 255), float(p & 255)};
                      }),
            regionsOf(shot.size.width, shot.size.height, [&](int x, int y) {
                const uint8_t* p = &still->pixels[4 * (size_t(y) * shot.size.width + x)];
                return Vec3{float(p[0]), float(p[1]), float(p[2])};
            })};
    }

    static void light() {
        const auto failures = lightScene(theScene);
        ASSERT_TRUE(failures && failures->empty());
        theScene.lightingShown = true;
    }
};

// Each quarter has its own colour.
PixelImage quarters(uint32_t side) {
    PixelImage image;
    image.width = image.height = side;
    for (uint32_t i = 0; i < side * side; ++i) {
        const bool right = i % side >= side / 2, low = i / side >= side / 2;
        image.pixels.insert(image.pixels.end(),
                            {uint8_t(right ? 240 : 20), uint8_t(low ? 240 : 20), 60, 255});
    }
    return image;
}

TEST_F(RayCastView, SkyAndShineAreThoseOfThePlay) {
    PixelImage cross;
    cross.width = 3 * 64, cross.height = 4 * 64;
    for (uint32_t y = 0; y < cross.height; ++y)
        for (uint32_t x = 0; x < cross.width; ++x)
            cross.pixels.insert(cross.pixels.end(),
                                {uint8_t(x), uint8_t(y), uint8_t(x / 64 % 2 ? 200 : 50), 255});
    environmentMaps = mapEnvironment(environmentMapSize, cross, environmentMapAlpha);
    uploadEnvironmentMaps(theRenderDevice);

    PixelImage black = quarters(4);
    std::ranges::fill(black.pixels, 0);
    for (size_t i = 3; i < black.pixels.size(); i += 4) black.pixels[i] = 255;
    ASSERT_TRUE(setTextureFromImage(theScene, 1, black).ok());
    ASSERT_TRUE(setTextureFromImage(theScene, 2, quarters(64)).ok());
    Object ball = *buildUvSphereMesh(1, 24);
    smoothObjectNormals(ball);
    ball.envMapping = 1;
    ball.position = {600, 0, -700}; // the sky goes along
    for (Face& face : ball.faces) face.texture = 1, face.texture2 = 2;
    makeCurrent(**appendToScene(theScene.addedObjects, std::move(ball)));
    theScene.ambientColor = {1, 1, 1, 1};
    light();

    editor.cameraDistance = 4;
    for (const int pitch : {0, 300, -600})
        for (const int yaw : {0, 700, 1024, 2300, 3000}) {
            editor.cameraPitch = pitch;
            editor.cameraYaw = yaw;
            const auto [play, still] = shoot();
            for (int i = 0; i < columns * rows; ++i)
                EXPECT_LT(lengthVec3(play[i] - still[i]), 40)
                    << "yaw " << yaw << ", pitch " << pitch << ", region " << i % columns << ' '
                    << i / columns;
        }
}

TEST_F(RayCastView, AMarkForScriptsIsInNoStill) {
    Object ball = *buildUvSphereMesh(1, 24);
    ball.position = {600, 0, -700};
    SceneObject& made = **appendToScene(theScene.addedObjects, std::move(ball));
    makeCurrent(made);
    editor.cameraDistance = 4;
    const auto still = [] {
        paintMainView();
        RayCastShot shot = shotOfView();
        shot.size = {64, 48};
        return exportRayCastImage(theScene, shot)->pixels;
    };
    const auto shown = still();
    made.name = "TAG";
    const auto marked = still();
    EXPECT_NE(marked, shown);
    made.faces.clear();
    EXPECT_EQ(marked, still());
}

// One round knob on each side.
void raiseKnob(bool isRaised) {
    constexpr int side = 64;
    PixelImage heights = quarters(1);
    heights.grey = true;
    heights.width = heights.height = side;
    heights.pixels.assign(side * side, 60);
    for (int i = 0; isRaised && i < side * side; ++i) {
        const float x = (float(i % side) + 0.5f) / side * 2 - 1,
                    y = (float(i / side) + 0.5f) / side * 2 - 1;
        heights.pixels[i] += uint8_t(160 * std::max(0.0f, 1 - std::hypot(x, y)));
    }
    ASSERT_TRUE(setBumpMap(theScene, 1, std::move(heights)).ok());
}

// Where relief makes a region brighter or darker in one picture, it does so in the other.
TEST_F(RayCastView, ReliefIsThatOfThePlay) {
    PixelImage grey = quarters(4);
    std::ranges::fill(grey.pixels, 130);
    for (size_t i = 3; i < grey.pixels.size(); i += 4) grey.pixels[i] = 255;
    ASSERT_TRUE(setTextureFromImage(theScene, 1, grey).ok());
    theScene.ambientColor = {0.2f, 0.2f, 0.2f, 1};
    theScene.dayLightColor = {0.5f, 0.5f, 0.5f};
    theScene.dayLightDirection = normalizeVec3({0.6f, 0.6f, 0.5f});
    Object box = buildTexturedBoxMesh(4, 4, 4);
    computeObjectNormals(box);
    setAllFacesTexture(box, 1);
    box.attribute = kindExterior;
    makeCurrent(**appendToScene(theScene.worldObjects, std::move(box)));

    editor.cameraDistance = 7;
    int litViews = 0;
    for (const int pitch : {-300, 0, 400})
        for (int yaw = 0; yaw < 4096; yaw += 512) {
            editor.cameraPitch = pitch;
            editor.cameraYaw = yaw;
            std::array<std::array<Regions, 2>, 2> pictures;
            for (const bool isRaised : {false, true}) {
                raiseKnob(isRaised);
                light();
                pictures[isRaised] = shoot();
            }
            float together = 0, inPlay = 0, inStill = 0;
            for (int i = 0; i < columns * rows; ++i) {
                const float play = pictures[1][0][i].x - pictures[0][0][i].x,
                            still = pictures[1][1][i].x - pictures[0][1][i].x;
                together += play * still;
                inPlay += play * play;
                inStill += still * still;
            }
            if (inStill < 1000) continue; // seen from the shade
            ++litViews;
            EXPECT_GT(together, 0.7f * std::sqrt(inPlay * inStill))
                << "yaw " << yaw << ", pitch " << pitch;
        }
    EXPECT_GT(litViews, 8);
}

} // namespace
} // namespace korvane
