#include <cmath>
#include <filesystem>
#include <random>

#include "animation/key_blend.h"
#include "core/light.h"
#include "core/normals.h"
#include "core/position_quantiser.h"
#include "core/precision.h"
#include "core/selection.h"
#include "formats/images/png.h"
#include "full_scene.h"
#include "lighting/lighting_run.h"
#include "modelling/primitives.h"
#include "platform/files.h"
#include "platform/parallel.h"
#include "scene/file/animation_file.h"
#include "scene/file/open_scene_file.h"

namespace korvane {
namespace {

std::string temporaryPath(const std::string& name) { return testing::TempDir() + name; }

TEST_F(FullScene, KeepsSmoothedNormalsOfAFineMesh) {
    const auto sizeWith = [&](const Object& ball) {
        resetScene(theScene);
        theScene.worldObjects.push_back(std::make_unique<SceneObject>(duplicateObject(ball)));
        const Bytes file = saved({});
        reopen(file);
        const std::vector<Vertex>& vertices = theScene.worldObjects.at(0)->vertices;
        for (size_t i = 0; i < vertices.size(); ++i)
            EXPECT_LT(lengthVec3(vertices[i].normal - ball.vertices[i].normal), 0.01f) << i;
        return file.size();
    };
    Object ball = *buildUvSphereMesh(1, 32);
    computeObjectNormals(ball);
    const size_t size = sizeWith(ball);
    Object dented = duplicateObject(ball);
    dented.vertices.back().normal = {1, 0, 0};
    EXPECT_GT(sizeWith(dented), size);
    smoothObjectNormals(ball);
    EXPECT_GT(sizeWith(ball), size);
}

// Cut off there, the first file tells by its refusal which section that is.
std::string firstDifference(const Bytes& a, const Bytes& b) {
    const auto at = std::ranges::mismatch(a, b).in1 - a.begin();
    return "byte " + std::to_string(at) + ": " + decodeSceneFile(ByteView(a).first(at)).reason();
}

TEST_F(FullScene, SavesToTheSameBytesAfterOpening) {
    const std::pair<const char*, SaveOptions> forms[] = {
        {"with lighting", {.saveLighting = true}},
        {"with packed lightmaps", {.saveLighting = true, .packedPages = true}},
        {"plain", {}},
        {"objects only", {.content = SceneContent::objectsOnly}},
        {"backup", {.form = SceneForm::backup}},
        {"JPEG 2000", {.jpeg2000 = true}},
    };
    for (const auto& [what, options] : forms) {
        const Bytes first = saved(options);
        EXPECT_TRUE(reopen(first).warnings.empty()) << what;
        const ThreadLimit alone(1);
        const Bytes second = saved(options);
        EXPECT_TRUE(second == first) << what << ", " << firstDifference(first, second);
        endWorld();
        SetUp();
    }
}

TEST_F(FullScene, IsSavedInAnotherFormAsSoonAsItIsOpen) {
    const std::string plain = temporaryPath("plain.hov"), packed = temporaryPath("packed.hov");
    const Bytes thumbnail{1, 2, 3};
    ASSERT_TRUE(writeSceneFile(theScene, plain, {.thumbnail = thumbnail}, {.cameraYaw = 77}));
    const SaveAfterLoad save{packed, {.form = SceneForm::pack, .saveLighting = true}};
    const auto first = openSceneFile(theScene, plain, save);
    ASSERT_TRUE(first) << first.reason();
    const auto second = openSceneFile(theScene, packed);
    ASSERT_TRUE(second) << second.reason();
    EXPECT_TRUE(second->lit) << "it was lit when it was opened";
    EXPECT_EQ(second->thumbnail, thumbnail);
    EXPECT_EQ(second->editorState->cameraYaw, 77);

    const auto unsaved = openSceneFile(theScene, plain, SaveAfterLoad{"/no/such/folder/a.hov"});
    ASSERT_TRUE(unsaved);
    EXPECT_NE(unsaved->warnings.back().find("/no/such/folder/a.hov"), std::string::npos);
}

TEST_F(FullScene, AMirrorStaysOnItsFaceHoweverFarAwayItIs) {
    std::mt19937 random(1);
    const auto angle = [&] { return float(random() % 36000) / 100; };
    for (const float far : {0.0f, 1000.0f, 10000.0f})
        for (int i = 0; i < 30; ++i) {
            SceneObject& mirror = *theScene.worldObjects[0];
            mirror.position = {far, 3, -far};
            mirror.rotation = {angle(), angle(), angle()};
            const float beside = i % 2 ? 0.007f : 0; // its face has other corners then
            mirror.planes[0] = {0, 0, 1, beside - mirror.vertices[0].localPosition.z};
            const Bytes file = saved({});
            reopen(file);
            const SceneObject& opened = *theScene.worldObjects[0];
            const auto [x, y, z, w] = opened.planes[0];
            EXPECT_NEAR(dotVec3({x, y, z}, opened.vertices[0].localPosition) + w, beside,
                        1e-3 + far * 3e-7)
                << far;
            EXPECT_TRUE(saved({}) == file) << far;
        }
}

TEST_F(FullScene, ComesBackFromEveryForm) {
    const Object box = duplicateObject(*theScene.worldObjects[0]);
    const ObjectTraits traitsOfCrate = *theScene.addedObjects[0];
    const std::vector<Light> lamps = theScene.lights;
    const std::vector<LightmapPageEntry> entries = theRenderDevice.lightmapAtlas.lightmapEntries;
    const Bytes pixels = theScene.textureSlots[3].pixels;
    std::vector<Bytes> files;
    for (const SceneForm form : {SceneForm::plain, SceneForm::pack, SceneForm::pack32})
        files.push_back(saved({.form = form, .saveLighting = true}));
    files.push_back(saved({.saveLighting = true, .packedPages = true}));
    EXPECT_LT(files[3].size(), files[0].size());

    for (const Bytes& file : files) {
        ASSERT_TRUE(reopen(file).lit);
        ASSERT_EQ(theScene.worldObjectCount(), 3);
        const SceneObject& room = *theScene.worldObjects[0];
        EXPECT_EQ(room.name, "ROOM");
        EXPECT_EQ(room.position, box.position);
        EXPECT_EQ(room.attribute, kindExterior);
        const auto [x, y, z, w] = room.planes[0]; // the file has it in the world
        const auto [a, b, c, d] = box.planes[0];
        EXPECT_LT(std::hypot(x - a, y - b, z - c) + std::abs(w - d), 1e-3f);
        for (const Object* mesh : {static_cast<const Object*>(&room), room.part.get()}) {
            for (size_t i = 0; i < box.vertices.size(); ++i) {
                const float error =
                    lengthVec3(mesh->vertices[i].localPosition - box.vertices[i].localPosition);
                const bool isPlain = &file == &files[0] || &file == &files[3];
                EXPECT_LE(error, isPlain ? 0 : 0.004f);
                EXPECT_EQ(mesh->vertices[i].uv, box.vertices[i].uv);
            }
            for (size_t i = 0; i < box.faces.size(); ++i) {
                EXPECT_EQ(mesh->faces[i].indices, box.faces[i].indices);
                EXPECT_EQ(mesh->faces[i].texture, box.faces[i].texture);
                EXPECT_EQ(mesh->faces[i].selectMark, box.faces[i].selectMark);
                EXPECT_NEAR(lengthVec3(mesh->faces[i].normal), 1, 1e-4);
            }
        }
        EXPECT_EQ(room.part->faces[1].tag, 7u);
        EXPECT_EQ(room.part->faces[1].lightmap, 15u);
        EXPECT_EQ(room.part->faces[1].lightmapCell, 9u);
        EXPECT_EQ(room.part->vertices[0].lightmapUv, (Vec2{0.25f, 0.5f}));
        const LightmapAtlas& atlas = theRenderDevice.lightmapAtlas;
        ASSERT_EQ(atlas.lightmapEntries.size(), entries.size());
        EXPECT_EQ(atlas.lightmapEntries[15].page, entries[15].page);
        EXPECT_EQ(atlas.lightmapEntries[15].x, entries[15].x);
        EXPECT_EQ(lightmapEntryPixelsRGBA(atlas, 15)[8 * 8 * 4 - 2], 107)
            << "the very last lightmap";
        EXPECT_EQ(atlas.restEntries, (std::map<uint32_t, uint32_t>{{9, 14}}));

        const SceneObject &figure = *theScene.worldObjects[1], &puppet = *theScene.worldObjects[2];
        EXPECT_EQ(figure.skeleton->bones[1].rotationKeys[127], (Quaternion{0, 1, 0, 0}));
        EXPECT_EQ(figure.vertices[5].boneIndices[0], 4);
        EXPECT_EQ(figure.vertices[5].boneWeights[1], 0.25f);
        EXPECT_EQ(puppet.boneNodes[1].children, std::vector<int32_t>{0});
        const SceneObject &crate = *theScene.addedObjects[0], &flag = *theScene.addedObjects[1];
        for (const SceneObject* morphing : {&puppet, &flag}) {
            const MorphVertex& vertex = morphing->morphFrames.at(1).vertices[3];
            EXPECT_LT(lengthVec3(vertex.position - box.vertices[3].localPosition * 2), 0.008f);
            EXPECT_NEAR(lengthVec3(vertex.normal), 1, 1e-4);
        }
        EXPECT_TRUE(crate.traits() == traitsOfCrate);
        EXPECT_EQ(crate.storedPositions[2].value().rotation, (Vec3{4, 5, 6})) << "without any text";
        EXPECT_EQ(crate.faces[0].texture2, 130);
        EXPECT_TRUE(isTransparent(crate.faces[1]) && !isTransparent(crate.faces[0]));
        EXPECT_LT(lengthVec3(crate.vertices[2].normal - Vec3{0, -1, 0}), 1e-4f);
        EXPECT_EQ(crate.animationKeys.keys.at(2).orientation, (Quaternion{0, 0, 1, 0}));
        EXPECT_EQ(room.animationKeys.keys.at(2).position, room.position) << "newer than the keys";
        EXPECT_EQ(theScene.animation.speed, 40);

        EXPECT_TRUE(theScene.lights == lamps);
        EXPECT_TRUE(theScene.vegetals.at(0).full);
        EXPECT_EQ(theScene.vegetals.at(1).full, theScene.vegetals[0].full) << "grown once";
        EXPECT_EQ(theScene.textureSlots[3].pixels, pixels);
        EXPECT_EQ(theScene.textureSlots[3].overglowFactors, 0x123);
        EXPECT_EQ(theScene.bumpMapSlots[3].pixels.at(9), 77);
        EXPECT_EQ(theScene.textureSlots[127].scriptFile, (Bytes{'T', 'X'}));
        EXPECT_EQ(theScene.sceneComment, "For\xEAt");
        EXPECT_EQ(theScene.scriptParameterWords[3], -5);
        EXPECT_FALSE(theScene.treeShadows);
        EXPECT_EQ(precision.weldEpsilon, highPrecisionEpsilons.weldEpsilon);
    }
}

TEST_F(FullScene, ABackupKnowsWhatMirrorsItsEnvironment) {
    theScene.worldObjects[0]->envMapping = 1;
    reopen(saved({.form = SceneForm::backup}));
    EXPECT_TRUE(theScene.worldObjects[0]->envMapping && theScene.addedObjects[0]->envMapping);
    EXPECT_FALSE(theScene.worldObjects[1]->envMapping || theScene.addedObjects[1]->envMapping);
    EXPECT_EQ(theScene.addedObjects[0]->faces[0].texture2, 130);
}

TEST_F(FullScene, Jpeg2000LosesOnlyWhatTheUserAllows) {
    const Bytes small = theScene.textureSlots[3].pixels;
    reopen(saved({.jpeg2000 = true, .highCompression = true}));
    EXPECT_EQ(theScene.textureSlots[3].pixels, small);
    const TextureSlot& bump = theScene.bumpMapSlots[3];
    ASSERT_EQ(bump.width, 32u);
    EXPECT_EQ(bump.pixels[4 * 32 + 4], 77);

    // The textures that came as JPEG 2000 force that form on a new one.
    addCheckeredTexture(5, 64);
    const Bytes lossy = theScene.textureSlots[127].pixels, fresh = theScene.textureSlots[5].pixels;
    reopen(saved({}));
    EXPECT_TRUE(theScene.textureSlots[127].pixels == lossy);
    EXPECT_TRUE(theScene.textureSlots[5].pixels == fresh);
}

TEST_F(FullScene, WhatCameAsJpeg2000IsPackedOnceMoreForHighCompressionAlone) {
    const SaveOptions highest{.jpeg2000 = true, .highCompression = true};
    for (const uint32_t side : {32u, 128u}) {
        SCOPED_TRACE(side);
        addCheckeredTexture(5, side);
        uint32_t noise = 1;
        for (uint8_t& value : theScene.textureSlots[5].pixels)
            value = uint8_t((noise = noise * 1664525 + 1013904223) >> 24);
        storePicture(theScene.textureSlots[5], imageOfSlot(theScene.textureSlots[5]));
        reopen(saved({.jpeg2000 = true}));
        const Bytes usual = theScene.textureSlots[5].jpeg2000Bytes;
        reopen(saved({}));
        reopen(saved({.jpeg2000 = true}));
        EXPECT_TRUE(theScene.textureSlots[5].jpeg2000Bytes == usual);
        reopen(saved(highest));
        const Bytes small = theScene.textureSlots[5].jpeg2000Bytes;
        EXPECT_LT(small.size(), usual.size() * 3 / 4);
        reopen(saved(highest));
        EXPECT_TRUE(theScene.textureSlots[5].jpeg2000Bytes == small);
    }
}

// Older programs could do that.
TEST_F(FullScene, WhatWasSavedInAPlayOpensAtItsStart) {
    constexpr size_t playing = 340; // in the header
    ObjectKeys& keys = theScene.addedObjects[0]->animationKeys;
    keys.startPosition = {1, 2, 3};
    keys.startRotation = {0, 90, 0};
    Bytes file = saved({});
    reopen(file);
    EXPECT_EQ(theScene.addedObjects[0]->position, (Vec3{7, 8, 9}));
    file[playing] = 15;
    reopen(file);
    EXPECT_EQ(theScene.addedObjects[0]->position, (Vec3{1, 2, 3}));
    EXPECT_EQ(theScene.addedObjects[0]->rotation, (Vec3{0, 90, 0}));
    EXPECT_EQ(theScene.worldObjects[0]->position, (Vec3{1000, -2, 3}));
    EXPECT_EQ(saved({})[playing], 0);
}

// Their moving shadows take away the light of the lamp that was the first one then.
TEST_F(FullScene, OldFilesKeepTheOrderOfTheirLampsUntilTheyAreLitAnew) {
    constexpr size_t lightSlots = 342; // in the header
    Bytes file = saved();
    EXPECT_EQ(file[lightSlots], newestLightSlots);
    // Other programs may have left anything there.
    for (const auto& [stored, version] : {std::pair{200, 0}, {1, 1}, {0, 0}}) {
        file[lightSlots] = uint8_t(stored);
        reopen(file);
        EXPECT_EQ(theScene.lightSlotsVersion, version);
    }
    reopen(saved());
    EXPECT_EQ(theScene.lightSlotsVersion, 0);
    ASSERT_TRUE(lightScene(theScene));
    EXPECT_EQ(saved()[lightSlots], newestLightSlots);
}

TEST_F(FullScene, ABodyThatItsKeyTurnsIsOpenedTurned) {
    theScene.animation.currentKey = 2;
    SceneObject& crate = *theScene.addedObjects[0];
    placeByKey(crate, crate.animationKeys.keys.at(2));
    const Matrix4 shown = currentPlacement(crate).positions;
    reopen(saved({}));
    EXPECT_EQ(currentPlacement(*theScene.addedObjects[0]).positions, shown);
}

TEST_F(FullScene, TellsHowFarItHasCome) {
    std::string stages, last;
    float reached = 0;
    const FileProgress progress = [&](const std::string& text, float fraction) {
        EXPECT_GE(fraction, reached) << text;
        reached = fraction;
        if (std::exchange(last, text) != text) stages += text.substr(18);
    };
    const auto encoded = encodeSceneFile(theScene, {.saveLighting = true}, {}, progress);
    ASSERT_TRUE(encoded);
    EXPECT_EQ(stages, "objects...lightmaps...objects...objects added...lights...textures..."
                      "bump maps...");
    stages.clear();
    reached = 0;
    ASSERT_TRUE(decodeSceneFile(encoded->bytes, {}, progress));
    EXPECT_EQ(stages, "objects...lightmaps...objects...objects added...lights...textures..."
                      "bump maps...post...");
}

TEST_F(FullScene, AddingKeepsAllOfTheOpenScene) {
    const Bytes file = saved();
    theScene.sceneScript = "mine";
    theScene.highPrecision = false;
    theScene.animation.speed = 99;
    theScene.worldObjects[1]->skeleton.reset();
    freeTextureSlot(theScene, 3);
    ASSERT_TRUE(open(file, {.addObjectsOnLoad = true}));
    ASSERT_EQ(theScene.worldObjectCount(), 6);
    EXPECT_FALSE(theScene.worldObjects[1]->skeleton);
    EXPECT_TRUE(theScene.worldObjects[4]->skeleton);
    EXPECT_EQ(theScene.addedObjects.at(2)->propKind, propFullMesh);
    EXPECT_EQ(theScene.vegetals.size(), 4u);
    EXPECT_EQ(theScene.lightCount(), 2);
    EXPECT_EQ(theScene.sceneScript, "mine");
    EXPECT_EQ(theScene.animation.speed, 99);
    EXPECT_FALSE(theScene.highPrecision || theScene.textureSlots[3].used || theScene.lightingShown);

    theScene.lights.resize(maxRenderLights);
    const Bytes before = saved();
    EXPECT_FALSE(open(file, {.addObjectsOnLoad = true}));
    EXPECT_TRUE(saved() == before);
}

TEST_F(FullScene, BanksAndObjectsFindEachOtherAgain) {
    const Bytes whole = saved({}), bank = saved({.content = SceneContent::textureBank});
    const Bytes objects = saved({.content = SceneContent::objectsOnly});
    EXPECT_FALSE(open(bank, {.loadObjectsOnly = true}));
    EXPECT_TRUE(reopen(bank).warnings.empty());
    EXPECT_EQ(theScene.worldObjectCount(), 0);
    ASSERT_TRUE(open(objects));
    EXPECT_TRUE(saved({}) == whole);

    freeTextureSlot(theScene, 3);
    ASSERT_TRUE(open(whole, {.loadObjectsOnly = true}));
    EXPECT_EQ(theScene.vegetals.size(), 2u) << "the old plants have gone";
    EXPECT_FALSE(theScene.textureSlots[3].used);
}

TEST_F(FullScene, PartsWithoutLightmapsAskForANewLighting) {
    theScene.lightingShown = false;
    EXPECT_FALSE(reopen(saved({.saveLighting = true, .saveLightmaps = false})).lit);
    EXPECT_TRUE(theScene.lightingShown);
    EXPECT_FALSE(theScene.worldObjects[0]->part);

    const auto unlit = encodeSceneFile(theScene, {.saveLighting = true});
    EXPECT_EQ(unlit->warnings.size(), 1u);
    EXPECT_FALSE(reopen(unlit->bytes).lit) << "it would open nearly black";
}

TEST_F(FullScene, NothingIsWrittenThatCannotBeRead) {
    Object& large = *theScene.addedObjects[0];
    large.vertices.resize(65536);
    large.vertices[7].localPosition.x = large.position.y = NAN;
    large.faces[0].indices[0] = 65535;
    const auto packed = encodeSceneFile(theScene, {.form = SceneForm::pack});
    EXPECT_EQ(packed->warnings.size(), 1u);
    EXPECT_TRUE(reopen(packed->bytes).warnings.empty());
    EXPECT_EQ(theScene.addedObjects[0]->vertexCount(), 65536u);

    for (const auto& [text, most] : {std::pair{&Scene::sceneComment, maxSceneCommentLength},
                                     std::pair{&Scene::sceneScript, maxSceneScriptLength}}) {
        (theScene.*text).assign(most + 1, 'x');
        EXPECT_FALSE(encodeSceneFile(theScene, {}));
        (theScene.*text).pop_back();
        reopen(saved({}));
        EXPECT_EQ((theScene.*text).size(), most);
    }
}

TEST_F(FullScene, WorkThatTheFileCannotHoldIsTold) {
    ASSERT_TRUE(encodeSceneFile(theScene, {})->warnings.empty());
    theScene.worldObjects[0]->envMapping = 1;
    theScene.worldObjects[2]->boneNodes[0].eulerKeys.begin()->x = 1;
    theScene.addedObjects[0]->name = std::string(65, 'n'); // only "Pack!" cuts it off
    EXPECT_EQ(encodeSceneFile(theScene, {})->warnings.size(), 2u);
    EXPECT_EQ(encodeSceneFile(theScene, {.form = SceneForm::pack})->warnings.size(), 3u);
}

TEST_F(FullScene, AFigureKeepsTheFrameThatItsBonesWereFittedTo) {
    SceneObject& figure = *theScene.worldObjects[0];
    figure.skeleton.emplace().bones.resize(1);
    figure.morphFrames = {{"", std::vector<MorphVertex>(figure.vertexCount())}};
    const Vec3 shown = figure.vertices[0].localPosition = {1, 2, 3};
    reopen(saved({}));
    EXPECT_EQ(theScene.worldObjects[0]->vertices[0].localPosition, shown);
}

TEST_F(FullScene, ShowsAPreview) {
    PixelImage picture;
    picture.width = picture.height = 2;
    picture.pixels.assign(16, 255);
    const std::string path = temporaryPath("preview.hov");
    for (const auto& [form, header] : {std::pair(SceneForm::pack, "Korvane scene PACK!\r\n"),
                                       std::pair(SceneForm::backup, "Korvane scene\r\n")}) {
        ASSERT_TRUE(writeSceneFile(theScene, path,
                                   {.form = form, .thumbnail = encodePngRgbaToMemory(picture)}));
        const auto preview = readScenePreview(path);
        ASSERT_TRUE(deleteFile(path));
        ASSERT_TRUE(preview) << preview.reason();
        EXPECT_EQ(preview->headerText, header);
        EXPECT_EQ(preview->comment, theScene.sceneComment);
        EXPECT_EQ(preview->thumbnail.pixels, picture.pixels);
    }
}

TEST_F(FullScene, AnAnimationFileFitsItselfToAnotherScene) {
    const std::string path = temporaryPath("keys.anim");
    ASSERT_TRUE(writeAnimationFile(theScene, path));
    clearObjects(theScene, theScene.worldObjects);
    SceneObject& newer = addBox(theScene.addedObjects, "NEW", {5, 5, 5});
    theScene.animation = {};
    const auto warning = readAnimationFile(theScene, path);
    ASSERT_TRUE(deleteFile(path));
    ASSERT_TRUE(warning) << warning.reason();
    EXPECT_NE(*warning, "");
    EXPECT_EQ(theScene.animation.cameraKeys.size(), 3u);
    EXPECT_EQ(newer.animationKeys.keys.at(2).position, newer.position);
}

TEST(PackPreprocessing, MovesByHalfAStepAtMostAndOnlyOnce) {
    Object flat = *buildGridMesh(10, 10, 7);
    for (Vertex& vertex : flat.vertices) vertex.localPosition.y = 0.1f;
    const Object before = duplicateObject(flat);
    snapVerticesToSteps(flat);
    const auto box = PositionQuantiser::around(before.vertices, &Vertex::localPosition);
    const float step = (box.high.x - box.low.x) / PositionQuantiser::steps;
    Object again = duplicateObject(flat);
    for (int save = 0; save < 20; ++save) snapVerticesToSteps(again);
    for (size_t i = 0; i < flat.vertices.size(); ++i) {
        const Vec3 position = flat.vertices[i].localPosition;
        EXPECT_EQ(position.y, 0.1f);
        EXPECT_NEAR(position.x, before.vertices[i].localPosition.x, step * 0.52f);
        EXPECT_NEAR(std::remainder(position.x - box.low.x, step), 0, step * 0.02f);
        EXPECT_NEAR(again.vertices[i].localPosition.x, position.x, step * 0.2f);
    }
}

} // namespace
} // namespace korvane
