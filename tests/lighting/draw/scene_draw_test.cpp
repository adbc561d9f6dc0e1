#include "stage.h"

#include <random>

#include "lighting/cell_boxes.h"
#include "lighting/day_light.h"
#include "lighting/draw/added_objects.h"
#include "lighting/draw/carried_lights.h"
#include "lighting/draw/glass.h"
#include "lighting/draw/halo.h"
#include "lighting/draw/particles.h"
#include "lighting/render_data.h"
#include "modelling/combination.h"
#include "modelling/texture_mapping.h"
#include "modelling/vegetal.h"
#include "render/lights.h"
#include "support/geometry.h"

namespace korvane {
namespace {

const Vec3 places[]{{}, {1000, 0, -1000}};

TEST_F(LitStage, ACrateTakesJustTheFirstLightFromTheFloorBehindIt) {
    for (const Vec3 o : places) {
        resetScene(theScene);
        addBox(theScene, kindInterior, o + Vec3{0, -3, 0}, {16, 6, 16});
        const Vec3 lamp = o + Vec3{-1, -4.5f, 0.3f}, middle = o + Vec3{0, -2, 0};
        addLamp(theScene, lamp, {1, 0, 0});
        addLamp(theScene, o + Vec3{5, -5, 5}, {0, 1, 0});
        addLamp(theScene, o + Vec3{-5, -5, -5}, {0, 0, 1});
        SceneObject& crate = addCrate(o + Vec3{5, -1, -5});
        light();
        ASSERT_EQ(theScene.worldObjects[0]->lightIndices[0], 0);
        // As the physics moves it.
        crate.matrixMode = placedByWorldMatrix;
        translateMatrix4(crate.worldMatrix, middle);
        const Box box = Box{middle, middle}.grown(0.5f);

        // From beside, and from within the shadow, where the crate is out of view.
        for (const Vec3 eye : {Vec3{2, -1.4f, -6}, {0.3f, -1.4f, -0.1f}}) {
            const Vec3 target = o + Vec3{0.9f, 0, -0.3f};
            const Picture plain = shoot(o + eye, target, false), shaded = shoot(o + eye, target);
            int inShadow = 0;
            for (int i = 0; i < 400; ++i) {
                const Vec3 p =
                    o + Vec3{-0.6f + float(i % 20) * 0.15f, 0, -1.9f + float(i / 20) * 0.15f};
                const auto at = ScreenProjection(device)(p);
                const bool isDark = isBlocked(lamp, p, box.grown(-0.04f));
                if (!at || std::abs(at->x - 160) > 158 || std::abs(at->y - 120) > 118 ||
                    isDark != isBlocked(lamp, p, box.grown(0.04f)))
                    continue;
                inShadow += isDark;
                const Vec3 before = colourAt(plain, p), after = colourAt(shaded, p);
                ASSERT_GT(before.x, 80);
                ASSERT_NEAR(after.x, isDark ? 25 : before.x, isDark ? 15 : 1) << i << ' ' << o.x;
                ASSERT_NEAR(after.y, before.y, 3);
                ASSERT_NEAR(after.z, before.z, 3);
            }
            EXPECT_GT(inShadow, 30);
        }
    }
}

// However near the lamp is, and in the middle as well as at the edges.
TEST_F(LitStage, TheShadowOfACrateReachesTheWalls) {
    addBox(theScene, kindInterior, {0, -3, 0}, {14, 6, 14});
    addLamp(theScene, {});
    addCrate({0, -2, 0});
    const Box box = Box{{0, -2, 0}, {0, -2, 0}}.grown(0.5f);
    for (const Vec3 lamp : {Vec3{-0.9f, -2.1f, 0.1f}, {0.2f, -3.2f, 0.1f}, {3, -2.5f, 1}}) {
        theScene.lights[0].position = lamp;
        light();
        int inShadow = 0, wrong = 0;
        for (const Vec3 way : {Vec3{1, 0, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 0, -1}, {0, 1, 0.01f}}) {
            const Vec3 eye = way * -6.5f + Vec3{0, way.y > 0 ? 0.7f : -5, 0};
            const Picture plain = shoot(eye, eye + way, false), shaded = shoot(eye, eye + way);
            for (int i = 0; i < 900; ++i) {
                const float u = float(i % 30) * 0.4f - 5.8f, v = float(i / 30) * 0.4f - 5.8f;
                const Vec3 p =
                    way.y > 0 ? Vec3{u, 0, v} : way * 7 + Vec3{u * way.z, v / 2 - 3, u * way.x};
                const bool isDark = isBlocked(lamp, p, box.grown(-0.04f));
                const auto at = ScreenProjection(device)(p);
                if (!at || std::abs(at->x - 160) > 158 || std::abs(at->y - 120) > 118 ||
                    isDark != isBlocked(lamp, p, box.grown(0.04f)) ||
                    isBlocked(eye, p, box.grown(0.1f)))
                    continue;
                const float before = colourAt(plain, p).x, after = colourAt(shaded, p).x;
                if (before < 40) continue; // too far away from the lamp
                inShadow += isDark;
                wrong += std::abs(after - (isDark ? 25 : before)) > 15;
            }
        }
        EXPECT_GT(inShadow, 50) << lamp.x;
        EXPECT_LT(wrong, 5) << lamp.x;
    }
}

TEST_F(LitStage, NothingBeyondTheWallsOfARoomTakesItsShadowsAway) {
    enum { nothing, house, lamp };
    int inShadow[3];
    for (const int beyond : {nothing, house, lamp}) {
        resetScene(theScene);
        addBox(theScene, kindInterior, {0, -2.5f, 0}, {8, 4, 7});
        if (beyond == house) addBox(theScene, kindExterior, {0, -2.5f, 0}, {10, 5, 9});
        if (beyond == lamp) addLamp(theScene, {0, -4, 8});
        addLamp(theScene, {-2, -3.6f, -1});
        addCrate({0, -1.4f, 0.5f}, 1.2f);
        light();
        const Vec3 eye{-3, -4, -3};
        inShadow[beyond] = countDifferent(shoot(eye, {}), shoot(eye, {}, false));
    }
    EXPECT_GT(inShadow[nothing], 1000);
    EXPECT_EQ(inShadow[house], inShadow[nothing]);
    EXPECT_NEAR(inShadow[lamp], inShadow[nothing], 100);
}

TEST_F(LitStage, InTheShadowOfACrateEveryLampShines) {
    // Only the last one reaches it.
    std::vector<Vec3> lamps{{-1.9f, -4.1f, -0.7f}, {0, -4, -8}, {3.5f, -5, 9.4f}};
    std::vector<float> shades;
    for (int order = 0; order < 6; ++order) {
        resetScene(theScene);
        theScene.displacementMapping = order >= 3;
        addWorldObject(theScene, groundOf(60, {}));
        addBox(theScene, kindExterior, {0, -2.5f, 0}, {10, 5, 10});
        for (const Vec3 lamp : lamps) addLamp(theScene, lamp, {0.5f, 0, 0});
        theScene.dayLightDirection = normalizeVec3({-1, 1, 0});
        addCrate({0, -0.8f, 9}, 1.4f);
        light();
        shades.push_back(colourAt(shoot({-4, -3, 6}, {-1, 0, 9}), {-1, 0, 9}).x);
        std::rotate(lamps.begin(), lamps.begin() + 1, lamps.end());
    }
    EXPECT_GT(shades[0], 80);
    for (const float shade : shades) EXPECT_NEAR(shade, shades[0], 2);
}

TEST_F(LitStage, AMirrorShowsWhatTheEyeBelowItWouldSee) {
    // With bumps, even a clear surface takes some light.
    DeviceEffect& lightmaps = *findBuiltinEffect(device, lightmapEffect)->effect;
    lightmaps.setTechnique(lightmaps.techniqueByName("T2"));
    for (const WorldKind kind : {kindInterior, kindExterior}) {
        for (const Vec3 o : places) {
            resetScene(theScene);
            const bool isRoom = kind == kindInterior;
            polish(isRoom ? addBox(theScene, kind, o + Vec3{0, -6, 0}, {30, 12, 30})
                          : addWorldObject(theScene, groundOf(60, o)),
                   0);
            // Above the upper edge of the view.
            SceneObject& body =
                addBox(theScene, isRoom ? kindPlain : kind, o + Vec3{-1, -4, 3}, {1, 2, 1});
            body.rotation = {20, 30, 0};
            paint(body, 1, {250, 120, 60, 255});
            if (!isRoom) addCrate(o + Vec3{1.5f, -3.5f, 2}).rotation = {10, 50, 30};
            addLamp(theScene, o + Vec3{2, -1.5f, -1});
            light();

            const Picture mirrored = shoot(o + Vec3{0, -3, -4}, o + Vec3{0, 0, -1}, false);
            theScene.worldObjects[0]->planeCount = 0;
            const Picture below = shoot(o + Vec3{0, 3, -4}, o + Vec3{0, 0, -1}, false);
            Picture turned = mirrored;
            for (int y = 1; y < height; ++y)
                std::copy_n(&below[(height - y) * width], width, &turned[y * width]);
            EXPECT_GT(countDifferent(mirrored, Picture(mirrored.size())), 1500) << kind;
            EXPECT_LT(countDifferent(mirrored, turned, 8), 60) << kind << ' ' << o.x;
        }
    }
}

TEST_F(LitStage, AProgramCanLeaveOutWhatMirrorsShow) {
    const Vec3 eye{0, -3, -4}, target{0, 0, -1};
    SceneObject& room = addBox(theScene, kindInterior, {0, -6, 0}, {30, 12, 30});
    polish(room, 0);
    paint(addBox(theScene, kindPlain, {-1, -4, 3}, {1, 2, 1}), 1, {250, 120, 60, 255});
    addLamp(theScene, {2, -1.5f, -1});
    light();
    const auto picture = [&](bool withMirrors) {
        beginRenderFrame(device);
        clearFrame(device);
        SceneImage image = prepareLitPicture(theScene, eye, target - eye);
        image.withMirrors = withMirrors;
        drawLitPicture(std::move(image));
        endRenderFrame(device);
        return device.d3dDevice->readTarget();
    };
    const Picture mirrored = picture(true), plain = picture(false);
    EXPECT_GT(countDifferent(mirrored, plain), 1000);
    room.planeCount = 0;
    EXPECT_EQ(countDifferent(plain, shoot(eye, target), 0), 0);
}

TEST_F(LitStage, AMirrorGoesWhereItsObjectGoes) {
    const Vec3 eye{0, -3, -4}, target{0, 0, -1};
    for (const WorldKind kind : {kindInterior, kindExterior}) {
        std::vector<Picture> pictures;
        for (const Matrix4& way : {Matrix4(), [] {
                                       Matrix4 quarter;
                                       rotateMatrix4EulerDegrees(quarter, {0, 90, 0});
                                       translateMatrix4(quarter, {20, -2, 7});
                                       return quarter;
                                   }()}) {
            resetScene(theScene);
            const bool isRoom = kind == kindInterior;
            SceneObject& mirror = isRoom ? addBox(theScene, kind, {0, -6, 0}, {30, 12, 30})
                                         : addWorldObject(theScene, groundOf(30, {}));
            polish(mirror, 0);
            SceneObject& body = addBox(theScene, isRoom ? kindPlain : kind, {-1, -4, 3}, {1, 2, 1});
            paint(body, 1, {250, 120, 60, 255});
            for (SceneObject* object : {&mirror, &body}) {
                object->position = transformPointMatrix4(object->position, way);
                if (!(way == Matrix4())) object->rotation = {0, 90, 0};
            }
            theScene.dayLightDirection = {0, 1, 0};
            addLamp(theScene, transformPointMatrix4({2, -1.5f, -1}, way));
            light();
            pictures.push_back(
                shoot(transformPointMatrix4(eye, way), transformPointMatrix4(target, way), false));
        }
        EXPECT_GT(countDifferent(pictures[0], Picture(pictures[0].size())), 1000);
        EXPECT_LT(countDifferent(pictures[0], pictures[1], 8), 300) << kind;
    }
}

// A house stands around its rooms, and both have faces in one plane.
TEST_F(LitStage, WithinARoomNothingShowsOfTheHouseThatTouchesIt) {
    std::mt19937 random(3);
    const auto within = [&](Vec3 high) {
        for (int axis = 0; axis < 3; ++axis) high[axis] *= float(random() % 2000) / 1000 - 1;
        return high;
    };
    for (const bool isDisplaced : {false, true}) {
        for (const Vec3 o : {Vec3{0.1f, 0, 0.3f}, {300.7f, 0, -200.1f}}) {
            resetScene(theScene);
            theScene.displacementMapping = isDisplaced;
            SceneObject& room = addBox(theScene, kindInterior, o + Vec3{0, -2, 0}, {8, 4, 8});
            room.name = "NOEMITANCE";
            paint(room, 1, {200, 200, 190, 255});
            std::vector<SceneObject*> house;
            for (const auto& [middle, size] : {std::pair{Vec3{0, -2, 4.25f}, Vec3{10, 5, 0.5f}},
                                               {{-4.1f, -2, 0}, {0.2f, 5, 8}},
                                               {{0, 0.25f, 0}, {40, 0.5f, 40}}})
                house.push_back(
                    &addBox(theScene, middle.x < 0 ? kindPlain : kindExterior, o + middle, size));
            for (SceneObject* object : house) paint(*object, 2, {160, 40, 30, 255});
            SceneObject& slide = addWorldObject(theScene, groundOf(4, o + Vec3{2, -9, 0}));
            slide.attribute = kindProjector;
            addCrate(o + Vec3{-1, -0.5f, 1});
            addCrate(o + Vec3{1, -1.4f, 2}, 0.2f).text = "INIT:LIGHT CENTER 0.4 0.4 0.4";
            addLamp(theScene, o + Vec3{1, -3, -1}, {0.2f, 0.2f, 0.2f});
            light();
            for (int look = 0; look < 25; ++look) {
                const Vec3 eye = o + Vec3{0, -2, 0} + within({3.4f, 1.6f, 3.4f});
                const Vec3 target = o + Vec3{0, -2, 0} + within({4, 2, 4});
                for (SceneObject* object : house) object->visible = true;
                const Picture both = shoot(eye, target);
                for (SceneObject* object : house) object->visible = false;
                EXPECT_LT(countDifferent(both, shoot(eye, target)), 8)
                    << look << ' ' << isDisplaced << ' ' << o.x;
            }
        }
    }
}

// The setting tells how the next lighting works.
TEST_F(LitStage, ShadowsStayWhenTheirMethodIsChosenAnew) {
    for (const bool inLightmap : {false, true}) {
        resetScene(theScene);
        theScene.shadowsInLightmap = inLightmap;
        addWorldObject(theScene, groundOf(20, {}));
        addCrate({0, -1, 0});
        light();
        const Vec3 eye{2, -6, -5};
        const Picture lit = shoot(eye, {});
        theScene.shadowsInLightmap = !inLightmap;
        EXPECT_EQ(countDifferent(lit, shoot(eye, {}), 0), 0) << inLightmap;
    }
}

// Trees lost most of their leaves once a mirror had shown a lamp.
TEST_F(LitStage, TexturesGoOnRepeatingAfterAHalo) {
    setRenderMode(device, texturesClamped);
    createTextureFromPixels(device, alphaTexture, textureSlots::halo, 1, 1, {Bytes(4), 1, 1});
    setRenderMode(device, texturesRepeated);
    shoot({0, 0, 5}, {});
    setTextureStage0(device, textureSlots::white);
    ASSERT_TRUE(drawHalo(device, {}, 10, 0));
    EXPECT_EQ(device.d3dDevice->samplerState(0, SAMP_ADDRESSU), TADDRESS_WRAP);
}

TEST_F(LitStage, ALakeMirrorsNothingThatLiesUnderIt) {
    for (const Vec3 o : places) {
        resetScene(theScene);
        polish(addWorldObject(theScene, groundOf(60, o)), 0);
        addCrate(o + Vec3{1.5f, -3.5f, 2}, 1, kindGlass); // sets a camera of its own
        SceneObject& sunken = addCrate(o + Vec3{-1, 1, -1}, 1, kindGlass);
        paint(addBox(theScene, kindExterior, o + Vec3{0, -4, 5}, {4, 2, 1}), 1,
              {250, 120, 60, 255});
        SceneObject& bed = addBox(theScene, kindExterior, o + Vec3{0, 1, 0}, {6, 1, 6});
        light();
        const Vec3 eye = o + Vec3{0, -3, -4}, target = o + Vec3{0, 0, -1};
        const Picture withBed = shoot(eye, target, false);
        bed.visible = sunken.visible = false;
        EXPECT_GT(countDifferent(withBed, Picture(withBed.size())), 1500);
        EXPECT_EQ(countDifferent(withBed, shoot(eye, target, false)), 0) << o.x;
    }
}

TEST_F(LitStage, ALakeMirrorsTheBarsOfAFenceWhole) {
    constexpr float shore = 0.7f;
    polish(addWorldObject(theScene, groundOf(60, {0, shore, 0})), shore);
    SceneObject& fence = addCrate({0.2f, shore - 1.1f, 1}, 1.4f, kindFixed);
    fence.rotation.y = 25;
    paint(fence, 1, {0, 250, 0, 255});
    theScene.textureSlots[1].hasAlpha = true;
    uploadTexture(theScene, 1);
    std::vector<Picture> pictures;
    for (const uint8_t mark : {opaquePart, alphaPart}) {
        for (Face& face : fence.faces) face.selectMark = mark;
        light();
        pictures.push_back(shoot({-1.7f, shore - 2, -3}, {0, shore, 0}, false));
    }
    EXPECT_LT(countDifferent(pictures[0], pictures[1], 30), 20);
}

TEST_F(LitStage, ASignFlatOnTheWallIsSeenWholeWhateverItsPicture) {
    addBox(theScene, kindInterior, {0, -2, 0}, {8, 4, 8});
    addLamp(theScene, {0, -3, 0});
    SceneObject& sign = addCrate({0.3f, -1.5f, 4.75f}, 1.5f, kindFixed);
    paint(sign, 1, {0, 250, 0, 255});
    theScene.textureSlots[1].hasAlpha = true;
    uploadTexture(theScene, 1);
    std::vector<Picture> pictures;
    for (const uint8_t mark : {opaquePart, alphaPart}) {
        for (Face& face : sign.faces) face.selectMark = mark;
        light();
        pictures.push_back(shoot({-2.7f, -1.9f, -1.3f}, {0, -1.5f, 3}));
    }
    EXPECT_LT(countDifferent(pictures[0], pictures[1], 30), 20);
}

TEST_F(LitStage, GlassFlushWithAWallOrOnATableIsSeenWhole) {
    paint(addBox(theScene, kindInterior, {0, -2, 0}, {8, 4, 8}), 1, {140, 140, 140, 255});
    theScene.ambientColor = {0.5f, 0.5f, 0.5f, 1};
    addCrate({2, -0.5f, -2}, 2); // the table, half in the floor
    SceneObject& glass = addCrate({}, 1.5f, kindGlass);
    const struct {
        Vec3 place, apart, eye;
    } cases[]{{{0.3f, -1.5f, 4.75f}, {0, 0, -0.02f}, {-2.7f, -1.9f, -1.3f}},
              {{2, -2.25f, -2}, {0, -0.02f, 0}, {0, -3.8f, 0}}};
    for (const auto& [place, apart, eye] : cases) {
        std::vector<Picture> pictures;
        for (const Vec3 position : {place, place + apart}) {
            glass.position = position;
            light();
            pictures.push_back(shoot(eye, {place.x, -1, std::min(place.z, 3.0f)}));
        }
        EXPECT_LT(countDifferent(pictures[0], pictures[1], 10), 250) << place.x;
    }
}

TEST_F(LitStage, ASignInThePlaneOfGlassIsBeforeIt) {
    paint(addBox(theScene, kindInterior, {0, -2, 0}, {8, 4, 8}), 1, {140, 140, 140, 255});
    theScene.ambientColor = {0.5f, 0.5f, 0.5f, 1};
    addCrate({0, -1.5f, 2}, 2, kindGlass);
    SceneObject& sign = addCrate({0, -1.5f, 1.5f});
    paint(sign, 2, {230, 60, 40, 255});
    std::vector<Picture> pictures;
    for (const float before : {0.0f, 0.02f}) {
        sign.position.z -= before;
        light();
        pictures.push_back(shoot({-2.7f, -1.9f, -1.3f}, {0, -1.5f, 1}));
    }
    EXPECT_LT(countDifferent(pictures[0], pictures[1], 10), 250);
}

TEST_F(LitStage, ALakeMirrorsTheSkyBehindAllElse) {
    polish(addWorldObject(theScene, groundOf(20, {})), 0);
    paint(addBox(theScene, kindExterior, {0, -2, 8}, {4, 4, 1}), 1, {250, 120, 60, 255});
    light();
    beginRenderFrame(device);
    clearFrame(device);
    SceneImage image = prepareLitPicture(theScene, {0, -3, -8}, {0, 2, 8});
    image.drawSky = [&](const SceneImage& mirrored) {
        EXPECT_TRUE(mirrored.drawingReflection);
        setRenderMode(device, depthOff);
        drawScreenQuadColored(device, wholeTarget(device), {0, 0, 1});
    };
    drawLitPicture(std::move(image), false);
    endRenderFrame(device);
    const Picture picture = device.d3dDevice->readTarget();
    EXPECT_EQ(colourAt(picture, {5, 0, 2}), (Vec3{0, 0, 255}));
    EXPECT_LT(colourAt(picture, {0, 0, 4}).z, 50) << "the house stands before the sky";
    EXPECT_EQ(colourAt(picture, {3, -6, 10}), Vec3{}) << "beside the lake";
}

TEST_F(LitStage, WhoLooksUpFromUnderALakeSeesNothingThatStandsAboveIt) {
    polish(addWorldObject(theScene, groundOf(20, {})), 0);
    paint(addBox(theScene, kindExterior, {0, -4, 3}, {2, 2, 2}), 1, {250, 120, 60, 255});
    addLamp(theScene, {0, -2, 0});
    light();
    for (const bool withBackdrop : {false, true}) {
        beginRenderFrame(device);
        clearFrame(device);
        SceneImage image = prepareLitPicture(theScene, {0, 3, -4}, {0, -5, 7});
        image.withBackdrop = withBackdrop;
        drawLitPicture(std::move(image));
        endRenderFrame(device);
        EXPECT_EQ(countDifferent(device.d3dDevice->readTarget(), Picture(width * height)), 0)
            << withBackdrop;
    }
}

// A sky may be behind all, and the editor's ground.
TEST_F(LitStage, WhatWasDrawnWithoutDepthIsSeenThroughMirrorsOnlyWhenItMayBe) {
    for (const WorldKind kind : {kindInterior, kindExterior})
        for (const bool isFromBehind : {false, true}) {
            resetScene(theScene);
            SceneObject& pool = addBox(theScene, kind, {}, {4, 2, 4});
            const bool isRoom = kind == kindInterior;
            polish(pool, isRoom ? 1 : -1);
            std::erase_if(pool.faces, [&](const Face& face) { // the ceiling
                return isRoom && pool.corner(face, 0).localPosition.y < 0 &&
                       std::abs(face.normal.y) > 0.5f;
            });
            if (isFromBehind) pool.planes[0] = -1 * pool.planes[0];
            light();
            for (const bool withBackdrop : {false, true}) {
                beginRenderFrame(device);
                clearFrame(device);
                setRenderMode(device, depthOff);
                drawScreenQuadColored(device, wholeTarget(device), {0, 1, 0});
                setRenderMode(device, depthOn);
                SceneImage image = prepareLitPicture(theScene, {0, -9, -1}, {0, 9, 1});
                image.withBackdrop = withBackdrop;
                drawLitPicture(std::move(image));
                endRenderFrame(device);
                EXPECT_EQ(
                    colourAt(device.d3dDevice->readTarget(), {0.2f, isRoom ? 1.0f : -1, 0.3f}),
                    (Vec3{0, withBackdrop ? 255.0f : 0, 0}))
                    << kind << ' ' << isFromBehind;
            }
        }
}

TEST_F(LitStage, TakesNothingFromWhatWasDrawnBefore) {
    Object& room = addBox(theScene, kindInterior, {0, -3, 0}, {12, 6, 12});
    SceneObject &crate = addCrate({-1, -1, 0}, 2), &shiny = addCrate({2, -1, 0}, 2);
    shiny.envMapping = 1;
    addCrate({0, -3, -2}, 0.2f).text = "INIT:LIGHT BOTTOM 1 1 1";
    for (Object* object : std::initializer_list<Object*>{&room, &crate, &shiny}) {
        paint(*object, 1, {255, 255, 255, 255});
        for (Vertex& vertex : object->vertices) {
            const auto [x, y, z] = vertex.localPosition;
            vertex.uv = {x + y, y + z}; // so that it repeats
        }
    }
    std::fill_n(theScene.textureSlots[1].pixels.begin(), 3, 0);
    uploadTexture(theScene, 1);
    addLamp(theScene, {0, -4, -3});
    light();
    const Vec3 eye{0, -3, -5.5f};
    const Picture clean = shoot(eye, {});

    constexpr int clamped = 2;
    setRenderMode(device, texturesClamped);
    paint(*theScene.addedObjects.back(), clamped, {255, 0, 0, 255});
    setTextureStage0(device, clamped);
    setTextureStage1(device, clamped);
    setRenderMode(device, blendAdditive);
    setRenderMode(device, depthOff);
    EXPECT_EQ(countDifferent(clean, shoot(eye, {})), 0);
}

TEST_F(LitStage, WithoutALightAnEnvironmentMapTakesTheColoursOfItsGlow) {
    SceneObject& crate = addCrate({}, 2);
    crate.envMapping = 1;
    paint(crate, 3, {128, 128, 128, 255});
    for (Face& face : crate.faces) face.texture2 = std::exchange(face.texture, 0);
    light();
    const auto shownIn = [&](int light) {
        beginRenderFrame(device);
        clearFrame(device);
        setAmbientLight(device, {0.2f, 0.2f, 0.2f});
        setPointLight(device, spareLight, {0, 0, -9}, {}, 0.1f, 50); // black
        const SceneImage image = prepareLitPicture(theScene, {0, 0, -5}, {0, 0, 1});
        drawAddedObjectPhong(image, image.added.at(0), light);
        endRenderFrame(device);
        return colourAt(device.d3dDevice->readTarget(), {0, 0, -1}).x;
    };
    EXPECT_GT(shownIn(spareLight), shownIn(noLight) + 50);
}

TEST_F(LitStage, GlassInABrightRoomIsSeenThrough) {
    paint(addBox(theScene, kindInterior, {}, {8, 8, 8}), 1, {140, 140, 140, 255});
    theScene.ambientColor = {0.5f, 0.5f, 0.5f, 1};
    SceneObject& glass = addCrate({}, 1, kindGlass);
    light();
    const Vec3 eye{0, 0, -3};
    const float through = colourAt(shoot(eye, {}), {}).x;
    glass.visible = false;
    const float behind = colourAt(shoot(eye, {}), {}).x;
    EXPECT_NEAR(through, behind, behind / 4);
}

// Bubbles are drawn when the scene is finished.
TEST_F(LitStage, BubblesAreSeenBehindPanesAndNotBehindTheirBars) {
    enum class Pane { none, glass, added, ofTheWorld };
    for (const Vec3 o : places)
        for (const Pane pane : {Pane::none, Pane::glass, Pane::added, Pane::ofTheWorld}) {
            resetScene(theScene);
            const Vec3 at = o + Vec3{0, 0, 2};
            SceneObject& object =
                pane == Pane::ofTheWorld
                    ? addBox(theScene, kindPlain, at, {2, 2, 2})
                    : addCrate(at, 2, pane == Pane::glass ? kindGlass : kindFixed);
            object.visible = pane != Pane::none;
            paint(object, 1, {90, 90, 90, 64});
            TextureSlot& texture = theScene.textureSlots[1];
            for (size_t i = 0; i < texture.pixels.size(); i += 4) // a bar on the right
                if (i / 4 % texture.width >= texture.width / 2) texture.pixels[i + 3] = 255;
            uploadTexture(theScene, 1);
            for (Vertex& vertex : object.vertices)
                vertex.uv = {0.5f + 0.8f * vertex.localPosition.x, 0.5f};
            for (Face& face : object.faces) face.selectMark = 1;
            light();

            const auto shootWith = [&](bool withBubbles) {
                beginRenderFrame(device);
                clearFrame(device);
                drawLitPicture(prepareLitPicture(theScene, o, {0, 0, 1}), true);
                auto& bubbles = *(particleEmitters[0] = std::make_unique<ParticleEmitter>());
                bubbles.capacity = 2;
                for (const float x : {-1.0f, 1.0f})
                    addFixedParticle(bubbles, o + Vec3{x, 0, 6}, {1, 0, 0}, 0.5f,
                                     textureSlots::white);
                if (withBubbles) drawParticleEmitters(device);
                particleEmitters[0] = nullptr;
                endRenderFrame(device);
                return device.d3dDevice->readTarget();
            };
            const Picture with = shootWith(true), without = shootWith(false);
            const auto shown = [&](float x) {
                const Vec3 bubble = o + Vec3{x, 0, 6};
                return colourAt(with, bubble).x - colourAt(without, bubble).x;
            };
            EXPECT_GT(shown(-1), 40) << int(pane);
            const bool hasBars = pane == Pane::added || pane == Pane::ofTheWorld;
            EXPECT_EQ(shown(1) > 40, !hasBars) << int(pane);
        }
}

// Whichever side is drawn first.
TEST_F(LitStage, TheFarSideOfAFenceAroundAYardIsBehindTheNearOne) {
    for (const bool isAdded : {true, false}) {
        resetScene(theScene);
        SceneObject& yard =
            isAdded ? addCrate({}, 1, kindFixed) : addBox(theScene, kindPlain, {}, {1, 1, 1});
        const Object side = duplicateObject(yard);
        for (Vertex& vertex : yard.vertices) vertex.localPosition.z -= 3;
        appendMesh(side, yard);
        paint(yard, 1, {0, 0, 255, 255});
        paint(yard, 2, {255, 0, 0, 255});
        for (const int16_t texture : {1, 2}) {
            theScene.textureSlots[texture].hasAlpha = true;
            uploadTexture(theScene, texture);
        }
        for (size_t i = 0; i < yard.faces.size(); ++i) {
            yard.faces[i].selectMark = 1;
            yard.faces[i].texture = i < side.faces.size() ? 1 : 2;
        }
        light();
        for (const float from : {-8.0f, 5.0f}) {
            const Vec3 eye{0.2f, 0, from},
                seen = colourAt(shoot(eye, {0.2f, 0, -1.5f}), {0.2f, 0, -1.5f});
            EXPECT_EQ(seen.z > seen.x, from < 0) << isAdded;
        }
    }
}

TEST_F(LitStage, FrozenParticlesAreSeenBehindAPane) {
    paint(addCrate({0, 0, -1}, 1, kindFixed), 1, {255, 255, 255, 50});
    for (Face& face : theScene.addedObjects[0]->faces) face.selectMark = alphaPart;
    light();
    const Vec3 eye{0, 0, -4}, alone = colourAt(shoot(eye, {}), {});
    auto& cloud = *(particleEmitters[0] = std::make_unique<ParticleEmitter>());
    cloud.capacity = 1;
    addFixedParticle(cloud, {0, 0, 2}, {1, 0, 0}, 1, textureSlots::white);
    buildStaticParticleMesh(cloud);
    EXPECT_GT(colourAt(shoot(eye, {}), {}).x, alone.x + 20);
}

// Else a torch is a ball of fire in full screen.
TEST_F(LitStage, AFlameIsAsLargeAsItsTorchInEveryWindow) {
    light();
    for (const int wide : {640, 1024, 1920, 3840}) {
        ASSERT_TRUE(initRenderDevice(device, wide, wide / 2));
        const Picture empty = shoot({0, 0, -4}, {});
        const int pixels = countDifferent(shootFire({0, 0, -4}, {}, {}), empty);
        const float side = 2 * 0.5f * device.focalLength / 4; // as of a crate of edge 1
        EXPECT_NEAR(std::sqrt(float(pixels)), side, 1) << wide;
    }
}

TEST_F(LitStage, ParticlesShowTheirPictureUprightAlsoWhenFrozen) {
    constexpr int side = 32;
    TextureSlot& texture = theScene.textureSlots[1] = whiteTextureSlot(side);
    for (int i = 0; i < side * side; ++i) { // the upper left quarter is red, all else blue
        const bool isRed = i % side < side / 2 && i < side * side / 2;
        texture.pixels[4 * i + 1] = texture.pixels[4 * i + (isRed ? 2 : 0)] = 0;
    }
    uploadTexture(theScene, 1);
    for (const ParticleKind kind : {ParticleKind::falling, ParticleKind::fire, ParticleKind::fixed,
                                    ParticleKind::impostor, ParticleKind::cloud})
        for (const bool isFrozen : {false, true}) {
            auto& emitter = *(particleEmitters[0] = std::make_unique<ParticleEmitter>());
            emitter.particles.push_back(
                {.colour = {1, 1, 1}, .size = {1, 1}, .texture = 1, .kind = kind});
            if (isFrozen) buildStaticParticleMesh(emitter);
            const Picture picture = shoot({0, 0, -6}, {});
            Vec3 red, blue; // sums of columns, rows and pixels
            for (int i = 0; i < width * height; ++i) {
                const Vec3 colour = channelsOf(picture[i]),
                           place{float(i % width), float(i / width), 1};
                if (colour.x > colour.z + 20) red += place;
                if (colour.z > colour.x + 20) blue += place;
            }
            EXPECT_LT(red.x / red.z, blue.x / blue.z) << int(kind) << ' ' << isFrozen;
            EXPECT_LT(red.y / red.z, blue.y / blue.z) << int(kind) << ' ' << isFrozen;
        }
}

TEST_F(LitStage, TheNearTuftOfGrassHidesTheFarOne) {
    std::vector<Picture> pictures;
    for (const bool isNearFirst : {true, false}) {
        auto& lawn = *(particleEmitters[0] = std::make_unique<ParticleEmitter>());
        lawn.capacity = 2;
        for (const bool isNear : {isNearFirst, !isNearFirst})
            addImpostorParticle(lawn, {0, 0, isNear ? 0.0f : 2.0f},
                                isNear ? Vec3{1, 0, 0} : Vec3{0, 1, 0}, textureSlots::white);
        buildStaticParticleMesh(lawn);
        pictures.push_back(shoot({0, -1, -4}, {0, -1, 0}));
    }
    EXPECT_GT(std::ranges::count(pictures[0], pictures[0][width * height / 2 + width / 2]), 1000);
    EXPECT_EQ(countDifferent(pictures[0], pictures[1]), 0);
}

TEST_F(LitStage, ThroughGlowingThingsOthersAreSeen) {
    const auto addGlow = [](Vec3 position, int16_t texture, std::array<uint8_t, 4> colour) {
        SceneObject& crate = addCrate(position, 1, kindFixed);
        paint(crate, texture, colour);
        for (Face& face : crate.faces) face.selectMark = additivePart;
    };
    const Vec3 eye{0, 0, -4};
    addGlow({}, 1, {255, 0, 0, 255});
    light();
    const Vec3 alone = colourAt(shoot(eye, {}), {});
    addGlow({0, 0, 2}, 2, {0, 255, 0, 255});
    light();
    const Vec3 both = colourAt(shoot(eye, {}), {});
    EXPECT_EQ(both.x, alone.x);
    EXPECT_GT(both.y, alone.y + 5);
}

// Bubbles, shadows of plants and pictures of projectors are laid over what is solid.
TEST_F(LitStage, APaneTintsAllThatLiesBehindIt) {
    const Vec3 eye{0, -30, -0.1f};
    for (const bool isAdded : {true, false}) {
        resetScene(theScene);
        paint(addWorldObject(theScene, groundOf(60, {})), 3, {50, 50, 50, 255});
        SceneObject& slide = addWorldObject(theScene, groundOf(1, {0, -3, 0}));
        slide.attribute = kindProjector;
        paint(slide, 1, {255, 128, 128, 255});
        SceneObject& pane = isAdded ? addCrate({0, -20, 0}, 3, kindFixed)
                                    : addBox(theScene, kindPlain, {0, -20, 0}, {3, 3, 3});
        paint(pane, 2, {0, 0, 0, 128});
        for (Face& face : pane.faces) face.selectMark = 1;
        light();
        const auto redAt = [&](float x, float bubbleHeight) {
            const Picture picture =
                bubbleHeight > 0 ? shootFire(eye, {}, {0, -bubbleHeight, 0}, 0.3f) : shoot(eye, {});
            return colourAt(picture, {x, 0, 0}).x;
        };
        const float tinted = redAt(0, 0), beside = redAt(2.8f, 0);
        pane.visible = false;
        const float plain = redAt(0, 0), plainBeside = redAt(2.8f, 0);
        EXPECT_GT(plain, plainBeside + 20) << "the projector";
        // Both sides of the pane take half.
        EXPECT_NEAR(tinted / plain, beside / plainBeside, 0.05f) << isAdded;

        const float bubble = redAt(0, 10) - plain;
        ASSERT_GT(bubble, 40);
        pane.visible = true;
        EXPECT_NEAR(redAt(0, 10) - tinted, bubble * tinted / plain, 5) << isAdded;
        EXPECT_NEAR(redAt(0, 25) - tinted, bubble, 5) << isAdded;
    }
}

TEST_F(LitStage, ALongWindowTintsWhatStandsBehindItAlone) {
    const Vec3 eye{0, -1.6f, -2.6f};
    const auto addPane = [&](SceneObject& object, int16_t slot, std::array<uint8_t, 4> colour) {
        paint(object, slot, colour);
        for (Face& face : object.faces) face.selectMark = 1;
    };
    addPane(addBox(theScene, kindExterior, {0, -1.5f, 0}, {12, 3, 0.1f}), 1, {0, 0, 255, 200});
    SceneObject& before = addCrate({}, 0.8f, kindFixed);
    SceneObject& behind = addCrate({}, 0.4f, kindFixed);
    addPane(before, 2, {255, 0, 0, 128});
    addPane(behind, 3, {255, 0, 0, 128});
    theScene.ambientColor = {1, 1, 1, 1};
    light();
    const auto colourOf = [&](const SceneObject& thing) {
        const Vec3 target = &thing == &before ? before.position : Vec3{1, -1.2f, 0}; // sees both
        return colourAt(shoot(eye, target), thing.position);
    };
    behind.position = {-0.5f, -1.2f, 0.3f};
    before.position = {0.9f, -1.2f, -0.8f};
    const Vec3 bright = colourOf(before), tinted = colourOf(behind);
    ASSERT_GT(bright.x, tinted.x + 30);
    for (const float x : {1.9f, 2.6f, 4.0f}) {
        before.position.x = x;
        EXPECT_LT(lengthVec3(colourOf(before) - bright), 8) << x;
        EXPECT_LT(lengthVec3(colourOf(behind) - tinted), 8) << x;
    }
}

TEST_F(LitStage, AWindowTintsWhatIsOutsideHoweverNearTheEye) {
    for (const float turn : {0.0f, 45.0f}) {
        resetScene(theScene);
        SceneObject& room = addBox(theScene, kindInterior, {}, {8, 4, 8});
        room.rotation.y = turn;
        paint(room, 1, {0, 0, 0, 128});
        for (Face& face : room.faces) face.selectMark = 1;
        light();
        const Vec3 ahead = transformDirectionMatrix4({0, 0, 1}, composePlacement(room).normals);
        const auto redOfFireAt = [&](float eye, float distance) {
            const Vec3 fire = ahead * distance;
            return colourAt(shootFire(ahead * eye, ahead * (eye + 1), fire), fire).x;
        };
        for (const float eye : {-2.0f, 0.0f, 2.0f}) {
            const float inside = redOfFireAt(eye, 3.5f);
            ASSERT_GT(inside, 40);
            EXPECT_NEAR(redOfFireAt(eye, 4.5f), inside / 2, 3) << eye << ", turned by " << turn;
        }
    }
}

TEST_F(LitStage, AFireOverWaterIsAsBrightOnTheFarSide) {
    enum class Water { lake, pondInValley, addedFloor };
    for (const Water kind : {Water::lake, Water::pondInValley, Water::addedFloor}) {
        resetScene(theScene);
        const bool isFloor = kind == Water::addedFloor;
        SceneObject& water =
            isFloor ? addCrate({}, 40, kindFixed) : addWorldObject(theScene, groundOf(40, {}));
        if (isFloor)
            for (Vertex& vertex : water.vertices) vertex.localPosition.y *= 0.01f;
        if (kind == Water::pondInValley) {
            water.vertices.push_back(water.vertices[0]);
            water.vertices.back().localPosition.y = -4;
        }
        paint(water, 1, {0, 0, 0, 200});
        for (Face& face : water.faces) face.selectMark = 1;
        light();
        const auto redOfFireAt = [&](float z) {
            const Vec3 fire{0, -1, z};
            return colourAt(shootFire({0, -5, -18}, {0, -1, 2}, fire), fire).x;
        };
        const float near = redOfFireAt(-8);
        ASSERT_GT(near, 40);
        EXPECT_NEAR(redOfFireAt(8), near, 3) << int(kind);
    }
}

TEST_F(LitStage, WhatLiesOnWaterDoesNotCoverTheFireBeforeIt) {
    enum class Water { mirror, pane };
    for (const Water kind : {Water::mirror, Water::pane}) {
        resetScene(theScene);
        SceneObject& water = addWorldObject(theScene, groundOf(60, {}));
        if (kind == Water::mirror) polish(water, 0);
        paint(water, 1, {0, 50, 50, 200});
        for (Face& face : water.faces) face.selectMark = 1;
        SceneObject& slide = addWorldObject(theScene, groundOf(1, {0, -3, 0}));
        slide.attribute = kindProjector;
        paint(slide, 2, {0, 0, 0, 255});
        Vegetal& plant = theScene.vegetals.emplace_back();
        plant.position = {20, 0, 0};
        ASSERT_TRUE(buildVegetal(plant, false).ok());
        light();
        plant.full = plant.sparse = nullptr; // only its shadow is asked for
        const Vec3 shade = plant.position + Vec3{1.2f, 0, -1.3f} * plant.params.size;
        for (const Vec3 place : {Vec3{0, 0, 0}, shade, Vec3{-20, 0, 0}}) {
            const Vec3 eye = place + Vec3{0, -20, -0.1f};
            const float before = colourAt(shoot(eye, place), place).x;
            EXPECT_GT(colourAt(shootFire(eye, place, place - Vec3{0, 3, 0}), place).x, before + 40)
                << int(kind) << ' ' << place.x;
        }
    }
}

TEST_F(LitStage, ShowsACrateWhereverItCanBeSeen) {
    const Vec3 eye{0, -2, -6};
    struct Case {
        const char* what;
        Vec3 place;
        std::function<void()> prepare;
    };
    const Case cases[]{
        {"behind a pane",
         {0, -2, 2},
         [] {
             SceneObject& pane = addBox(theScene, kindExterior, {0, -2, 0}, {1.5f, 1.5f, 0.1f});
             paint(pane, 2, {255, 255, 255, 60});
             for (Face& face : pane.faces) face.selectMark = 1;
         }},
        {"behind glass",
         {0, -2, 2},
         [] {
             addCrate({0, -2, -1}, 1.5f, kindGlass);
         }},
        {"high above a ground that is out of view", {0, -30, 0}, [] {}},
        {"beside all cells, with all lights in use", {40, -2, 40}, [] {
             while (theScene.lightCount() < maxRenderLights) addLamp(theScene, {900, 0, 0});
         }}};
    for (const auto& [what, place, prepare] : cases) {
        resetScene(theScene);
        theScene.dayLightDirection = normalizeVec3({0.3f, -0.2f + (place.y > -9), 1});
        addWorldObject(theScene, groundOf(20, {}));
        SceneObject& crate = addCrate(place);
        paint(crate, 1, {255, 0, 0, 255});
        prepare();
        light();
        const Vec3 seen = colourAt(shoot(eye, place), place);
        crate.visible = false;
        EXPECT_GT(seen.x - colourAt(shoot(eye, place), place).x, 10) << what;
    }
}

TEST_F(LitStage, AHiddenRoomTakesItsThingsAlongUnlessTheyHaveMarksOfTheirOwn) {
    addBox(theScene, kindInterior, {0, -2, 0}, {8, 4, 8});
    addCrate({0, -1, 0});
    light();
    EXPECT_EQ(prepareSceneImage(theScene, {}, {true}).added.size(), 0u);
    EXPECT_EQ(prepareSceneImage(theScene, {}, {true, false}).added.size(), 1u);
}

TEST_F(LitStage, TheViewTestsChangeNoPicture) {
    std::mt19937 random(1);
    const auto within = [&](Vec3 low, Vec3 high) {
        for (int axis = 0; axis < 3; ++axis)
            low[axis] += (high[axis] - low[axis]) * float(random() % 1000) / 1000;
        return low;
    };
    for (const Vec3 o : places) {
        resetScene(theScene);
        const auto anywhere = [&] { return o + within({-22, -9, -15}, {22, -0.6f, 15}); };
        addWorldObject(theScene, groundOf(200, o + Vec3{0, 0.5f, 0}));
        for (const Vec3 storey : {Vec3{-11, -2, 0}, {-11, -6, 0}}) {
            addBox(theScene, kindInterior, o + storey, {12, 4, 12});
            addLamp(theScene, o + storey + Vec3{1, -1, 1});
        }
        addBox(theScene, kindInterior, o + Vec3{10, -4, 0}, {30, 8, 30});
        addLamp(theScene, o + Vec3{10, -6, 0});
        addBox(theScene, kindPlain, o + Vec3{6, -2, 3}, {1, 4, 9}).rotation = {0, 30, 10};
        SceneObject& pane = addBox(theScene, kindExterior, o + Vec3{-20, -2, 0}, {0.1f, 3, 6});
        paint(pane, 2, {255, 255, 255, 60});
        for (Face& face : pane.faces) face.selectMark = 1;
        for (int i = 0; i < 40; ++i) addCrate(anywhere(), 1.5f).rotation = within({}, {90, 90, 90});
        light();
        for (int camera = 0; camera < 150; ++camera) {
            const Vec3 eye = anywhere(), target = anywhere();
            hasViewTests = false;
            const Picture whole = shoot(eye, target);
            hasViewTests = true;
            EXPECT_EQ(countDifferent(shoot(eye, target), whole), 0) << camera << ' ' << o.x;
        }
    }
}

TEST_F(LitStage, GlassComesBackToTheTargetOfTheGlow) {
    addWorldObject(theScene, groundOf(20, {}));
    addCrate({0, -1, 0}, 1, kindGlass);
    light();
    const Vec3 eye{0, -3, -5};
    const Picture before = shoot(eye, {});
    const Matrix4 view = device.viewMatrix, projection = device.projectionMatrix;
    beginRenderFrame(device);
    setRenderMode(device, toTarget(firstOffScreenTarget + 1));
    clearFrame(device);
    renderSceneObjects(prepareSceneImage(theScene, eye), true);
    EXPECT_EQ(device.renderTarget, firstOffScreenTarget + 1);
    EXPECT_TRUE(device.viewMatrix == view && device.projectionMatrix == projection);
    endRenderFrame(device);
    EXPECT_EQ(countDifferent(before, device.d3dDevice->readTarget(), 0), 0);
}

TEST_F(LitStage, GlassMirrorsWhatIsBehindTheEyeTheRightWayUp) {
    theScene.ambientColor = {0.5f, 0.5f, 0.5f, 1};
    paint(addBox(theScene, kindInterior, {0, -3, 0}, {12, 6, 12}), 1, {60, 60, 60, 255});
    SceneObject& board = addBox(theScene, kindPlain, {}, {1, 1, 0.2f});
    paint(board, 2, {255, 0, 0, 255});
    SceneObject& pane = addCrate({0, -3, 0.5f}, 3, kindGlass);
    for (Vertex& vertex : pane.vertices) vertex.localPosition.z *= 0.01f;
    const Vec3 corners[]{{-1, -1, 0}, {1, -1, 0}, {-1, 1, 0}, {1, 1, 0}};
    for (const Vec3 corner : corners) {
        board.position = Vec3{0, -3, -5} + corner;
        light();
        const Picture picture = shoot({0, -3, -3}, {0, -3, 2});
        for (const Vec3 other : corners) {
            const Vec3 colour = colourAt(picture, Vec3{0, -3, 0.5f} + other);
            EXPECT_EQ(colour.x > colour.y + 20, other == corner) << corner.x << ' ' << corner.y;
        }
    }
}

// A program on the engine takes a picture of the glass alone, before a sky of its own.
TEST_F(LitStage, GlassMirrorsTheBackgroundThatAProgramSets) {
    addWorldObject(theScene, groundOf(20, {0, 50, 0}));
    addCrate({0, -1, 0}, 1, kindGlass);
    light();
    const Vec3 eye{0, -1, -3};
    shoot(eye, {0, -1, 0}); // sets the camera
    const Bytes redTexel{255, 0, 0, 255};
    createTextureFromPixels(device, opaqueTexture, 700, 1, 1, {redTexel, 1, 1});
    const auto glassBefore = [&](Vec3 colour, int texture = textureSlots::white) {
        beginRenderFrame(device);
        SceneImage image = prepareSceneImage(theScene, eye);
        image.backgroundColor = colour;
        image.backgroundTexture = texture;
        setRenderMode(device, toTarget(firstOffScreenTarget + 1));
        clearFrame(device);
        setRenderMode(device, toTarget(mainRenderTarget));
        drawGlassIntoSecondTarget(image, image.added.at(0));
        EXPECT_EQ(device.renderTarget, firstOffScreenTarget + 1);
        const auto& target = device.renderTargets[1].texture;
        const Picture picture = device.d3dDevice->readTarget(target);
        setRenderMode(device, toTarget(mainRenderTarget));
        endRenderFrame(device);
        return picture;
    };
    const Picture black = glassBefore({}), red = glassBefore({1, 0, 0});
    int redder = 0;
    for (size_t i = 0; i < red.size(); ++i) {
        const Vec3 more = channelsOf(red[i]) - channelsOf(black[i]);
        redder += more.x > 40;
        EXPECT_LE(std::abs(more.y) + std::abs(more.z), 2) << i;
    }
    EXPECT_GT(redder, 500);
    EXPECT_EQ(countDifferent(glassBefore({1, 1, 1}, 700), red, 0), 0);
}

TEST_F(LitStage, AWorldObjectIsSeenWhereItHasMovedTo) {
    SceneObject& platform = addBox(theScene, kindExterior, {}, {2, 1, 2});
    light();
    const Picture before = shoot({-3, -4, 3}, {});
    platform.position = {64, 0, 0};
    EXPECT_LT(countDifferent(before, shoot({61, -4, 3}, platform.position)), 20);
}

TEST_F(LitStage, AnObjectMadeDeformableLooksAsBefore) {
    const Vec3 o = places[1], eye = o + Vec3{3, -6, -8};
    addWorldObject(theScene, groundOf(30, o));
    SceneObject& sheet = addBox(theScene, kindPlain, o + Vec3{0, -2, 0}, {3, 2, 0.2f});
    sheet.rotation = {10, 40, 20};
    light();
    const Picture before = shoot(eye, sheet.position);
    prepareDeformableWorldObject(sheet);
    EXPECT_TRUE(std::ranges::any_of(sheet.vertices, &Vertex::selectMark)); // pinned
    sheet.attribute = kindPlain;
    light();
    EXPECT_LT(countDifferent(shoot(eye, sheet.position), before, 8), 60);
}

TEST_F(LitStage, ACarriedLightShinesOnlyOnWhatIsShownAndNotThroughCrates) {
    for (const Vec3 o : places) {
        resetScene(theScene);
        addWorldObject(theScene, buildTexturedBoxMesh(16, 6, 16)).position = o + Vec3{0, -3, 0};
        SceneObject& ghost = addBox(theScene, kindPlain, o + Vec3{-3, -1, -1}, {2, 1, 2});
        addCrate(o + Vec3{2, -1, 0});
        SceneObject& lantern = addCrate(o + Vec3{0, -2, 0}, 0.2f);
        lantern.text = "INIT:LIGHT TOP 0 1 0\nINIT:NO SHADOW";
        light();
        ghost.visible = false;
        const Vec3 eye = o + Vec3{0, -5.5f, -7.5f};
        const Picture lit = shoot(eye, o);
        EXPECT_EQ(countDifferent(lit, shoot(eye, o), 0), 0) << "the second picture";
        ghost.position.y -= 50;
        EXPECT_EQ(countDifferent(lit, shoot(eye, o), 0), 0) << "a hidden object";
        lantern.visible = false;
        const Picture dark = shoot(eye, o);
        const auto gain = [&](Vec3 p) { return colourAt(lit, o + p) - colourAt(dark, o + p); };
        for (float x = -4; x < 1; x += 0.1f) ASSERT_GT(gain({x, 0, -1}).y, 100) << x;
        EXPECT_EQ(gain({-2, 0, 0}).x, 0);
        EXPECT_EQ(gain({4, 0, 0}).y, 0);

        lantern.visible = true;
        const auto behindCrate = [&](bool withShadows) {
            beginRenderFrame(device);
            clearFrame(device);
            const SceneImage image = prepareLitPicture(theScene, eye, o - eye);
            renderSceneObjects(image, false);
            renderBumpPass(image, Receivers::opaque, withShadows);
            endRenderFrame(device);
            return colourAt(device.d3dDevice->readTarget(), o + Vec3{4, 0, 0}).y;
        };
        EXPECT_GT(behindCrate(false), behindCrate(true) + 10);
    }
}

// As a mapped ground has them, and one whose flat parts were optimized.
TEST_F(LitStage, ACarriedLightFadesAlikeWhereTheFacesOfAHillHaveCornersOfTheirOwn) {
    Object hill;
    constexpr int side = 8;
    for (int i = 0; i <= side * side + 2 * side; ++i)
        hill.vertices.emplace_back().localPosition = {2.5f * float(i % (side + 1) - side / 2),
                                                      0.3f * float(i * i % 5) / 4,
                                                      2.5f * float(i / (side + 1) - side / 2)};
    for (uint32_t i = 0; i < hill.vertexCount() - side - 1; ++i) {
        if (i % (side + 1) == side) continue;
        const uint32_t below = i + side + 1;
        hill.faces.push_back({.indices = {i, i + 1, below}});
        hill.faces.push_back({.indices = {i + 1, below + 1, below}});
    }
    Object apart;
    for (Face face : hill.faces) {
        for (uint32_t& index : face.indices) {
            apart.vertices.push_back(hill.vertices[index]);
            index = apart.vertexCount() - 1;
        }
        apart.faces.push_back(face);
    }
    Picture pictures[2];
    for (Object* mesh : {&hill, &apart}) {
        resetScene(theScene);
        theScene.dayLightColor = {};
        computeObjectNormals(*mesh);
        addWorldObject(theScene, exteriorAt(std::move(*mesh), {}));
        addCrate({0, -1, 0}, 0.2f).text = "INIT:LIGHT CENTER 1 1 1\nINIT:NO SHADOW";
        light();
        pictures[mesh == &apart] = shoot({0, -7, -7}, {});
    }
    EXPECT_GT(countDifferent(pictures[0], Picture(pictures[0].size()), 60), 5000);
    EXPECT_LT(countDifferent(pictures[0], pictures[1], 20), 100);
}

// The slope grows from 11 to 48 degrees.
TEST_F(LitStage, ACarriedLightIsOneSpotOnAHillThatGrowsSteeper) {
    constexpr int side = 64;
    Bytes spot(4 * side * side, 0);
    for (int i = 0; i < side * side; ++i)
        if (std::hypot(i % side - side / 2, i / side - side / 2) < side / 4)
            std::fill_n(&spot[4 * i], 4, 255);
    createTextureFromPixels(device, alphaTexture, textureSlots::bumpFalloff, side, side,
                            {spot, side, side});
    for (const float uphill : {-1.0f, 1.0f}) {
        resetScene(theScene);
        theScene.dayLightColor = {};
        Object hill = *buildGridMesh(24, 24, 6);
        const auto heightAt = [&](float x) { return 0.65f * x * uphill + 0.019f * x * x; };
        for (Vertex& vertex : hill.vertices)
            vertex.localPosition.y = -heightAt(vertex.localPosition.x);
        computeObjectNormals(hill);
        hill.attribute = kindExterior;
        addWorldObject(theScene, std::move(hill));
        SceneObject& lantern = addCrate({0, -1.5f, -8}, 0.2f);
        lantern.text = "INIT:LIGHT CENTER 0 1 0\nINIT:NO SHADOW";
        light();
        const Vec3 eye{0, -30, -0.1f};
        const Picture lit = shoot(eye, {});
        lantern.visible = false;
        const Picture dark = shoot(eye, {});
        const auto gain = [&](float x, float z) {
            const Vec3 place{x, -heightAt(x), z};
            return colourAt(lit, place).y - colourAt(dark, place).y;
        };
        EXPECT_GT(gain(0.7f * uphill, -8), 60);
        for (float x = -8; x <= 8; x += 0.1f) EXPECT_LT(gain(x, 0), 10) << uphill << ' ' << x;
    }
}

// Wherever the poles of its mesh lie.
TEST_F(LitStage, ACarriedLightFadesAlikeAllAroundABall) {
    truePictures = {textureSlots::bumpFalloff};
    endWorld();
    open();
    spotsFade = true;
    constexpr float radius = 1.2f;
    for (const bool isMapped : {true, false})
        for (const Vec3 from : {Vec3{0, -1, 0}, {0, 0, 1}, {1, -1, 1}, {-0.3f, 0.5f, -1}}) {
            resetScene(theScene);
            theScene.dayLightColor = {};
            Object ball = *buildUvSphereMesh(radius, 32);
            if (!isMapped)
                for (Vertex& vertex : ball.vertices) vertex.uv = {};
            addWorldObject(theScene, exteriorAt(std::move(ball), {}));
            const Vec3 way = normalizeVec3(from);
            addCrate(way * 2.7f, 0.02f).text = "INIT:LIGHT CENTER 1 1 1\nINIT:NO SHADOW";
            light();
            const Picture picture = shoot(way * 5, {});
            const Vec3 aside = normalizeVec3(crossVec3(way, {0.3f, 0.4f, 0.5f}));
            for (const float angle : {0.3f, 0.6f, 0.8f}) {
                std::vector<float> ring;
                for (float turn = 0; turn < 6.2f; turn += 0.1f) {
                    const Vec3 out =
                        aside * std::cos(turn) + crossVec3(way, aside) * std::sin(turn);
                    const Vec3 place = way * std::cos(angle) + out * std::sin(angle);
                    ring.push_back(colourAt(picture, place * radius).x);
                }
                const auto [darkest, brightest] = std::ranges::minmax(ring);
                EXPECT_GT(darkest, 100);
                EXPECT_LT(brightest - darkest, 10) << from.x << ' ' << angle << ' ' << isMapped;
            }
        }
}

// However the texture turns there, and where it is mirrored.
TEST_F(LitStage, ACarriedLightFadesAlikeOnAllFlatFloors) {
    truePictures = {textureSlots::bumpFalloff, textureSlots::bumpVectors};
    endWorld();
    open();
    spotsFade = true;
    std::vector<Object> floors;
    for (const int sides : {8, 20, 48}) {
        floors.push_back(*buildCylinderMesh(0.2f, 3, sides));
        applyCylindricalMapping(floors.back());
    }
    constexpr float middle = 3;
    Object& mirrored = floors.emplace_back(*buildGridMesh(4 * middle, 4 * middle, 2));
    for (Vertex& vertex : mirrored.vertices) {
        vertex.uv = {vertex.localPosition.x, std::abs(vertex.localPosition.z)};
        vertex.localPosition.z += middle;
    }
    std::map<float, std::vector<float>> rings;
    for (Object& floor : floors) {
        resetScene(theScene);
        theScene.dayLightColor = {};
        computeObjectNormals(floor);
        const Vec3 foot{0.5f, -std::abs(floor.vertices[0].localPosition.y), 0};
        addWorldObject(theScene, exteriorAt(std::move(floor), {}));
        addCrate(foot + Vec3{0, -0.8f, 0}, 0.02f).text = "INIT:LIGHT CENTER 1 1 1\nINIT:NO SHADOW";
        light();
        const Picture picture = shoot(foot + Vec3{0, -5, -1}, foot);
        for (const float radius : {0.4f, 1.0f, 1.6f})
            for (float turn = 0; turn < 6.2f; turn += 0.1f) {
                const Vec3 out{std::cos(turn), 0, std::sin(turn)};
                rings[radius].push_back(colourAt(picture, foot + out * radius).x);
            }
    }
    for (const auto& [radius, ring] : rings) {
        const auto [darkest, brightest] = std::ranges::minmax(ring);
        EXPECT_GT(darkest, 50);
        EXPECT_LT(brightest - darkest, 10) << radius;
    }
}

// Faces that a light does not reach are left out.
TEST_F(LitStage, ManyCarriedLightsAddUpAsIfEachWereDrawnOnAllFaces) {
    truePictures = {textureSlots::bumpFalloff};
    endWorld();
    open();
    std::mt19937 random(1);
    const auto draw = [&](float low, float high) {
        return low + (high - low) * float(random() % 10000) / 10000;
    };
    for (int round = 0; round < 6; ++round) {
        const Vec3 o = places[round % 2];
        resetScene(theScene);
        theScene.dayLightColor = {};
        Object hill = *buildGridMesh(40, 40, 20);
        for (Vertex& vertex : hill.vertices) {
            const auto [x, y, z] = vertex.localPosition;
            vertex.localPosition.y = 3 * std::sin(x / 4) * std::cos(z / 5);
        }
        addWorldObject(theScene, exteriorAt(std::move(hill), o)).rotation.y = draw(0, 360);
        addWorldObject(theScene, exteriorAt(*buildUvSphereMesh(3, 12), o + Vec3{4, -3, 2}));
        SceneObject& pane = addBox(theScene, kindExterior, o + Vec3{-4, -3, 2}, {4, 4, 1});
        paint(pane, 1, {200, 200, 200, 128});
        for (Face& face : pane.faces) face.selectMark = 1;
        for (int i = 0; i < 20; ++i)
            addCrate(o + Vec3{draw(-15, 15), draw(-7, -1), draw(-15, 15)}, 0.5f).text =
                "INIT:LIGHT CENTER 0.9 0.6 0.3";
        light();
        const Vec3 eye = o + Vec3{draw(-9, 9), -12, -14};
        Picture pictures[2];
        for (const bool leavesOut : {false, true}) {
            spotsFade = leavesOut;
            pictures[leavesOut] = shoot(eye, o);
        }
        EXPECT_GT(countDifferent(pictures[0], Picture(pictures[0].size()), 60), 2000) << round;
        EXPECT_EQ(countDifferent(pictures[0], pictures[1], 0), 0) << round;
    }
}

TEST_F(LitStage, ACarriedLightReachesTheFarWall) {
    addWorldObject(theScene, buildTexturedBoxMesh(16, 6, 40)).position = {0, -3, 0};
    addBox(theScene, kindPlain, {0, -3, 15.5f}, {10, 5, 1});
    SceneObject& lantern = addCrate({0, -2, 0}, 0.2f);
    lantern.text = "INIT:LIGHT TOP 0 1 0\nINIT:NO SHADOW";
    light();
    const Vec3 eye{0, -4, 5}, wall{0, -2, 15};
    const Picture lit = shoot(eye, wall);
    lantern.visible = false;
    EXPECT_GT(colourAt(lit, wall).y, colourAt(shoot(eye, wall), wall).y + 10);
}

TEST_F(LitStage, AProjectorLightsItsConeAndNothingInTheAir) {
    for (const Vec3 o : places) {
        resetScene(theScene);
        addWorldObject(theScene, groundOf(20, o));
        addBox(theScene, kindExterior, o + Vec3{1.5f, -0.25f, -1}, {0.5f, 0.5f, 0.5f});
        // Its light is 4 above the ground, and the picture there 4 wide.
        SceneObject& slide = addWorldObject(theScene, groundOf(1, o + Vec3{0, -3, 0}));
        slide.attribute = kindProjector;
        paint(slide, 1, {255, 128, 128, 255});
        light();
        for (const Vec3 eye : {Vec3{0, -9, -0.01f}, {-4, -4, 5}}) {
            const Picture lit = shoot(o + eye, o);
            Picture plain;
            std::vector<std::unique_ptr<VertexBufferContainer>> kept;
            for (const auto& object : theScene.worldObjects)
                kept.push_back(std::move(object->litBuffers.projectorOverlay));
            plain = shoot(o + eye, o);
            for (size_t i = 0; i < kept.size(); ++i)
                theScene.worldObjects[i]->litBuffers.projectorOverlay = std::move(kept[i]);

            for (float x = -3.05f; x < 3; x += 0.2f) {
                const Vec3 p = o + Vec3{x, 0, 1};
                const Vec3 with = colourAt(lit, p), without = colourAt(plain, p);
                if (std::abs(std::abs(x) - 2) < 0.1f) continue;
                EXPECT_NEAR(with.x, std::min(255.0f, without.x * (std::abs(x) < 2 ? 2 : 1)), 3)
                    << x;
                EXPECT_NEAR(with.y, without.y, 3);
            }
        }
    }
}

TEST_F(LitStage, TheShadowOfAPlantIsWhereObjectsLoseTheSun) {
    for (const auto& [treeShadows, size, o] :
         {std::tuple{1, 5.0f, places[0]}, {0, 5.0f, places[0]}, {1, 10.0f, places[1]}}) {
        resetScene(theScene);
        theScene.treeShadows = treeShadows;
        addWorldObject(theScene, groundOf(100, o));
        Vegetal& plant = theScene.vegetals.emplace_back();
        plant.params.size = size;
        plant.position = o;
        ASSERT_TRUE(buildVegetal(plant, false).ok());
        light();

        const Vec3 middle = o + Vec3{1.2f, 0, -1.3f} * size;
        const Vegetal grown = plant;
        plant.full = plant.sparse = nullptr; // it would hide its shadow
        const Picture picture = shoot(middle + Vec3{0, -6 * size, -0.1f}, middle);
        plant = grown;
        int dark = 0, wrong = 0;
        for (int i = 0; i < 1600; ++i) {
            const Vec3 p = middle + Vec3{float(i % 40 - 20), 0, float(i / 40 - 20)} * (size / 10);
            const bool isDark = colourAt(picture, p).x < 80;
            dark += isDark;
            wrong += isDark == isPointLit(theScene, p + Vec3{0, -0.01f, 0});
        }
        EXPECT_GT(dark, 100) << size;
        EXPECT_LT(wrong, dark / 8) << size << ' ' << treeShadows;
    }
}

TEST_F(LitStage, ATrunkThatIsAnObjectIsNotInTheShadowOfThePlantThatItWas) {
    addWorldObject(theScene, groundOf(100, {}));
    for (const bool leavesOnly : {false, true, false}) { // the two forms share no map
        Vegetal& plant = theScene.vegetals.emplace_back();
        plant.params.size = 5;
        plant.position = {20 * float(theScene.vegetals.size()), 0, 0};
        plant.leavesOnly = leavesOnly;
        ASSERT_TRUE(buildVegetal(plant, false).ok());
        if (theScene.vegetals.size() > 1) plant.full = theScene.vegetals[0].full;
    }
    light();
    for (const Vegetal& plant : theScene.vegetals)
        EXPECT_EQ(isPointLit(theScene, plant.position + Vec3{0, -0.5f, 0}), plant.leavesOnly);
}

// What lies on a surface, and what is thrown on it, from near and at a slant.
TEST_F(LitStage, ALevelLooksTheSameWhereverItStands) {
    const auto pictures = [&](Vec3 o) {
        resetScene(theScene);
        paint(addWorldObject(theScene, groundOf(60, o)), 1, {120, 120, 120, 255});
        addBox(theScene, kindExterior, o + Vec3{-3, -1, 2}, {2, 2, 2});
        addCrate(o + Vec3{2, -0.5f, 1});
        SceneObject& rug = addCrate(o + Vec3{0, -0.005f, -1}, 0.01f);
        for (Vertex& vertex : rug.vertices)
            vertex.localPosition =
                vertex.localPosition * 300 - Vec3{0, vertex.localPosition.y * 299, 0};
        SceneObject& slide = addWorldObject(theScene, groundOf(1, o + Vec3{0, -3, 3}));
        slide.attribute = kindProjector;
        paint(slide, 2, {255, 128, 128, 255});
        Vegetal& plant = theScene.vegetals.emplace_back();
        plant.params.size = 5;
        plant.position = o + Vec3{4, 0, 4};
        EXPECT_TRUE(buildVegetal(plant, false).ok());
        light();
        std::vector<Picture> taken;
        for (const Vec3 eye : {Vec3{0, -1.5f, -8}, {-9, -6, -4}, {14, -3, 1}})
            taken.push_back(shoot(o + eye, o));
        return taken;
    };
    const auto atOrigin = pictures({});
    for (const Vec3 o : {Vec3{300, 0, 210}, {-2000, 0, 1400}}) {
        const auto away = pictures(o);
        for (size_t i = 0; i < away.size(); ++i)
            EXPECT_LT(countDifferent(away[i], atOrigin[i], 20), 60) << o.x << ", picture " << i;
    }
}

SceneObject& addFigure(Vec3 position) {
    SceneObject& figure = addBox(theScene, kindExterior, position, {1, 2, 1});
    figure.skeleton.emplace().bones.emplace_back();
    figure.skeleton->converted = true;
    return figure;
}

TEST_F(LitStage, TheLightOfARoomReachesTheDarkSideOfAFigure) {
    addBox(theScene, kindInterior, {0, -3, 0}, {10, 6, 10});
    addLamp(theScene, {4, -3, 0});
    addFigure({0, -2, 0});
    light();
    const auto seenFrom = [&](float side) {
        return colourAt(shoot({4 * side, -2, 0.1f}, {0, -2, 0}), {0.5f * side, -2, 0}).x;
    };
    const float bright = seenFrom(1), dark = seenFrom(-1), ambient = 255 * theScene.ambientColor[0];
    EXPECT_GT(dark, 1.5f * ambient);
    EXPECT_LT(dark, bright / 2);
}

TEST_F(LitStage, ALampBeyondTheWallShinesOnNothingInTheRoom) {
    for (const bool isFigure : {false, true}) {
        float shade[2];
        for (const bool hasNeighbour : {false, true}) {
            resetScene(theScene);
            addBox(theScene, kindInterior, {0, -3, 0}, {10, 6, 10});
            if (hasNeighbour) addLamp(theScene, {-8, -3, 0});
            addLamp(theScene, {4, -3, 0});
            isFigure ? addFigure({0, -2, 0}) : addCrate({0, -2, 0});
            light();
            const float side = isFigure ? 1 : -1;
            shade[hasNeighbour] =
                colourAt(shoot({4 * side, -2, 0.1f}, {0, -2, 0}), {0.5f * side, -2, 0}).x;
        }
        EXPECT_GE(shade[true], shade[false]);
        // Figures take the little that the walls throw back of it.
        EXPECT_TRUE(isFigure || shade[true] == shade[false]);
    }
}

TEST_F(LitStage, AFigureInARoomWithoutALampStandsInNoSun) {
    for (const float side : {1, -1}) { // two rooms with no wall between them
        SceneObject& room =
            addBox(theScene, kindInterior, {0, -3, side > 0 ? 0.f : 10.f}, {10, 6, 10});
        std::erase_if(room.faces, [&](const Face& face) {
            return side * room.corner(face, 0).localPosition.z > 0 &&
                   std::abs(face.normal.z) > 0.5f;
        });
    }
    theScene.dayLightDirection = normalizeVec3({0, 0.2f, -1});
    addFigure({0, -2, 0});
    light();
    const Picture picture = shoot({2, -5, 2}, {0, -2, 0});
    for (const Vec3 place : {Vec3{0.5f, -2, 0}, {0, -3, 0}, {0, -2, 0.5f}})
        EXPECT_LT(colourAt(picture, place).x, 260 * theScene.ambientColor[0]) << place.y;
}

TEST_F(LitStage, UnderWaterItIsBlackWhereNoneOfManyLampsShines) {
    addBox(theScene, kindInterior, {0, -2, 0}, {16, 4, 8}).name = "UNDERWATER";
    addBox(theScene, kindPlain, {0, -2, 0}, {0.3f, 3.98f, 7.98f}); // no light passes it
    for (const float x : {-6, -5, -4, 5}) addLamp(theScene, {x, -3, 0}, {1, 0, 0}, 1, 3.1f);
    light();
    EXPECT_EQ(colourAt(shoot({4, -2, -2}, {1.5f, -2, 4}), {1.5f, -2, 4}), Vec3());
}

TEST_F(LitStage, WallsThrowTheirLightOnTheDarkSideOfACrateAndBurnNothingOut) {
    addBox(theScene, kindInterior, {0, -2, 0}, {12, 4, 8});
    addLamp(theScene, {-4, -3, 0});
    addCrate({0, -0.5f, 0});
    const Vec3 side{0.5f, -0.5f, 0};
    const auto brightness = [&] {
        light();
        return colourAt(shoot({3, -1, -0.5f}, side), side).x;
    };
    EXPECT_GT(brightness(), 300 * theScene.ambientColor[0]);
    for (const float z : {-1, 1}) addLamp(theScene, {-1.5f, -1, z});
    EXPECT_LT(brightness(), 255 * (0.26f + theScene.ambientColor[0]));
}

TEST_F(LitStage, AFigureInACourtStandsInTheSunBesideTheRoof) {
    SceneObject& court = addBox(theScene, kindInterior, {0, -3, 0}, {12, 6, 12});
    std::erase_if(court.faces, [&](const Face& face) {
        return court.corner(face, 0).localPosition.y < 0 && std::abs(face.normal.y) > 0.5f;
    });
    addBox(theScene, kindExterior, {4, -8, 0}, {6, 1, 16});
    addBox(theScene, kindExterior, {0, 0.5f, 16}, {12, 1, 20}); // the ground before it
    theScene.dayLightDirection = {0, 1, 0};
    for (const float x : {-3, 3}) addFigure({x, -1.5f, 0});
    light();
    const Picture picture = shoot({0, -5, -5.5f}, {0, -2.5f, 0});
    const float ambient = 260 * theScene.ambientColor[0];
    EXPECT_GT(colourAt(picture, {-3, -2.5f, 0}).x, 2 * ambient);
    EXPECT_LT(colourAt(picture, {3, -2.5f, 0}).x, ambient);
}

TEST_F(LitStage, AFigureIsSeenBehindGlassAndInMirrors) {
    for (const WorldKind kind : {kindInterior, kindExterior}) {
        resetScene(theScene);
        SceneObject& mirror = kind == kindInterior ? addBox(theScene, kind, {0, -4, 0}, {12, 8, 12})
                                                   : addBox(theScene, kind, {0, 1, 0}, {30, 2, 30});
        polish(mirror, 0);
        SceneObject& figure = addFigure({0, -2, 0});
        addCrate({0, -2, -1.5f}, 1.6f, kindGlass);
        addLamp(theScene, {1, -6, -4});
        light();
        const Vec3 eye{0, -2.5f, -5.5f};
        const Picture with = shoot(eye, {});
        figure.visible = false;
        const Picture without = shoot(eye, {});
        for (const Vec3 place : {Vec3{0, -2, 0}, {0.2f, 2, -0.5f}})
            EXPECT_GT(lengthVec3(colourAt(with, place) - colourAt(without, place)), 15)
                << kind << ' ' << place.y;
    }
}

TEST_F(LitStage, LoosePivotsAndAnUnboundSkeletonHideNoObject) {
    for (const bool hasSkeleton : {false, true}) {
        resetScene(theScene);
        SceneObject& box = addBox(theScene, kindExterior, {}, {2, 2, 2});
        if (hasSkeleton)
            box.skeleton.emplace().bones.emplace_back();
        else
            box.boneNodes.emplace_back();
        light();
        EXPECT_GT(colourAt(shoot({-2, -3, -4}, {}), {0, -1, 0}).x, 30) << hasSkeleton;
    }
}

TEST_F(LitStage, TheShadowOfAPlantHasItsSizeAndLiesOnlyBehindIt) {
    const auto landed = [](Vec3 p) { return Vec3{p.x - p.y, 0, p.z}; };
    for (const bool wholePlant : {true, false}) {
        resetScene(theScene);
        theScene.treeShadows = wholePlant;
        theScene.dayLightDirection = normalizeVec3({1, 1, 0});
        addWorldObject(theScene, groundOf(100, {}));
        addBox(theScene, kindExterior, {-8, -3, 0}, {1, 6, 12}); // between the plant and the sun
        Vegetal& plant = theScene.vegetals.emplace_back();
        plant.params.size = 3;
        plant.position = {3, 0, 0};
        ASSERT_TRUE(buildVegetal(plant, false).ok());
        const Vec3 first = landed(plant.full->levels.back().vertices[0].localPosition);
        Box expected{first, first};
        for (const Vertex& vertex : plant.full->levels.back().vertices)
            expected.include(landed(vertex.localPosition));
        light();

        const Vec3 middle = plant.position + centreOf(expected);
        const Picture fromAbove = shoot(middle + Vec3{0, -40, -0.1f}, middle);
        std::optional<Box> dark;
        Vec3 shade;
        for (float x = -15; x < 15; x += 0.2f)
            for (float z = -12; z < 12; z += 0.2f) {
                const Vec3 p = middle + Vec3{x, 0, z};
                if (colourAt(fromAbove, p).x > 80 || p.x < plant.position.x + 2) continue;
                if (!dark) dark = {p, p};
                dark->include(shade = p);
            }
        ASSERT_TRUE(dark);
        EXPECT_NEAR(dark->high.x, plant.position.x + expected.high.x, 0.6f) << wholePlant;
        EXPECT_NEAR(dark->low.z, expected.low.z, 0.6f) << wholePlant;
        EXPECT_NEAR(dark->high.z, expected.high.z, 0.6f) << wholePlant;

        const Picture sunnySide = shoot({-25, -8, 0.1f}, {-8.5f, -3, 0});
        for (float y = -5.5f; y < 0; y += 0.25f)
            for (float z = -5.5f; z < 6; z += 0.25f)
                ASSERT_GT(colourAt(sunnySide, {-8.5f, y, z}).x, 100) << y << ' ' << z;

        theScene.vegetals.clear();
        EXPECT_GT(colourAt(shoot(middle + Vec3{0, -40, -0.1f}, middle), shade).x, 100) << "deleted";
    }
}

} // namespace
} // namespace korvane
