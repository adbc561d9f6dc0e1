#include <gtest/gtest.h>

#include "../lighting/levels.h"
#include "core/flip.h"
#include "core/light.h"
#include "core/matrix_builders.h"
#include "core/normals.h"
#include "platform/files.h"
#include "platform/parallel.h"
#include "ray_caster/pictures.h"
#include "ray_caster/shading.h"
#include "scene/clones.h"
#include "scene/environment_maps.h"
#include "scene/vegetals.h"

namespace korvane {
namespace {

class RayCaster : public testing::Test {
protected:
    RayCaster() {
        scene.renderDevice = device.get();
        scene.ambientColor = {0.1f, 0.1f, 0.1f, 1};
        paintTexture(0, {255, 255, 255, 255});
    }
    ~RayCaster() override { cloneSettings = {}; }

    void paintTexture(int number, Bytes row) {
        TextureSlot& slot = scene.textureSlots[number];
        slot.used = true;
        slot.width = uint32_t(row.size() / 4);
        slot.height = 1;
        slot.pixels = std::move(row);
    }

    // Rays need no 3D device.
    void setLamp(Vec3 position) { scene.lights = {{position, {1, 1, 1}, 0.4f, 50}}; }

    SceneObject& addBall(Vec3 position, int16_t texture = 0) {
        Object ball = *buildSphereZMesh(1, 24);
        ball.position = position;
        setAllFacesTexture(ball, texture);
        return *scene.addedObjects[*appendObject(scene.addedObjects, std::move(ball))];
    }

    TracedColour seen(Vec3 eye, Vec3 place) const {
        const RayCastScene prepared = prepareRayCastScene(scene);
        return traceRay(prepared, CellLights().findFor(prepared), nullptr, eye,
                        normalizeVec3(place - eye));
    }

    static TracedColour middleOf(const Result<PixelImage>& image) {
        const uint8_t* pixel = &image->pixels[(15 * 40 + 20) * 4];
        return {pixel[0], pixel[1], pixel[2]};
    }

    const std::unique_ptr<RenderDevice> device = std::make_unique<RenderDevice>();
    Scene scene;
    const RayCastShot shot{{{0, -3, -6}, {0, 0, 0}, 300, {400, 300}}, {40, 30}};
};

TEST_F(RayCaster, LightsAFloorByTheFormulaExceptInTheShadowOfABall) {
    addBox(scene, kindInterior, {0, -4, 0}, {20, 8, 20});
    const Vec3 lamp{0, -6, 0};
    setLamp(lamp);
    addBall({0, -3, 0});
    // The rim of the shadow lies at 6 × tan(asin(1 / 3)) = 2.12. From above the lamp's side no
    // highlight is seen.
    for (const float x : {1.5f, 2.05f, 2.2f, 5.0f}) {
        const float distance = std::hypot(x, 6.0f);
        const float light = 0.1f + (x < 2.12f ? 0 : 6 / distance / (distance * 0.4f));
        EXPECT_NEAR(seen({x - 3, -0.5f, 0}, {x, 0, 0})[0], 255 * light, 1) << x;
    }
    EXPECT_EQ(scene.worldObjects[0]->lightIndices[0], noLight) << "the lightmaps rely on these";
}

// A square that looks up, with one round knob in its middle.
Object knobPlate(bool isMirrored, bool isSeenFromBack) {
    Object plate;
    for (const Vec2 uv : {Vec2{0, 0}, {1, 0}, {1, 1}, {0, 1}}) {
        Vertex& vertex = plate.vertices.emplace_back();
        vertex.localPosition = Vec3{2 * uv.x - 1, 0, 2 * uv.y - 1};
        vertex.uv = {isMirrored ? 1 - uv.x : uv.x, uv.y};
    }
    if (isSeenFromBack)
        plate.faces = {{.indices = {0, 1, 2}}, {.indices = {0, 2, 3}}};
    else
        plate.faces = {{.indices = {0, 2, 1}}, {.indices = {0, 3, 2}}};
    setAllFacesTexture(plate, 0);
    computeObjectNormals(plate);
    return plate;
}

TEST_F(RayCaster, AKnobIsBrightOnTheSideOfTheLamp) {
    TextureSlot& heights = scene.bumpMapSlots[0];
    heights.used = true;
    heights.width = heights.height = 32;
    for (int i = 0; i < 32 * 32; ++i)
        heights.pixels.push_back(uint8_t(
            std::max(0.0f, 200 - 20 * std::hypot(float(i % 32) - 15.5f, float(i / 32) - 15.5f))));
    const auto brightness = [&](Vec3 place) { return seen({0, -3, 0.01f}, place)[0]; };
    for (const Vec3 lamp : {Vec3{6, -3, 0}, {0, -3, 6}, {-4, -3, -4}})
        for (const bool isMirrored : {false, true})
            for (const float turn : {0.0f, 90.0f, 200.0f})
                for (const int kind : {int(kindInterior), int(kindExterior), -1}) {
                    scene.worldObjects.clear();
                    scene.addedObjects.clear();
                    setLamp(lamp);
                    addBox(scene, kindInterior, {0, 0, 0}, {20, 20, 20});
                    Object plate = knobPlate(isMirrored, kind == kindExterior);
                    plate.rotation.y = turn;
                    if (kind >= 0) {
                        plate.attribute = kind;
                        addWorldObject(scene, std::move(plate));
                    } else {
                        ASSERT_TRUE(appendObject(scene.addedObjects, std::move(plate)));
                    }
                    const Vec3 aside = normalizeVec3({lamp.x, 0, lamp.z}) * 0.3f;
                    EXPECT_GT(brightness(aside), brightness(-aside) + 30)
                        << lamp.x << ' ' << lamp.z << ", kind " << kind << " turned by " << turn
                        << (isMirrored ? " mirrored" : "");
                }
}

// Else the wall of the next room throws its shadow on it.
TEST_F(RayCaster, AWallBetweenTwoRoomsIsLitHoweverFarAwayTheyAre) {
    for (const float far : {0.0f, 100.0f, 300.0f, 1000.0f})
        for (const float turn : {20.0f, 45.0f, 70.0f}) {
            Matrix4 way;
            rotateMatrix4EulerDegrees(way, {0, turn, 0});
            translateMatrix4(way, {far, 0, -far});
            const auto placed = [&](Vec3 place) { return transformPointMatrix4(place, way); };
            scene.worldObjects.clear();
            for (const float x : {-4.0f, 4.0f})
                addBox(scene, kindInterior, placed({x, 0, 0}), {8, 4, 8}).rotation.y = turn;
            setLamp(placed({-4, -1, 0}));
            for (const float z : {-3.0f, -1.0f, 1.0f, 3.0f})
                EXPECT_GT(seen(placed({-4, 0, 0}), placed({0, 0, z}))[0], 60)
                    << far << ", turned by " << turn;
        }
}

TEST_F(RayCaster, TheFloorOfARoomShowsBeforeTheGroundInItsPlane) {
    paintTexture(1, {0, 200, 0, 255});
    for (const float height : {0.0f, 0.37f, -1.13f}) {
        scene.worldObjects.clear();
        SceneObject& ground = addBox(scene, kindExterior, {0, height + 0.5f, 0}, {40, 1, 40});
        setAllFacesTexture(ground, 1);
        addBox(scene, kindInterior, {0, height - 2, 0}, {8, 4, 8});
        setLamp({1, height - 3, 1});
        for (const float x : {-3.0f, 0.0f, 3.0f})
            EXPECT_GT(seen({0, height - 3, 0}, {x, height, 1})[0], 60) << height << ' ' << x;
    }
}

TEST_F(RayCaster, TheSunShinesOnABallHighAboveTheGround) {
    addWorldObject(scene, groundOf(20, {}));
    addBox(scene, kindInterior, {8, -2, 0}, {4, 4, 4}); // nearer to the ball than the ground is
    setLamp({8, -2, 0});
    scene.dayLightDirection = {0, 1, 0};
    addBall({8, -12, 0});
    EXPECT_GT(seen({8, -20, 0}, {8, -13, 0})[0], 200);
}

TEST_F(RayCaster, TheSunIsSeenWhereTheLightOfANewSceneComesFrom) {
    const auto maps = buildEnvironmentMaps(8, programFolder() + "/Data/Environments/env.png", 128);
    ASSERT_TRUE(maps) << maps.reason();
    const auto [red, green, blue] = traceRay(prepareRayCastScene(scene), {}, &maps->cross, {},
                                             normalizeVec3(-scene.dayLightDirection));
    EXPECT_GT(red, blue) << "that is blue sky";
}

TEST_F(RayCaster, WithoutASkyABallBesideAllCellsTakesTheLampsOfTheNearest) {
    addBox(scene, kindPlain, {0, 0.5f, 0}, {20, 1, 20});
    setLamp({0, -6, 0});
    scene.dayLightDirection = {0, -1, 0}; // lights nothing from above
    addBall({0, -3, 0});
    EXPECT_GT(seen({1, -6, 0}, {0, -4, 0})[0], 200);
}

TEST_F(RayCaster, ColouredLampsLeaveAWhiteWallInTheirColour) {
    addBox(scene, kindInterior, {0, -4, 0}, {20, 8, 20});
    for (int i = 0; i < 6; ++i) addLamp(scene, {float(i) - 3, -5, 0}, {0.55f, 0, 0});
    const auto [red, green, blue] = seen({0, -5, 1}, {0, -4.5f, 10});
    EXPECT_GT(red, 100);
    EXPECT_LT(green, 30); // the ambient light
    EXPECT_LT(blue, 30);
}

TEST_F(RayCaster, AMirrorShowsWhatItsTextureLetsThrough) {
    scene.ambientColor = {1, 1, 1, 1};
    paintTexture(1, {0, 0, 200, 51});
    paintTexture(2, {100, 0, 0, 255});
    SceneObject& lake = addWorldObject(scene, groundOf(20, {}));
    for (Face& face : lake.faces) face.texture = face.selectMark = 1;
    addBall({0, -3, 3}, 2);
    EXPECT_EQ(seen({0, -3, -3}, {}), (TracedColour{0, 0, 200})) << "without a plane";
    lake.planeCount = 1;
    EXPECT_EQ(seen({0, -3, -3}, {}), (TracedColour{80, 0, 40}));
}

TEST_F(RayCaster, PicturesOfNumbersHoldThoseOfAFloorThroughTheOrigin) {
    paintTexture(3, {0, 0, 0, 255, 200, 100, 40, 255});
    SceneObject& floor = addWorldObject(scene, groundOf(4, {}));
    setAllFacesTexture(floor, 3);
    for (Vertex& vertex : floor.vertices) vertex.uv = vertex.uv + Vec2{-0.751f, 0.751f};
    EXPECT_EQ(middleOf(exportMappingImage(scene, shot)), (TracedColour{192, 64, 3}));
    EXPECT_EQ(middleOf(exportNormalsImage(scene, shot)), (TracedColour{128, 1, 128}));
    EXPECT_EQ(middleOf(exportColorsImage(scene, shot)), (TracedColour{100, 50, 20}));

    const Bytes depths = exportZBufferImage(scene, shot)->pixels;
    EXPECT_EQ(depths[0], 0);
    EXPECT_NEAR(depths[15 * 40 + 20], 255 - 255 * 6.708 / 8.385, 2);

    for (Vertex& vertex : floor.vertices) vertex.uv.y = 1;
    const Bytes mapping = exportMappingImage(scene, shot)->pixels;
    for (size_t i = 0; i < mapping.size(); i += 4) ASSERT_EQ(mapping[i + 1], 0) << "no speckles";

    // A rise of 45 over two texels tilts by 45 degrees.
    scene.bumpMapSlots[3].used = true;
    scene.bumpMapSlots[3].width = 8;
    scene.bumpMapSlots[3].height = 1;
    scene.bumpMapSlots[3].pixels = {0, 22, 45, 67, 90, 112, 135, 157};
    EXPECT_NEAR(middleOf(exportNormalsImage(scene, shot))[1], 128 - 127 * 0.707, 1);
}

TEST_F(RayCaster, ACloneStandsBesideItsObjectAndHiddenThingsShowOnlyInStills) {
    scene.ambientColor = {1, 1, 1, 1};
    addBall({}).visible = false;
    cloneSettings[7] = {
        .position = {5, 0, 0}, .rotation = {}, .worldObject = 0, .mode = CloneMode::added};
    cloneSettings[8].worldObject = 3; // there is none
    const auto meets = [](const RayCastScene& prepared, float x, RayKind kind) {
        return intersectRayWithScene(prepared, {x, 0.1f, -5}, {x, 0.1f, 5}, kind).has_value();
    };
    const RayCastScene frame = prepareRayCastFrame(scene);
    EXPECT_TRUE(meets(frame, 5, RayKind::camera));
    EXPECT_FALSE(meets(frame, 0, RayKind::camera));
    EXPECT_TRUE(meets(frame, 0, RayKind::mirror));
    EXPECT_TRUE(meets(prepareRayCastScene(scene), 0, RayKind::camera));
}

TEST_F(RayCaster, WhatTheUserHasHiddenShowsInNoPictureAndStillThrowsItsShadow) {
    addWorldObject(scene, groundOf(20, {}));
    setLamp({0, -6, 0});
    SceneObject& roof = addBall({0, -2, 0});
    RayCastShot cut = shot;
    cut.hidden = {false, true};
    const auto shade = [&] { return middleOf(exportRayCastImage(scene, cut))[0]; };
    EXPECT_EQ(middleOf(exportNormalsImage(scene, cut)), (TracedColour{128, 1, 128}));
    EXPECT_EQ(shade(), middleOf(FrameCaster().rayCastAnimationFrame(scene, cut, true))[0]);
    const int inShadow = shade();
    roof.position.x = 9;
    EXPECT_GT(shade(), inShadow + 50);
}

TEST_F(RayCaster, WhatThrowsNoShadowInAPlayThrowsNone) {
    addWorldObject(scene, groundOf(20, {}));
    setLamp({0, -6, 0});
    SceneObject& ball = addBall({0, -2, 0});
    const auto seenBelow = [&] { return seen({0.5f, -0.5f, 0}, {0, 0, 0})[0]; };
    const int inShadow = seenBelow();
    ball.castsShadow = 0;
    const int lit = seenBelow();
    EXPECT_GT(lit, inShadow + 50);
    cloneSettings[0] = {.position = ball.position, .worldObject = 0, .mode = CloneMode::added};
    EXPECT_EQ(seenBelow(), inShadow);
    cloneSettings[0].castsShadows = false;
    EXPECT_EQ(seenBelow(), lit);
}

TEST_F(RayCaster, ClonesHaveTheirOwnPoses) {
    SceneObject& figure = addBox(scene, kindPlain, {}, {2, 2, 6});
    for (const float lift : {0, 4}) {
        MorphFrame& frame = figure.morphFrames.emplace_back();
        for (const Vertex& vertex : figure.vertices)
            frame.vertices.push_back({vertex.localPosition + Vec3{0, 0, lift}, vertex.normal});
    }
    figure.skeleton.emplace().bones.emplace_back().eulerKeys[1] = {0, 90, 0};
    cloneSettings[0] = {{10, 0, 0}, {}, 0, CloneMode::morph, 0, 1, 0.25f};
    cloneSettings[1] = {{20, 0, 0}, {}, 0, CloneMode::skeleton, 1, 0, 0};

    // A room that is turned inside out looks as the body did, also with bones.
    for (const WorldKind kind : {kindPlain, kindInterior}) {
        if (kind == kindInterior) flipObjectFaces(figure, true);
        figure.attribute = kind;
        const RayCastScene prepared = prepareRayCastScene(scene);
        for (const auto& [x, front] : {std::pair{0.1f, -3}, {10.1f, -2}, {20.1f, -1}}) {
            const auto hit =
                intersectRayWithScene(prepared, {x, 0, -9}, {x, 0, 9}, RayKind::camera);
            ASSERT_TRUE(hit) << x;
            EXPECT_NEAR(hit->point.z, front, 1e-4) << x << ", kind " << kind;
        }
    }
}

TEST_F(RayCaster, EachOfEqualPlantsIsMetInItsOwnPlaceAndClearLeavesAreNot) {
    paintTexture(1, {0, 255, 0, 255});
    for (int i = 0; i < 9; ++i) {
        Vegetal plant;
        plant.params.depth = plant.params.leafLevel = 1;
        plant.params.textures = {0, 1};
        plant.position = {float(i * 7 % 9) * 40, 0, float(i % 3) * 64};
        ASSERT_TRUE(appendVegetal(scene, plant));
    }
    const auto countFaces = [&](const Vegetal& plant) {
        const RayCastScene prepared = prepareRayCastScene(scene);
        std::array<int, 2> counts{}; // branches, leaves
        for (int x = -16; x <= 16; ++x)
            for (int y = -40; y < 0; ++y) {
                const Vec3 from = plant.position + Vec3{float(x) / 4, float(y) / 4, -16};
                if (const auto hit = intersectRayWithScene(prepared, from, from + Vec3{0, 0, 32},
                                                           RayKind::camera))
                    ++counts[prepared.objects[hit->object].plant->hasLeaves];
            }
        return counts;
    };
    const auto first = countFaces(scene.vegetals[0]);
    EXPECT_GT(std::min(first[0], first[1]), 0);
    for (const Vegetal& plant : scene.vegetals) EXPECT_EQ(countFaces(plant), first);
    paintTexture(1, {0, 255, 0, 150});
    EXPECT_EQ(countFaces(scene.vegetals[4])[1], 0);
}

TEST_F(RayCaster, FramesOfAMovieEqualStillsOnOneThreadWhateverHasMoved) {
    paintTexture(1, {255, 0, 0, 255});
    addBox(scene, kindInterior, {0, -4, 0}, {20, 8, 20});
    SceneObject& block = addBox(scene, kindPlain, {2, -1, 0}, {1, 2, 1});
    setLamp({-2, -5, -2});
    SceneObject& ball = addBall({-1, -1, 0}, 1);
    addBall({0, -1, 0});
    const std::function<void()> changes[] = {
        [] {},
        [&] { ball.position.x = 0; }, // into the other, which it hides since it comes first
        [&] { block.rotation.y = 30; },
        [&] {
            setLamp({30, -5, 0});
        },
        [&] { scene.addedObjects.pop_back(); },
        [&] {
            addBall({1, -2, -1});
        },
    };
    FrameCaster caster;
    for (const auto& change : changes) {
        change();
        const auto frame = caster.rayCastAnimationFrame(scene, shot, true);
        const ThreadLimit one(1);
        EXPECT_EQ(frame->pixels, exportRayCastImage(scene, shot)->pixels) << &change - changes;
    }
}

TEST_F(RayCaster, RefusesSizesOutOfRange) {
    for (const PictureSize size : {PictureSize{0, 10}, {10, -1}, {8193, 10}, {1 << 30, 1 << 30}})
        EXPECT_FALSE(exportRayCastImage(scene, {shot.camera, size}));
}

} // namespace
} // namespace korvane
