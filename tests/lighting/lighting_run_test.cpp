#include "lighting/lighting_run.h"

#include "../scene/scene_test.h"
#include "core/light.h"
#include "core/matrix_builders.h"
#include "core/normals.h"
#include "core/triangle.h"
#include "levels.h"
#include "lighting/day_light.h"
#include "lighting/light_slots.h"
#include "lighting/lighting_tasks.h"
#include "lighting/links.h"
#include "lighting/lit_scene.h"
#include "lighting/vegetal_mask.h"
#include "modelling/shadow_split.h"
#include "modelling/surface_pieces.h"

namespace korvane {
namespace {

using Lighting = SceneTest;

void light(LightingOptions options = {}) {
    const auto failures = lightScene(theScene, std::move(options));
    ASSERT_TRUE(failures) << failures.reason();
    EXPECT_TRUE(failures->empty());
}

// The texel that the part of an object shows nearest to a point on it.
Vec3 shownAt(int object, Vec3 point, uint32_t Face::*entryOf = &Face::lightmap) {
    const Object& part = *theScene.worldObjects[object]->part;
    for (const Face& face : part.faces) {
        const TriangleCorners corners = cornersOfFace(part, face);
        const CornerWeights weights = weightsInTriangle(corners, point);
        if (*std::min_element(weights.begin(), weights.end()) < -1e-5f ||
            lengthVec3(mixCorners(weights, corners) - point) > 0.01f)
            continue;
        const Vec2 uv = mixCorners(weights, std::array{part.corner(face, 0).lightmapUv,
                                                       part.corner(face, 1).lightmapUv,
                                                       part.corner(face, 2).lightmapUv});
        const LightmapAtlas& atlas = theRenderDevice.lightmapAtlas;
        const int side = atlas.lightmapEntries[face.*entryOf].side;
        const Bytes texels = lightmapEntryPixelsRGBA(atlas, int(face.*entryOf));
        const uint8_t* texel = &texels[4 * (int(uv.y * side) * side + int(uv.x * side))];
        return {float(texel[0]), float(texel[1]), float(texel[2])};
    }
    ADD_FAILURE() << "no face at " << point.x << ' ' << point.y << ' ' << point.z;
    return {};
}

void expectColour(Vec3 shown, Vec3 expected) {
    for (int k = 0; k < 3; ++k) EXPECT_NEAR(shown[k], expected[k], 1.5) << "channel " << k;
}

const Vec3 ambient = Vec3{0.07f, 0.05f, 0.15f} * 255;
Vec3 sunOnGround() { return Vec3{1, 1, 0.9f} * (255 * theScene.dayLightDirection.y); }

void writeMesh(BlockStream& out, const Object& mesh) {
    for (const Vertex& vertex : mesh.vertices) {
        const auto [x, y, z] = vertex.localPosition;
        for (const float value :
             {x, y, z, vertex.uv.x, vertex.uv.y, vertex.lightmapUv.x, vertex.lightmapUv.y})
            writeBlockStreamF32(out, value);
    }
    for (const Face& face : mesh.faces)
        for (const uint32_t value :
             {face.indices[0], face.indices[1], face.indices[2], face.tag, face.lightmap,
              face.lightmapCell, uint32_t(face.texture), uint32_t(face.texture2),
              uint32_t(face.selectMark), uint32_t(face.group)})
            writeBlockStreamU32(out, value);
}

Bytes lightingBytes() {
    BlockStream out;
    for (const auto& object : theScene.worldObjects)
        if (object->part) writeMesh(out, *object->part);
    const LightmapAtlas& atlas = theRenderDevice.lightmapAtlas;
    for (size_t entry = 0; entry < atlas.lightmapEntries.size(); ++entry)
        writeBlockStreamBytes(out, lightmapEntryPixelsRGBA(atlas, int(entry)));
    return out.bytes;
}

Bytes meshBytes() {
    BlockStream out;
    for (const ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects}) {
        for (const auto& object : *list) {
            writeMesh(out, *object);
            writeBlockStreamU32(out, object->frameCount());
        }
    }
    return out.bytes;
}

void addSmallLevel() {
    addRooms(theScene, 3, 2);
    std::mt19937 random(1);
    for (Object& object : clutterAround({100, 0, 0}, random, 4))
        addWorldObject(theScene, std::move(object));
    addLamp(theScene, {100, -4, 0});
}

TEST_F(Lighting, ALampAndTheSunLightAsTheFormulasSayWithBothMethods) {
    for (const float x : {0.0f, 1000.0f}) {
        for (const bool inLightmap : {false, true}) {
            SCOPED_TRACE(testing::Message() << x << ' ' << inLightmap);
            resetScene(theScene);
            theScene.shadowsInLightmap = inLightmap;
            // Texels lie 2 apart, from -15 on.
            addBox(theScene, kindInterior, {x, -5, 0}, {30, 10, 30});
            addBox(theScene, kindInterior, {x + 30, -5, 0}, {30, 10, 30});
            addBox(theScene, kindPlain, {x - 2, -1, 1}, {0.5f, 2, 6});
            addLamp(theScene, {x + 1, -3, 1}, {0.5f, 0.5f, 0.5f});
            addLamp(theScene, {x + 12, -4, 13}, {1, 0, 0}, 0.5f);
            addLamp(theScene, {x + 31, -2, 1}, {0, 0.5f, 0}, 0.5f, 3);
            addWorldObject(theScene, groundOf(30, {x, 0, 200}));
            addBox(theScene, kindExterior, {x, -2, 200}, {6, 4, 6});
            light();
            const SceneObject& room = *theScene.worldObjects[0];
            EXPECT_EQ(room.part->faceCount() == room.faceCount(), inLightmap) << "cut in vain";

            expectColour(shownAt(0, {x + 1, 0, 1}), ambient + Vec3{1, 1, 1} * (127.5f / 1.2f));
            expectColour(shownAt(0, {x - 5, 0, 1}), ambient);
            // The wall that the next room shares, from both sides.
            expectColour(shownAt(0, {x + 15, -4, 13}), ambient + Vec3{255 / 1.5f, 0, 0});
            expectColour(shownAt(1, {x + 15, -4, 13}), ambient);
            // Its range ends within the room.
            expectColour(shownAt(1, {x + 31, 0, 1}), ambient + Vec3{0, 127.5f, 0});
            expectColour(shownAt(1, {x + 37, 0, 1}), ambient);
            expectColour(shownAt(3, {x - 9, 0, 209}), ambient + sunOnGround());
            expectColour(shownAt(3, {x + 5, 0, 195}), ambient);
        }
    }
}

TEST_F(Lighting, EachOfSixLampsThrowsItsOwnShadow) {
    addBox(theScene, kindInterior, {0, -3, 0}, {15, 6, 15});
    addBox(theScene, kindPlain, {0, -3, 0}, {0.2f, 5.9f, 14}); // a wall between three and three
    const auto place = [](bool inTurn) {
        theScene.lights.clear();
        for (int i = 0; i < 6; ++i) {
            Vec3 colour;
            colour[i % 3] = 0.25f;
            addLamp(theScene, {(inTurn ? i % 2 : i / 3) ? -3.5f : 3.5f, -2, 0.5f}, colour);
        }
    };
    // Only the first three cut the mesh; on one side there may be none of them.
    for (const bool inTurn : {true, false}) {
        place(inTurn);
        light();
        for (const float x : {-3.5f, 3.5f})
            expectColour(shownAt(0, {x, 0, 0.5f}), ambient + Vec3{1, 1, 1} * (0.25f * 255 / 0.8f));
    }
}

// Else a floor is black under its own lamp, and the calculation seems to be wrong.
TEST_F(Lighting, TellsOfAnObjectThatIsDarkBesideALampAsItTakesNoMore) {
    for (const auto& [rooms, lampsPerRoom, isSoft, expected] :
         {std::tuple{7, 1, false, std::vector{7}},
          {7, 1, true, std::vector{7}},
          {6, 1, false, {}},    // six suffice
          {5, 2, false, {}}}) { // one for each room, and none is missed
        resetScene(theScene);
        theScene.shadowsInLightmap = isSoft;
        for (int i = 0; i < rooms; ++i) {
            addBox(theScene, kindInterior, {8.0f * float(i), -2, 0}, {8, 4, 8});
            for (int k = 0; k < lampsPerRoom; ++k)
                addLamp(theScene, {8.0f * float(i) + float(k) - 1, -3, 0});
        }
        const float length = 8.0f * float(rooms);
        addBox(theScene, kindPlain, {length / 2 - 4, -0.1f, 0}, {length - 1, 0.2f, 3});
        LightingRun run(theScene);
        ASSERT_TRUE(run.install(theScene));
        EXPECT_EQ(run.objectsShortOfLights(), expected) << rooms << ' ' << lampsPerRoom << isSoft;
    }
}

TEST_F(Lighting, ANewAmbientColourReachesTheLitFacesOfARoom) {
    addBox(theScene, kindInterior, {0, -3, 0}, {15, 6, 15});
    addLamp(theScene, {3.5f, -2, 0.5f}, {0.25f, 0, 0});
    theScene.ambientColor = {0.2f, 0.4f, 0.6f, 1};
    light();
    expectColour(shownAt(0, {3.5f, 0, 0.5f}), Vec3{0.2f + 0.25f / 0.8f, 0.4f, 0.6f} * 255);
}

TEST_F(Lighting, SettingsOfTheSceneWeakenAndLeaveOutLamps) {
    addBox(theScene, kindInterior, {0, -3, 0}, {15, 6, 15});
    addLamp(theScene, {3.5f, -2, 0.5f}, {0.25f, 0, 0});
    addLamp(theScene, {-3.5f, -2, 0.5f}, {0, 0.25f, 0});
    theScene.lightAttenuationFactor = 2;
    light();
    const float below = 0.25f * 255 / (2 * 0.8f);
    EXPECT_NEAR(shownAt(0, {3.5f, 0, 0.5f}).x, ambient.x + below, 1.5f);
    EXPECT_NEAR(shownAt(0, {-3.5f, 0, 0.5f}).y, ambient.y + below, 1.5f);
    theScene.singleLightSlot = true;
    light();
    EXPECT_NEAR(shownAt(0, {3.5f, 0, 0.5f}).x, ambient.x + below, 1.5f);
    EXPECT_NEAR(shownAt(0, {-3.5f, 0, 0.5f}).y, ambient.y, 1.5f);
}

TEST_F(Lighting, SmallPatchesCanKeepWholeLightmaps) {
    const auto sidesUnder = [](LightmapDownsampling policy) {
        theScene.lightmapDownsampling = policy;
        light();
        std::vector<int> sides;
        for (const auto& object : theScene.worldObjects) {
            const std::vector<Face>& faces = object->part->faces;
            const auto lit = std::ranges::find_if(faces, [](const Face& f) { return f.lightmap; });
            sides.push_back(theRenderDevice.lightmapAtlas.lightmapEntries[lit->lightmap].side);
        }
        return sides;
    };
    addBox(theScene, kindInterior, {}, {2, 2, 2});
    addLamp(theScene, {});
    addBox(theScene, kindExterior, {50, 0, 0}, {2, 2, 2});
    EXPECT_EQ(sidesUnder(LightmapDownsampling::all), (std::vector{4, 4}));
    EXPECT_EQ(sidesUnder(LightmapDownsampling::notOfExteriors), (std::vector{4, 16}));
    EXPECT_EQ(sidesUnder(LightmapDownsampling::none), (std::vector{16, 16}));
}

TEST_F(Lighting, LightmapsCanHoldTheShadowsOfPlants) {
    theScene.dayLightDirection = {0, 1, 0};
    addWorldObject(theScene, groundOf(30, {0, 0, 0})).rotation = {0, 90, 0};
    Vegetal& plant = theScene.vegetals.emplace_back();
    ASSERT_TRUE(buildVegetal(plant, false).ok());
    const Box bounds = computeVegetalBounds(plant);
    const auto countShaded = [&] {
        light();
        int shaded = 0;
        for (float x = -14; x <= 14; x += 2)
            for (float z = -14; z <= 14; z += 2) {
                const bool isShaded = shownAt(0, {x, 0, z}).x < 250;
                const bool isUnderPlant = bounds.grown(2).holds({{x, -1, z}, {x, -1, z}});
                EXPECT_TRUE(isUnderPlant || !isShaded) << x << ' ' << z;
                shaded += isShaded;
            }
        return shaded;
    };
    EXPECT_EQ(countShaded(), 0);
    theScene.vegetalShadowsInLightmap = true;
    const int shaded = countShaded();
    EXPECT_GT(shaded, 5);
    const Bytes first = lightingBytes();
    {
        const ThreadLimit limit(1);
        light();
    }
    EXPECT_TRUE(lightingBytes() == first);
    plant.position.x += 60;
    EXPECT_EQ(countShaded(), 0);
}

// Wherever the wall stands between two texels, which are 2.7 apart.
TEST_F(Lighting, ANarrowShadowAtAWallDarkensTheGroundByWhatItCovers) {
    theScene.shadowsInLightmap = true;
    theScene.dayLightDirection = normalizeVec3({1, 5, 0});
    addWorldObject(theScene, groundOf(40, {}));
    SceneObject& house = addBox(theScene, kindExterior, {}, {10, 5, 9});
    SceneObject& slab = addBox(theScene, kindExterior, {}, {8, 0.4f, 8});
    slab.rotation.y = 45;
    const auto darkestBeside = [](const SceneObject& object, Vec2 halfSize) {
        constexpr float beside = 0.1f;
        const Matrix4 place = composePlacement(object).positions;
        float darkest = 255;
        for (const float way : {-0.9f, -0.6f, -0.3f, 0.0f, 0.3f, 0.6f, 0.9f}) {
            Vec3 point = transformPointMatrix4({halfSize.x + beside, 0, way * halfSize.y}, place);
            point.y = 0;
            darkest = std::min(darkest, shownAt(0, point).x);
        }
        return (darkest - ambient.x) / sunOnGround().x;
    };
    for (float x = 0; x < 2.7f; x += 0.3f) {
        house.position = {x, -2.5f, -10};
        slab.position = {x, -0.2f, 10};
        light();
        EXPECT_LT(darkestBeside(house, {5, 4.5f}), 0.7f) << "house at " << x;
        EXPECT_GT(darkestBeside(slab, {4, 4}), 0.7f) << "slab at " << x;
    }
}

TEST_F(Lighting, TheDirectionOfTheLightTurnsWithTheObject) {
    std::vector<Vec3> directions;
    for (const float turn : {0.0f, 90.0f}) {
        resetScene(theScene);
        SceneObject& room = addBox(theScene, kindInterior, {}, {15, 6, 15});
        room.rotation = {0, turn, 0};
        const Matrix4 placement = composePlacement(room).positions;
        addLamp(theScene, transformPointMatrix4({4, 1, 2}, placement));
        light();
        directions.push_back(
            shownAt(0, transformPointMatrix4({0.5f, 3, 0.5f}, placement), &Face::lightmapCell));
    }
    expectColour(directions[1], directions[0]);
    EXPECT_GT(std::abs(directions[0].x - 128) + std::abs(directions[0].y - 128), 50);
}

TextureSlot paneOf(Bytes colour) {
    TextureSlot pane;
    pane.used = true;
    pane.pixels = std::move(colour);
    pane.width = pane.height = 1;
    pane.role = emittanceRole;
    return pane;
}

TEST_F(Lighting, AColouredPaneTintsOnlyTheDayLightThatFallsThroughIt) {
    theScene.shadowsInLightmap = true;
    theScene.dayLightDirection = {0, 1, 0};
    theScene.textureSlots[1] = paneOf({128, 0, 255, 255});
    addWorldObject(theScene, groundOf(30, {0, 5, 0}));
    setAllFacesTexture(addWorldObject(theScene, groundOf(8, {})), 1);
    light();
    expectColour(shownAt(0, {1, 5, 1}), {ambient.x + 128, ambient.y, 255});
    expectColour(shownAt(0, {9, 5, 9}), {255, 255, 255});
    EXPECT_EQ(findFirstBumpTextureFace(theScene, *theScene.worldObjects[0]), -1);
    EXPECT_EQ(findFirstBumpTextureFace(theScene, *theScene.worldObjects[1]), 1);
}

TEST_F(Lighting, APaneInAHouseTintsTheDayLightAndItsShutterKeepsItOut) {
    theScene.shadowsInLightmap = true;
    theScene.dayLightDirection = {0, 1, 0};
    theScene.textureSlots[1] = paneOf({255, 0, 0, 255});
    addWorldObject(theScene, groundOf(30, {0, 5, 0}));
    const auto addPair = [](WorldKind kind, Object one, Object other) -> Object& {
        appendMesh(one, other);
        other.attribute = kind;
        return addWorldObject(theScene, std::move(other));
    };
    addPair(kindExterior, boxBetween({-9, -1, -10}, {-2, 1, 10}),
            boxBetween({2, -1, -10}, {9, 1, 10})); // a roof with a gap
    Object pane = boxBetween({-2, -0.6f, -10}, {2, -0.4f, 0});
    setAllFacesTexture(pane, 1);
    addPair(kindPlain, boxBetween({-2, -0.6f, 0}, {2, -0.4f, 10}), std::move(pane));
    light();
    expectColour(shownAt(0, {0, 5, -5}), {255, ambient.y, ambient.z});
    expectColour(shownAt(0, {0, 5, 5}), ambient);
}

TEST_F(Lighting, OneCoreGivesTheBytesOfAllAndTheMeshesStayAsTheyWere) {
    addSmallLevel();
    SceneObject& morphing = *theScene.worldObjects[2];
    morphing.morphFrames.push_back({"a", std::vector<MorphVertex>(morphing.vertices.size())});
    Object glass = cubeMesh();
    glass.attribute = kindGlass;
    glass.name = "TAG";
    glass.faces[0].selectMark = 1;
    ASSERT_TRUE(appendObject(theScene.addedObjects, std::move(glass)));
    const Bytes meshes = meshBytes();
    precision = highPrecisionEpsilons;

    for (const bool inLightmap : {false, true}) {
        theScene.shadowsInLightmap = inLightmap;
        std::vector<Bytes> results;
        for (const int threads : {1, 8}) {
            const ThreadLimit limit(threads);
            light();
            results.push_back(lightingBytes());
        }
        EXPECT_TRUE(results[0] == results[1]);
    }
    EXPECT_TRUE(meshBytes() == meshes);
    EXPECT_EQ(precision.weldEpsilon, highPrecisionEpsilons.weldEpsilon);
    EXPECT_FALSE(morphing.part);
    EXPECT_TRUE(theScene.worldObjects[0]->litBuffers.render);
    EXPECT_TRUE(theScene.addedObjects[0]->litBuffers.main->effect);
}

// Their pictures may still be loaded.
TEST_F(Lighting, AddedObjectsKeepTheNumbersOfTexturesThatAreNotThere) {
    Object crate = cubeMesh();
    crate.faces[0].texture = 200;
    crate.faces[1].texture = -1;
    crate.faces[2].texture = 77;
    ASSERT_TRUE(appendObject(theScene.addedObjects, std::move(crate)));
    light();
    const SceneObject& lit = *theScene.addedObjects[0];
    EXPECT_EQ(lit.faces[0].texture, 200);
    EXPECT_EQ(lit.faces[1].texture, -1);
    EXPECT_EQ(lit.faces[2].texture, 77);
    for (const ContainerPart& part : lit.litBuffers.main->parts) EXPECT_EQ(part.texture, 0);
}

TEST_F(Lighting, AnAbortLeavesTheOldLighting) {
    addSmallLevel();
    light();
    const Bytes before = lightingBytes();
    theScene.lights[0].position.x += 1;
    for (const StepCount LightingProgress::*stage :
         {&LightingProgress::lights, &LightingProgress::lightmaps, &LightingProgress::objects}) {
        for (const std::optional<int> single : {std::optional<int>(), std::optional(0)}) {
            const LightingRun run(theScene, {.singleObject = single});
            while ((run.progress().*stage).done == 0) run.waitFor(std::chrono::milliseconds(1));
        }
    }
    EXPECT_TRUE(lightingBytes() == before);
    EXPECT_TRUE(theScene.lightingComputed);
}

TEST_F(Lighting, ASingleObjectIsLitIntoItsOldEntries) {
    addRooms(theScene, 2, 1);
    for (const float x : {-2, 0, 2}) addLamp(theScene, {x, -3, -2}, {0, 0.01f, 0}); // four in all
    light();
    const size_t entries = theRenderDevice.lightmapAtlas.lightmapEntries.size();
    const Vec3 floor{-2, 0, -2}, pillar{1, -3, 2};
    const Vec3 onPillar = shownAt(1, pillar);
    theScene.lights[0].colour = {0, 1, 0};
    light({.singleObject = 0});
    EXPECT_EQ(theRenderDevice.lightmapAtlas.lightmapEntries.size(), entries);
    EXPECT_NEAR(shownAt(0, floor).x, ambient.x, 1);
    EXPECT_GT(shownAt(0, floor).y, 100);
    EXPECT_EQ(shownAt(1, pillar), onPillar);

    for (Vertex& vertex : theScene.worldObjects[0]->vertices) vertex.localPosition.x *= 0.5f;
    light({.singleObject = 0});
    EXPECT_GT(shownAt(0, {0, 0, -2}).y, 100);
    EXPECT_EQ(shownAt(1, pillar), onPillar);
}

TEST_F(Lighting, DisplacementMappingKeepsTheLayersAndCanBeTakenBack) {
    addWorldObject(theScene, groundOf(30, {}));
    addBox(theScene, kindExterior, {0, -2, 0}, {6, 4, 6});
    light();
    const Bytes plain = lightingBytes();
    const size_t faces = theScene.worldObjects[0]->part->faces.size();
    setDisplacementMapping(theScene, true);
    const Object& part = *theScene.worldObjects[0]->part;
    EXPECT_GT(part.faces.size(), 10 * faces);
    for (const Face& face : part.faces) ASSERT_EQ(face.tag == 0, face.lightmap == 0);
    EXPECT_TRUE(theScene.worldObjects[0]->litBuffers.render->flags & withHandedness);
    setDisplacementMapping(theScene, false);
    EXPECT_TRUE(lightingBytes() == plain);
}

TEST_F(Lighting, OddScenesAreLitOrToldAbout) {
    light(); // nothing at all
    addBox(theScene, kindInterior, {}, {8, 4, 8});
    addBox(theScene, kindPlain, {}, {2, 0, 2});
    addBox(theScene, kindExterior, {}, {});
    addWorldObject(theScene, Object());
    addBox(theScene, kindExterior, {}, {1, 1, 1}).vertices[3].localPosition.y = NAN;
    addBox(theScene, kindPlain, {2, 0, 2}, {1, 1, 1}).faces.resize(5);
    addBox(theScene, kindProjector, {1, 1, 1}, {1, 1, 1});
    addBox(theScene, kindInterior, {INFINITY, 0, 0}, {1, 1, 1});
    addLamp(theScene, {4, 2, 4}, {1, 0, 1}, 0); // in a corner, on a texel
    addLamp(theScene, {NAN, 0, 0});
    addLamp(theScene, {2, 0, 2});
    while (theScene.lightCount() < maxRenderLights) addLamp(theScene, {0, -1, 0});
    ASSERT_TRUE(appendObject(theScene.addedObjects, Object()));
    for (const bool inLightmap : {false, true}) {
        theScene.shadowsInLightmap = inLightmap;
        const auto failures = lightScene(theScene);
        ASSERT_TRUE(failures);
        ASSERT_EQ(failures->size(), 2u);
        EXPECT_EQ((*failures)[0].object, 4);
        EXPECT_EQ((*failures)[1].object, 7);
        EXPECT_GT(shownAt(0, {-1, -2, 0}).y, 100);
    }
}

TEST_F(Lighting, ALampCanThrowShorterShadows) {
    addBox(theScene, kindInterior, {0, -2, 0}, {60, 4, 60});
    addBox(theScene, kindPlain, {10, -2, 0}, {1, 3, 1});
    addLamp(theScene, {0, -2, 0});
    buildWorldObjectLinks(theScene);
    const WorldOccluders occluders = collectWorldOccluders(theScene);
    const auto isLit = [&](float reachScale) {
        const ShadowBspSet shadows = buildPointLightVolume(theScene, occluders, 0, reachScale);
        return isPointLitByShadowBsp(shadows, {15, -2, 0});
    };
    EXPECT_FALSE(isLit(1));
    EXPECT_FALSE(isLit(0.5f));
    EXPECT_TRUE(isLit(0.25f));
}

TEST_F(Lighting, TellsOfAMeshWhoseFacesCoverEachOther) {
    Object spiral; // a fan that goes round more than once
    spiral.attribute = kindExterior;
    spiral.vertices.emplace_back();
    for (uint32_t i = 0; i <= 8; ++i) {
        const float angle = float(i), radius = 8 + 0.4f * angle;
        spiral.vertices.emplace_back().localPosition = {radius * std::cos(angle), 0,
                                                        radius * std::sin(angle)};
        if (i > 0) spiral.faces.push_back({.indices = {0, i, i + 1}});
    }
    computeObjectNormals(spiral);
    SceneObject& ground = addWorldObject(theScene, std::move(spiral));
    addBox(theScene, kindExterior, {-4, -1, 0}, {1, 1, 1});
    const auto failures = lightScene(theScene);
    ASSERT_TRUE(failures);
    ASSERT_EQ(failures->size(), 1u);
    EXPECT_EQ((*failures)[0].object, 0);
    EXPECT_GT(ground.part->faces.size(), ground.faces.size()) << "it has its shadow all the same";
}

TEST_F(Lighting, WhereLightmapsFindNoRoomTheRestIsLitAndTheObjectsAreToldInALine) {
    addBox(theScene, kindInterior, {}, {8, 4, 8});
    addLamp(theScene, {});
    Object sheets; // each of them a flat patch, and wide enough for a whole lightmap
    sheets.attribute = kindExterior;
    for (uint32_t i = 0; i < 2100; ++i) {
        const float x = 10 * float(i);
        for (const Vec3 corner : {Vec3{x, 0, 0}, {x + 8, 0, 0}, {x + 8, 0, 8}})
            sheets.vertices.emplace_back().localPosition = corner;
        sheets.faces.push_back({.indices = {3 * i, 3 * i + 1, 3 * i + 2}});
    }
    sheets.position = {100, 0, 0};
    SceneObject& tooFine = addWorldObject(theScene, std::move(sheets));
    addLamp(theScene, {106, -2, 3}); // it lights them, though not to be seen
    theScene.lightmapSize = lightmapPageSize;
    LightingRun run(theScene);
    auto failures = run.install(theScene);
    ASSERT_TRUE(failures);
    EXPECT_TRUE(run.lampsLeftOut().empty());
    ASSERT_EQ(failures->size(), 1u);
    EXPECT_EQ(failures->front().object, 1);
    EXPECT_TRUE(failures->front().lacksLightmaps);
    EXPECT_EQ(tooFine.part->faces.size(), tooFine.faces.size());
    EXPECT_GT(shownAt(0, {-1, -2, 0}).y, 100);

    for (int object = 2; object < 90; ++object)
        failures->push_back({object, object == 5 ? "Odd." : failures->front().reason, true});
    const auto lines = explainLightingFailures(*failures);
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "1, 2, 3, 4, 6, ", lines[0]);
    EXPECT_LT(lines[0].size(), 200u);
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "Odd. World objects: 5.", lines[1]);
}

TEST_F(Lighting, AnOpenedSceneTellsEachStageOfItsWay) {
    addBox(theScene, kindInterior, {}, {4, 4, 4});
    addLamp(theScene, {});
    theScene.lightingShown = true;
    const auto stagesOfOpening = [](bool hasLighting) {
        std::string stages, last;
        float reached = 0;
        EXPECT_TRUE(rebuildAfterLoading(theScene, hasLighting, [&](const char* what, float now) {
            EXPECT_GE(now, reached) << what;
            reached = now;
            if (std::exchange(last, what) != what) stages += last + "; ";
        }));
        return stages;
    };
    const std::string end = "ligthing and shadows; bump map void; vertex buffer creations; "
                            "exterior shadow maps processing; ";
    EXPECT_EQ(stagesOfOpening(false), "bounds, links; BSP day light processing; BSP light "
                                      "processing; lightmaps; " +
                                          end);
    EXPECT_EQ(stagesOfOpening(true), "bounds, links; " + end);
}

TEST_F(Lighting, AnOpenedSceneHasTheReliefThatItWasLitWith) {
    theScene.displacementMapping = true;
    for (const bool inLightmap : {true, false}) {
        theScene.shadowsInLightmap = inLightmap;
        SceneObject& ground = addWorldObject(theScene, groundOf(30, {}));
        ASSERT_TRUE(lightScene(theScene).ok());
        const size_t faces = ground.part->faces.size();
        ASSERT_TRUE(rebuildAfterLoading(theScene, true).ok());
        EXPECT_EQ(ground.part->faces.size(), faces) << inLightmap;
    }
}

TEST_F(Lighting, APointKnowsTheShadowsOfHousesAndPlants) {
    addWorldObject(theScene, groundOf(100, {}));
    const Vec3 sun = theScene.dayLightDirection;
    Vegetal& plant = theScene.vegetals.emplace_back();
    ASSERT_TRUE(buildVegetal(plant, false).ok());
    plant.position = {30, 0, 30};
    plant.shadowMapSize = 2;
    plant.shadowMap = {255, 0, 255, 0}; // the left half
    const Matrix4 fromMap = inverseMatrix4(toVegetalShadowMap(theScene, plant)).value();
    const auto at = [&](Vec3 onMap) {
        return isPointLit(theScene, plant.position + transformPointMatrix4(onMap, fromMap));
    };
    EXPECT_FALSE(at({0.3f, 0.5f, 1}));
    EXPECT_FALSE(at({0.1f, 0.1f, 4}));
    EXPECT_TRUE(at({0.6f, 0.5f, 1}));
    EXPECT_TRUE(at({-0.1f, 0.5f, 1}));
    EXPECT_TRUE(at({0.3f, 0.5f, -1})) << "before the plant";

    SceneObject& house = addBox(theScene, kindExterior, {0, -2, 0}, {4, 4, 4});
    light();
    EXPECT_FALSE(isPointLit(theScene, Vec3{0, -2, 0} + sun * 3.5f));
    EXPECT_TRUE(isPointLit(theScene, Vec3{0, -2, 0} - sun * 5));

    house.morphFrames.emplace_back().vertices.resize(house.vertices.size());
    light();
    EXPECT_TRUE(isPointLit(theScene, Vec3{0, -2, 0} + sun * 3.5f)) << "only its clones are shown";
}

// Answers the task with the object as it came, lit by all its lights.
Bytes answerTo(
    const Bytes& task, bool isPacked, const std::function<void(Bytes&)>& damage = [](Bytes&) {}) {
    BlockStreamReader in{task};
    EXPECT_EQ(readBlockStreamU32(in), 0xFFFFFFFFu);
    EXPECT_EQ(readBlockStreamU32(in), task.size() - 8);
    BlockStream record, envelope;
    writeBlockStreamU32(record, readBlockStreamU32(in));
    uint16_t tag = 0;
    for (int slot = 0; slot < 3; ++slot) {
        if (readBlockStreamU32(in) == 0xFFFFFFFF) continue;
        readBlockStreamBytes(in, 16);
        tag |= 1 << slot;
    }
    const uint32_t vertices = readBlockStreamU32(in), faces = readBlockStreamU32(in);
    writeBlockStreamU32(record, vertices);
    writeBlockStreamU32(record, faces);
    writeBlockStreamBytes(record, readBlockStreamBytes(in, 24));
    readBlockStreamBytes(in, 8);
    writeBlockStreamBytes(record, readBlockStreamBytes(in, 28 * vertices));
    for (uint32_t face = 0; face < faces; ++face) {
        writeBlockStreamBytes(record, readBlockStreamBytes(in, 22).first(20));
        writeBlockStreamU16(record, tag);
    }
    EXPECT_TRUE(!in.failed && in.left() == 0);
    damage(record.bytes);
    if (isPacked) {
        writePackedBlock(envelope, record.bytes);
    } else {
        writeBlockStreamU32(envelope, 0xFFFFFFFF);
        writeBlockStreamU32(envelope, record.size());
        writeBlockStreamBytes(envelope, record.bytes);
    }
    return envelope.bytes;
}

TEST_F(Lighting, ASoundResultFromElsewhereIsTakenAndTheRestRunsHere) {
    addWorldObject(theScene, groundOf(30, {}));
    addBox(theScene, kindExterior, {0, 4, 0}, {6, 4, 6}); // under the ground
    addLamp(theScene, {8, -2, 0});
    for (const bool isPacked : {false, true}) {
        light({.sharing = [&](const SplitTasks& jobs) {
            ASSERT_EQ(jobs.objects[0].lights, (std::vector{-666, 0}));
            const Bytes sun = *jobs.createBspLightTask(-666);
            BlockStreamReader packed{sun};
            const Bytes record = *unpackObjectBlock(packed);
            EXPECT_EQ(Bytes(record.begin(), record.begin() + 4), (Bytes{0x66, 0xFD, 0xFF, 0xFF}));

            const Bytes task = *jobs.createWorldObjectTask(0);
            EXPECT_TRUE(jobs.applyAntTaskResult(0, answerTo(task, isPacked)));
        }});
        expectColour(shownAt(0, {-14, 0, -14}), ambient + sunOnGround());
        EXPECT_TRUE(theScene.worldObjects[1]->part);
    }
}

TEST_F(Lighting, ResultsThatWereNotMadeFromTheTaskAreRefused) {
    addWorldObject(theScene, groundOf(30, {}));
    addBox(theScene, kindExterior, {0, 4, 0}, {6, 4, 6}); // under the ground
    light();
    const Bytes local = lightingBytes();

    static constexpr size_t firstVertex = 36, firstFace = firstVertex + 4 * 28;
    struct Damage {
        const char* what;
        size_t at;
        uint8_t value;
    };
    light({.sharing = [&](const SplitTasks& jobs) {
        const Bytes task = *jobs.createWorldObjectTask(0);
        for (const Damage& damage :
             std::vector<Damage>{{"another object", 0, 1},
                                 {"more vertices than bytes", 7, 1},
                                 {"fewer faces than bytes", 8, 1},
                                 {"a vertex far outside", firstVertex + 3, 0x50},
                                 {"a corner past the end", firstFace, 4},
                                 {"a foreign texture", firstFace + 6, 9},
                                 {"a foreign lightmap", firstFace + 8, 16},
                                 {"a ninth layer", firstFace + 20, 8},
                                 {"a shadow that is not there", firstFace + 20, 0}}) {
            const auto change = [&](Bytes& record) { record[damage.at] = damage.value; };
            EXPECT_FALSE(jobs.applyAntTaskResult(0, answerTo(task, false, change))) << damage.what;
        }
        const auto noNumber = [](Bytes& record) {
            std::fill_n(&record[firstVertex + 12], 4, 0xFF);
        };
        const auto otherPicture = [](Bytes& record) { record[firstVertex + 15] = 0x40; };
        const auto otherLight = [](Bytes& record) { record[firstVertex + 23] = 0x40; };
        const auto halfAWallTwice = [](Bytes& record) {
            constexpr size_t size = 22;
            std::copy_n(&record[firstFace], size, &record[firstFace + size]);
        };
        EXPECT_FALSE(jobs.applyAntTaskResult(0, answerTo(task, false, otherPicture)));
        EXPECT_FALSE(jobs.applyAntTaskResult(0, answerTo(task, false, otherLight)));
        EXPECT_FALSE(jobs.applyAntTaskResult(0, answerTo(task, false, halfAWallTwice)));
        const auto bomb = [](Bytes& record) { record.resize(5 << 20); };
        EXPECT_FALSE(jobs.applyAntTaskResult(0, answerTo(task, false, noNumber)));
        EXPECT_FALSE(jobs.applyAntTaskResult(0, answerTo(task, true, bomb)));
        EXPECT_FALSE(jobs.applyAntTaskResult(0, {}));
    }});
    EXPECT_TRUE(lightingBytes() == local);
}

TEST_F(Lighting, TheSpotCheckAgreesWithOurOwnCuts) {
    addRooms(theScene, 2, 2);
    addWorldObject(theScene, groundOf(60, {}));
    addBox(theScene, kindExterior, {-9, -2, 0}, {3, 4, 2}).rotation = {20, 40, 0};
    SceneObject& posters = addBox(theScene, kindExterior, {9, -2, 0}, {3, 4, 2});
    for (const Face& wall : std::vector(posters.faces)) {
        posters.faces.push_back(wall);
        posters.faces.back().texture = 1;
    }
    Object layers = groundOf(30, {});
    for (const Face& face : std::vector(layers.faces)) layers.faces.push_back(face);
    const SceneObject& twice = addWorldObject(theScene, std::move(layers));
    light();
    const WorldOccluders occluders = collectWorldOccluders(theScene);
    const SceneShadows shadows{theScene.dayLightState,
                               {buildPointLightVolume(theScene, occluders, 0)}};
    for (const auto& object : theScene.worldObjects) {
        Object cut = duplicateObject(*object);
        for (int slot = 0; slot < layeredSlotCount; ++slot)
            if (const int32_t number = cut.lightIndices[slot]; number != noLight)
                cut = *splitObjectByLightShadows(cut, shadows.of(number), 1u << slot);
        // One time in a thousand, two spots lie on borders of shadows.
        EXPECT_TRUE(passesSpotCheck(cut, *object, shadows) ||
                    passesSpotCheck(cut, *object, shadows))
            << object->position.x;
        if (object.get() != &twice) continue;
        for (size_t f = cut.faces.size() / 2; f < cut.faces.size(); ++f)
            for (uint32_t& index : cut.faces[f].indices) {
                Vertex moved = cut.vertices[index];
                moved.localPosition.y -= 3;
                index = cut.vertexCount();
                cut.vertices.push_back(moved);
            }
        EXPECT_FALSE(passesSpotCheck(cut, *object, shadows)) << "one layer has left the other";
    }
}

} // namespace
} // namespace korvane
