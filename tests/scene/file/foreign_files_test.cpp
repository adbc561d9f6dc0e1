// Files that our writer does not make: damaged ones, and those of older versions.
#include <cmath>
#include <cstring>

#include "formats/compression/packed_buffer.h"
#include "full_scene.h"
#include "modelling/object_solids.h"
#include "platform/heap.h"
#include "scene/file/file_header.h"

namespace korvane {
namespace {

// Bytes by hand: floats, and whole numbers of the width of their type.
struct Made : BlockStream {
    template <class... Values>
    Made& put(Values... values) {
        (writeBlockStreamBytes(*this, {reinterpret_cast<const uint8_t*>(&values), sizeof values}),
         ...);
        return *this;
    }
    Made& zeros(size_t count) { return raw(Bytes(count)); }
    Made& raw(ByteView more) {
        writeBlockStreamBytes(*this, more);
        return *this;
    }
    Made& packed(const Made& content) {
        writePackedBlock(*this, content.bytes);
        return *this;
    }
};
using u8 = uint8_t;
using u16 = uint16_t;

Made fileWith(void (*announce)(SceneFileHeader&)) {
    SceneFileHeader header;
    announce(header);
    Made file;
    writeSceneHeader(file, header);
    return file;
}

// The first version of the world objects, not packed: one triangle.
Made& putTriangle(Made& file, int lastCorner = 2, float firstX = 0, int planes = 0) {
    file.put(1).zeros(128).put(3, 1).zeros(24 + 4 + 96 + 32).put(planes, 1);
    return file.put(firstX)
        .zeros(16)
        .put(1.f)
        .zeros(20)
        .put(1.f)
        .zeros(12)
        .put(0, 1, lastCorner)
        .zeros(12);
}

TEST_F(FullScene, ACutFileIsRefused) {
    theScene.sceneScript.clear();
    theScene.vegetals.clear();
    freeTextureSlot(theScene, 0);
    for (const SceneForm form : {SceneForm::pack, SceneForm::backup}) {
        const Bytes file = saved({.form = form, .saveLighting = true});
        for (size_t missing = 1; missing <= file.size(); missing += missing < 8 ? 1 : 293)
            ASSERT_FALSE(decodeSceneFile(ByteView(file).first(file.size() - missing))) << missing;
    }
}

TEST_F(FullScene, ADamagedTextureBecomesWhite) {
    theScene.textureSlots[3].pngBytes.resize(60);
    const LoadedScene loaded = reopen(saved());
    ASSERT_EQ(loaded.warnings.size(), 1u);
    EXPECT_NE(loaded.warnings[0].find(": 3."), std::string::npos) << loaded.warnings[0];
    EXPECT_TRUE(theScene.textureSlots[3].isWhite);
    EXPECT_EQ(theScene.textureSlots[127].width, 32u);
}

TEST(ForeignFile, WhatCannotBeIsRefusedWithItsSection) {
    const auto world = [](SceneFileHeader& h) { h.worldObjectsVersion = 1; };
    const auto withTriangle = [](void (*announce)(SceneFileHeader&)) {
        Made file = fileWith(announce);
        return putTriangle(file);
    };
    Made badCorner = fileWith(world);
    const std::pair<const char*, Made> cases[] = {
        {"no scene file", Made().put('P', 'N', 'G').zeros(400)},
        {"version", fileWith([](auto& h) {
             h.addedObjectsVersion = newestSceneHeader().addedObjectsVersion + 1;
         })},
        {"world objects: a face", putTriangle(badCorner, 3)},
        {"world objects: there are more", fileWith(world).put(2049)},
        {"world objects: a mesh is larger",
         fileWith(world).put(1).zeros(128).put(3, 300001).zeros(200)},
        {"lights", fileWith([](auto& h) { h.lightsVersion = 1; }).put(1025).zeros(1025 * 32)},
        {"lightmaps", fileWith([](auto& h) { h.lightmapEncoding = 5; }).put(12, 1, 4).zeros(999)},
        {"lightmaps: the first",
         fileWith([](auto& h) { h.lightmapEncoding = 5; }).put(4, 1, 2).zeros(99)},
        {"further lights: one has no lightmap",
         fileWith([](auto& h) { h.restEntriesVersion = 1; }).packed(Made().put(9, 14))},
        {"lit parts", fileWith([](auto& h) { h.worldPartsVersion = 3; }).put(1).zeros(32)},
        {"textures", fileWith([](auto& h) { h.texturesVersion = 1; }).put(128, 100, 0, -1)},
        {"skeletons: they name",
         fileWith([](auto& h) { h.skeletonsVersion = 3; }).put(0).zeros(9999)},
        {"pivot nodes: one names",
         withTriangle([](auto& h) { h.worldObjectsVersion = h.boneNodesVersion = 1; })
             .put(0, 1)
             .zeros(12)
             .put(1, 1, -1)},
        {"skin", withTriangle([](auto& h) {
                     h.worldObjectsVersion = h.skinVersion = 1;
                 }).packed(Made().put(0, 2).zeros(64).put(-1))},
        {"solids: a face names",
         withTriangle([](auto& h) {
             h.worldObjectsVersion = h.solidsVersion = 1;
         }).packed(Made().put(0).zeros(1).put(1).zeros(12).put(1, 0, 0, 7))},
        // A million records for one large object would take days.
        {"solids: they name an object that is not there, or one twice",
         withTriangle([](auto& h) {
             h.worldObjectsVersion = h.solidsVersion = 1;
         }).packed(Made().put(0).zeros(1).put(0, 0).put(0).zeros(1).put(0, 0, -1, -1))},
    };
    for (const auto& [reason, file] : cases) {
        const auto read = decodeSceneFile(file.bytes);
        EXPECT_NE(read.reason().find(reason), std::string::npos) << reason << ": " << read.reason();
    }
}

TEST(ForeignFile, OneBadNumberLocksNobodyOut) {
    Made file = fileWith([](auto& h) { h.worldObjectsVersion = h.editorStateVersion = 1; });
    file.put(5, 0, 0, 0, 0, u8{0xFF}, 7, u8{0}, 8, u8{0}, 9.f, u8{1}, 4, -1).zeros(20);
    const auto read = decodeSceneFile(putTriangle(file, 2, NAN, 7).bytes);
    ASSERT_TRUE(read) << read.reason();
    EXPECT_EQ(read->loaded.warnings.size(), 2u);
    EXPECT_EQ(read->worldObjects[0]->vertices[0].localPosition.x, 0);
    EXPECT_EQ(read->worldObjects[0]->planeCount, 6u);
    EXPECT_EQ(read->settings.viewDisplayMode, 0);
    const StoredEditorState& state = read->loaded.editorState.value();
    EXPECT_EQ(state.currentObjectIndex, -1);
    EXPECT_EQ(state.secondObjectIndex, 0);
    EXPECT_FALSE(state.cameraYaw || state.addedObjectMode);
    EXPECT_EQ(state.cameraPitch, 8);
}

TEST(ForeignFile, OldPartsFindTheirLightmaps) {
    for (const uint32_t packing : {packedWithShortLightmapUvs, packedWithWholeFaces}) {
        SceneFileHeader header;
        header.worldObjectsVersion = header.worldPartsVersion = 1;
        header.geometryPacking = packing;
        header.lightmapEncoding = rawRgbLightmaps;
        Made file, part, object;
        writeSceneHeader(file, header);
        part.put(u16{1}, u16{1}, u16{1}).zeros(24).put(1.f, 1.f, 1.f, 3.f, 3.f, 3.f);
        part.put(u16{0}, u16{65535}, u16{0}).zeros(8);
        packing == packedWithWholeFaces ? part.put(0.f, 1.f) : part.put(u16{0}, u16{65535});
        part.zeros(6).put(u16{9}, 0, 3, u8{1}, u8{0});
        packing == packedWithWholeFaces ? part.put(u16{5}) : part.put(u8{5});
        file.packed(part).put(4, 4);
        for (const u8 grey : {10, 20, 30, 40}) file.put(4).raw(Bytes(4 * 4 * 3, grey));
        writeBlockStreamField(object.put(u16{1}), "UNDERWATER", 64);
        file.packed(object.zeros(4 + 24 + 1 + 96 + 4 + 24));

        const auto read = decodeSceneFile(file.bytes);
        ASSERT_TRUE(read) << read.reason();
        const Object& mesh = *read->worldObjects[0]->part;
        EXPECT_EQ(mesh.vertices[0].localPosition, (Vec3{1, 3, 1}));
        EXPECT_EQ(mesh.vertices[0].lightmapUv, (Vec2{0, 1}));
        EXPECT_EQ(mesh.faces[0].texture, 9);
        EXPECT_EQ(mesh.faces[0].tag, packing == packedWithWholeFaces ? 5u : 0u);
        EXPECT_EQ(mesh.faces[0].lightmap, 1u) << "under water nothing is quite unlit";
        ASSERT_EQ(mesh.faces[0].lightmapCell, 8u);
        EXPECT_EQ(lightmapEntryPixelsRGBA(read->lightmapAtlas, 7)[0], 30);
        EXPECT_EQ(lightmapEntryPixelsRGBA(read->lightmapAtlas, 8)[0], 40);
    }
}

// A sanitizer ends the program when memory is refused.
#ifdef __has_feature
#if __has_feature(address_sanitizer) || __has_feature(thread_sanitizer)
#define NEEDS_REFUSED_MEMORY GTEST_SKIP()
#endif
#endif
#ifndef NEEDS_REFUSED_MEMORY
#define NEEDS_REFUSED_MEMORY
#endif

// Else the next save would keep them white.
TEST_F(FullScene, AWantOfMemoryDamagesNoTexture) {
    NEEDS_REFUSED_MEMORY;
    for (const int slot : {5, 6, 7, 8}) addCheckeredTexture(slot, 1024);
    const Bytes file = saved({.jpeg2000 = true});
    int refusals = 0;
    for (int megabytes = 4; megabytes < 600; megabytes = megabytes * 3 / 2) {
        const MemoryCeiling ceiling(uint64_t(megabytes) << 20);
        const auto read = decodeSceneFile(file);
        refusals += !read;
        if (read)
            EXPECT_EQ(read->loaded.warnings, std::vector<std::string>()) << megabytes;
        else
            EXPECT_EQ(read.reason(), "there is not enough memory for this scene.") << megabytes;
    }
    EXPECT_GT(refusals, 0);
}

TEST(ForeignFile, ASmallFileCannotTakeAllMemory) {
    NEEDS_REFUSED_MEMORY;
    constexpr u16 objects = 200, faces = 65535; // 1.5 GB
    Made block;
    block.put(objects);
    for (int i = 0; i < objects; ++i)
        block.zeros(64).put(u16{1}, faces).zeros(24 + 4 + 24 + 14 + faces * 8);
    Made file = fileWith([](auto& h) {
        h.addedObjectsVersion = 1;
        h.geometryPacking = packedIndex16;
    });
    file.packed(block);
    const MemoryCeiling ceiling(300 << 20);
    EXPECT_EQ(decodeSceneFile(file.bytes).reason(), "there is not enough memory for this scene.");
}

// Each object is joined with all, wherever they stand.
TEST_F(FullScene, ALevelWithFarTooManyJoinsOpensWithoutThem) {
    for (const auto& [count, joinsLeft] : {std::pair(20, 20), {320, 0}}) {
        ObjectList& objects = theScene.worldObjects;
        objects.clear();
        SolidState state;
        state.joins.resize(count);
        for (int i = 0; i < count; ++i) state.joins[i].partner.number = i + 1;
        for (const Join& join : state.joins) {
            state.rank = join.partner;
            objects.push_back(std::make_unique<SceneObject>(triangleAt({})));
            objects.back()->solid = std::make_shared<const Solid>(triangleAt({}), state);
        }
        const auto read = decodeSceneFile(saved({}));
        ASSERT_TRUE(read) << read.reason();
        EXPECT_EQ(read->loaded.warnings.size(), joinsLeft ? 0u : 1u);
        for (const auto& object : read->worldObjects)
            EXPECT_EQ(object->solid ? object->solid->joins.size() : 0, size_t(joinsLeft));
    }
}

TEST_F(FullScene, ADamagedPlacementCostsNoMesh) {
    SceneObject& room = *theScene.worldObjects[0];
    room.solid = solidOf(room);
    for (const auto& [x, angle] : {std::pair(0.f, 2e38f), {1e20f, 0.f}}) {
        room.position.x = x;
        room.rotation.y = angle;
        const auto read = decodeSceneFile(saved({.form = SceneForm::pack}));
        ASSERT_TRUE(read) << read.reason();
        for (uint32_t i = 0; i < room.vertexCount(); ++i)
            EXPECT_LT(lengthVec3(read->worldObjects[0]->vertices[i].localPosition -
                                 room.vertices[i].localPosition),
                      0.01f);
    }
}

TEST(ForeignFile, AnOldPosedSkeletonGetsItsWeights) {
    Made file = fileWith([](auto& h) { h.worldObjectsVersion = h.skeletonsVersion = 1; });
    // One bone, posed, whose skeleton is moved along x.
    putTriangle(file).put(0, 1, 1, 5.f).zeros(20 + 24).put(1.f).zeros(12 + 72 + 64).put(-1);
    const auto read = decodeSceneFile(file.bytes);
    ASSERT_TRUE(read) << read.reason();
    EXPECT_EQ(read->worldObjects[0]->skeleton->position, Vec3());
    EXPECT_GT(read->worldObjects[0]->vertices[0].boneWeights[0], 0);
}

TEST(ForeignFile, OldSectionsAreRead) {
    Made file = fileWith([](auto& h) {
        h.bigTextVersion = h.vegetalsVersion = h.worldObjectsVersion = h.skeletonsVersion = 1;
        h.worldMorphFramesPresent = h.skinVersion = h.texturesVersion = h.bumpMapsVersion = 1;
        h.endBlockVersion = 1;
    });
    writeBlockStreamField(file, "script", 8192);
    file.packed(Made()
                    .put(1, 2, 1.f, .5f, .1f, .7f, 1.f, 6.f, 50.f, .6f, 5.f)
                    .zeros(40)
                    .put(1.f, 2.f, 3.f));
    putTriangle(file).put(0, 1).zeros(28 + 176).put(-1);
    // Frames and skin, without the count of their vertices.
    file.packed(Made().put(0, 1, 8.f).zeros(32).put(-1)).packed(Made().put(0, 4).zeros(92).put(-1));
    writeBlockStreamString(file.put(-2, 6, 100, 0), "FORMAT (8,4)\nEND\n");
    file.put(-1).put(6, 1, 2, u8{11}, u8{22}, -1);
    const Bytes journal = packBufferDelta1(Bytes{'C', 'U', 'B', 'E', 0});
    file.put(5, int(journal.size())).raw(journal);

    const auto read = decodeSceneFile(file.bytes);
    ASSERT_TRUE(read) << read.reason();
    EXPECT_EQ(read->script, "script");
    EXPECT_EQ(read->vegetals.at(0).params.leafLevel, 2);
    EXPECT_EQ(read->vegetals[0].position, (Vec3{1, 2, 3}));
    const SceneObject& object = *read->worldObjects[0];
    EXPECT_TRUE(object.skeleton);
    EXPECT_EQ(object.vertices[0].localPosition.x, 8) << "the first frame is the mesh";
    EXPECT_EQ(object.vertices[0].boneIndices[0], 4);
    EXPECT_EQ(read->textureSlots[6].width, 8u) << "made by its script";
    EXPECT_EQ(read->bumpMapSlots[6].pixels, (Bytes{11, 22}));
    EXPECT_EQ(read->loaded.journal, "CUBE");
}

} // namespace
} // namespace korvane
