#include <gtest/gtest.h>

#include "animation/morph.h"
#include "formats/models/model_formats.h"
#include "formats/models/pcb_skeleton.h"
#include "sample_models.h"

namespace korvane {
namespace {

using namespace sample_models;
using Reader = Result<LoadedModel> (*)(ByteView);
using Corners = std::array<uint32_t, 3>;

LoadedModel accepted(Result<LoadedModel> model) {
    if (!model) throw std::runtime_error(model.reason());
    return *std::move(model);
}

TEST(ModelReaders, BringTheFirstCornerToItsPlaceInTheSceneAndInThePicture) {
    const Bytes oldFloat = fields("3Dv1.0", 0, 3, 1, 1.f, 2.f, 3.f, .5f, .25f, Zeros{40}, 0, 1, 2);
    const Bytes compact =
        fields("B!", u16(0), u16(3), u16(1), std::array<u16, 8>{1, 100, 3, 0, 0, 0, 0xFF00},
               Zeros{32}, std::array<u16, 8>{0, 0, 1, 2});
    const struct {
        const char* what;
        Reader read;
        Bytes file;
        Vec3 position;
        Vec2 uv;
        Corners corners;
        size_t faces;
    } cases[] = {
        {"3DS", read3dsFile, file3ds(), {1, -3, 2}, {.25f, .25f}, {0, 2, 1}, 2},
        {"X, in a frame that mirrors",
         readXTextFile,
         fileX(),
         {8, -4, 6},
         {.25f, .75f},
         {0, 2, 1},
         3},
        {"X, skinned", readXTextFile, figureX(), {1, -18, 2}, {}, {0, 2, 1}, 1},
        {"MD2", readMd2File, fileMd2(), {.1f, -.3f, .2f}, {.25f, .5f}, {0, 1, 2}, 3},
        {"MD3", readMd3File, fileMd3(), {.05f, .05f, .1f}, {}, {0, 1, 2}, 2},
        {"VEK3D", readModelFile, vek3dFile(chunksVek3d()), {1, -2, -3}, {.5f, .75f}, {0, 1, 2}, 1},
        {"old floats", readModelFile, oldFloat, {1, -2, -3}, {.5f, .25f}, {0, 1, 2}, 1},
        {"old compact", readModelFile, compact, {1, 100, -3}, {0, 1}, {0, 1, 2}, 1},
        {"PCB", readPcbFile, pcbFile(chunksPcb()), {11, -3, 2}, {.5f, .75f}, {0, 2, 1}, 1},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.what);
        const Object object = createObjectFromGroup(accepted(one.read(one.file)).groups[0]);
        EXPECT_LT(lengthVec3(object.vertices[0].localPosition - one.position), 1e-5);
        EXPECT_EQ(object.vertices[0].uv, one.uv);
        EXPECT_EQ(object.faces[0].cornerUv[0], one.uv);
        EXPECT_EQ(object.faces[0].indices, one.corners);
        EXPECT_EQ(object.faces.size(), one.faces);
        for (size_t length = 0; length < one.file.size(); ++length)
            EXPECT_FALSE(one.read(ByteView(one.file).first(length))) << "cut to " << length;
    }
}

TEST(ModelReaders, A3dsMaterialLaysItsPictureAndAVertexWithoutFacesMayHoldRubbish) {
    const Bytes mesh = chunk(0x4100,
                             chunk(0x4110, u16(6), 10.f, 20.f, 30.f, Zeros{24}, 3e30f, 0.f, 0.f,
                                   50.f, 0.f, 0.f, Zeros{12}),
                             chunk(0x4140, u16(6), .25f, .75f, Zeros{40}),
                             chunk(0x4120, u16(2), std::array<u16, 8>{0, 1, 2, 0, 1, 0, 2, 0},
                                   chunk(0x4130, "wood"s, u16(1), u16(1))));
    const Bytes wood =
        chunk(0xAFFF, chunk(0xA000, "wood"s),
              chunk(0xA200, chunk(0xA300, "oak.png"s), chunk(0xA354, 2.f), chunk(0xA358, .5f)));
    const Bytes plain = chunk(0xAFFF, chunk(0xA000, "plain"s), chunk(0xA200, chunk(0xA354, 3e30f)));
    const Bytes file = chunk(0x4D4D, chunk(0x3D3D, plain, wood, chunk(0x4000, "Box"s, mesh)));
    const Object object = createObjectFromGroup(accepted(read3dsFile(file)).groups[0]);
    EXPECT_EQ(object.faces[0].cornerUv[0], (Vec2{.25f, .25f}));
    EXPECT_EQ(object.faces[1].cornerUv[2], (Vec2{-1, .25f})) << "the same vertex, in wood";
    EXPECT_LT(object.vertices[3].localPosition.x, 2);
    EXPECT_EQ(object.vertices[4].localPosition.x, 5) << "a point to build on";
    EXPECT_GT(object.vertices[5].localPosition.x, 0) << "nothing was written";
}

TEST(ModelReaders, FacesOfDifferentTagsAreNotShadedIntoOneAnother) {
    // A floor and a wall, which share the vertices 0 and 1.
    const auto fold = [](int floorTag, int wallTag) {
        const auto vertex = [](float x, float y, float z) { return fields(x, y, z, Zeros{8}); };
        const Bytes chunks = fields("MESH", 1, 1, std::string("fold"), -1, Zeros{80}, 4, 2,
                                    vertex(0, 0, 0), vertex(1, 0, 0), vertex(0, 0, 1),
                                    vertex(0, 1, 0), 0, 1, 2, floorTag, 0, 1, 0, 3, wallTag, 0);
        return createObjectFromGroup(accepted(readModelFile(vek3dFile(chunks))).groups[0]);
    };
    const Object smooth = fold(7, 7), creased = fold(7, 3);
    const Vec3 floor = creased.faces[0].normal, wall = creased.faces[1].normal;
    EXPECT_EQ(dotVec3(floor, wall), 0);
    EXPECT_EQ(smooth.vertices[0].normal, normalizeVec3(floor + wall));
    EXPECT_EQ(creased.vertices[0].normal, wall);
    EXPECT_EQ(creased.vertices[2].normal, floor);
    for (const Face& face : creased.faces) EXPECT_EQ(face.tag, 0u);

    // Where the texture has a seam, each face has vertices of its own.
    ModelGroup seam;
    seam.displayMatrix = setMatrix4NegatedYZColumns({});
    seam.mesh.positions = {{0, 0, 0}, {1, 0, 0}, {0, 0, 1}, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
    seam.mesh.uvs.resize(6);
    seam.mesh.faces = {{{0, 1, 2}}, {{4, 3, 5}}};
    EXPECT_EQ(createObjectFromGroup(seam).vertices[0].normal, floor);
    EXPECT_EQ(createObjectFromGroup(seam, true).vertices[0].normal, smooth.vertices[0].normal);
}

TEST(ModelReaders, SayWhyTheyRefuse) {
    const std::string deep = [] {
        std::string text = "xof 0303txt 0032 ";
        for (int i = 0; i < 100'000; ++i) text += "Frame {";
        return text;
    }();
    const struct {
        Reader read;
        Bytes file;
        const char* reason;
    } cases[] = {
        {read3dsFile, file3ds(3), "vertex that does not exist"},
        {read3dsFile, chunk(0x4D4D, u16(0x1234), 0), "damaged"}, // a chunk that leads nowhere
        {read3dsFile, chunk(0x4D4D, chunk(0x3D3D)), "no mesh"},
        {readXTextFile, fields("xof 0303bin 0032"), "binary"},
        {readXTextFile, fileX("1; 3; 0,1,5;;"), "vertex that does not exist"},
        {readXTextFile, fileX("4000000000;"), "longer than the file in line 5"},
        {readXTextFile, fields("xof 0303txt 0032 Mesh { 1; nan;0;0;; 1; 3;0,0,0;; }"), "no number"},
        {readXTextFile, fields(deep), "too deeply"},
        {readMd2File, fileMd2(2, 3), "damaged"},
        {readMd2File, fileMd2(0), "no frame"},
        {readMd3File, fileMd3(0), "no mesh"},
        {readMd3File, fileMd3(3), "damaged"},
        {readModelFile, vek3dFile(chunksVek3d(2)), "damaged"},
        {readModelFile, file3ds(), "other programs"},
        {readPcbFile, fields(-1, 4, 0), "no PCB file"},
    };
    for (const auto& one : cases)
        EXPECT_PRED_FORMAT2(testing::IsSubstring, one.reason, one.read(one.file).reason());
}

TEST(ModelReaders, FacesOf3dsCountMaterialsWithoutPicturesToo) {
    const LoadedModel model = accepted(read3dsFile(fields(file3ds(), u16(0xFFFF), 0)));
    const auto& faces = model.groups[0].mesh.faces;
    EXPECT_EQ(model.materialOf(faces[0])->texture, noModelEntry);
    EXPECT_EQ(model.textures.at(model.materialOf(faces[1])->texture).fileName, "oak.PNG");
}

TEST(ModelReaders, FiguresKeepTheirSeamsAndAsManyFramesAsFit) {
    const LoadedModel model = accepted(readMd2File(fileMd2(513)));
    const Object figure = createObjectFromGroup(model.groups[0]);
    EXPECT_EQ(figure.faces[2].indices, (Corners{4, 1, 2}));
    EXPECT_EQ(figure.vertices[4].uv, (Vec2{.5f, .25f}));
    ASSERT_EQ(figure.frameCount(), 512u);
    EXPECT_NE(model.remark, "");
    EXPECT_EQ(figure.morphFrames[1].name, "sixteen letters!");
    EXPECT_NEAR(figure.morphFrames[1].vertices[4].position.x, .15f, 1e-6);
    EXPECT_NEAR(lengthVec3(figure.morphFrames[1].vertices[4].normal), 1, 1e-5);
    EXPECT_EQ(accepted(readMd3File(fileMd3())).groups[0].mesh.faces[1].indices, (Corners{3, 4, 5}));

    Object posed = createObjectFromGroup(accepted(readMd3File(fileMd3())).groups[0]);
    posed.morphFrames.push_back({"run", posed.morphFrames[0].vertices});
    posed.morphFrames[1].vertices[0].position = {7, 7, 7};
    EXPECT_EQ(getObjectFrameName(posed, 1), "run");
    EXPECT_EQ(getObjectFrameName(posed, 2), "UNKNOWN");
    EXPECT_FALSE(applyObjectFrameByName(posed, "jump"));
    EXPECT_TRUE(applyObjectFrameByName(posed, "run"));
    EXPECT_EQ(posed.vertices[0].localPosition, (Vec3{7, 7, 7}));
}

TEST(ModelReaders, FiguresComeAtAnyScaleAndWithoutChosenTriangles) {
    const uint32_t second = 1;
    const LoadedModel whole = accepted(readMd2FileAtScale(fileMd2(), 1));
    const LoadedModel part = accepted(readMd2File(fileMd2(), 1, {&second, 1}));
    const auto &faces = whole.groups[0].mesh.faces, &kept = part.groups[0].mesh.faces;
    ASSERT_EQ(faces.size(), 3u);
    ASSERT_EQ(kept.size(), 2u);
    EXPECT_EQ(kept[1].indices, faces[2].indices);
    EXPECT_EQ(part.groups[0].mesh.positions, whole.groups[0].mesh.positions);
    EXPECT_EQ(whole.groups[0].mesh.positions[0], (Vec3{2, 6, -4}));
    EXPECT_EQ(accepted(readMd3File(fileMd3(), 1)).groups[0].mesh.positions[0], (Vec3{1, -1, -2}));
}

TEST(ModelReaders, Vek3dBringsItsLampsAndWhatItTellsOfItself) {
    const LoadedModel model = accepted(readModelFile(
        vek3dFile(fields("INFO", 3, 4, 5, "TE2_", 7, "a.png"s, 64, 32, 0, 0, 2.f, 3.f, Zeros{64},
                         "MAT_", 0, -1, -1, 0, .5f, .25f, 1.f, Zeros{24}, chunksVek3d()))));
    EXPECT_EQ(model.materials[0].colours[0], (Vec3{.5f, .25f, 1}));
    EXPECT_EQ(model.info, (std::array<uint32_t, 3>{3, 4, 5}));
    ASSERT_EQ(model.nodes.size(), 1u);
    EXPECT_EQ(findModelGroupByName(model, "lamp"), &model.nodes[0]);
    EXPECT_EQ(findModelGroupByName(model, "sun"), nullptr);
    EXPECT_EQ(model.nodes[0].restTransform.translation, (Vec3{10, 0, 0}));
    EXPECT_EQ(model.textures[0].textureParams.width, 64u);
    EXPECT_EQ(model.textures[0].textureParams.scale[1], 3);
}

TEST(ModelReaders, ASkinIsCarriedByItsBones) {
    const auto node = [](int id, int parent, float x) {
        return fields(id, std::string("bone"), parent, x, 0.f, 0.f, Zeros{12}, 1.f, Zeros{52});
    };
    const auto influences = [](float offset, int bone, float weight) {
        return fields(0x10001, offset, 0.f, 0.f, bone, 0, weight);
    };
    const Bytes chunks =
        fields("MESH", 8, node(1, 0, 5), "MESH", 8, node(2, 1, 3), "MESH", 4, node(3, 0, 9), 3, 1,
               Zeros{60}, 0, 1, 2, 0, 0, 0, influences(1, 1, 1), influences(1, 2, .5f), 0, 0);
    const LoadedModel model = accepted(readModelFile(vek3dFile(chunks)));
    const ModelMesh& mesh = model.groups.at(0).mesh;
    ASSERT_EQ(mesh.skin.size(), 3u);
    EXPECT_EQ(model.nodes.size(), 2u);
    // The first bone stands still; the second is 3 from it, which is 5 from the origin.
    EXPECT_EQ(poseSkinnedMesh(model, mesh), (std::vector<Vec3>{{1, 0, 0}, {9, 0, 0}, {0, 0, 0}}));
}

TEST(ModelReaders, KeysPoseAGroupAndWhatHangsOnIt) {
    // The body stands at 5 and the arm at 7, whose shoulder is at 6.
    LoadedModel model;
    for (const int32_t id : {1, 2}) {
        ModelGroup& group = model.groups.emplace_back();
        group.id = id;
        group.parentId = id - 1;
        group.restTransform.translation = {id == 1 ? 5.0f : 2.0f, 0, 0};
        group.bindTransform.translation = {6, 0, 0};
        group.mesh.positions = {{1, 0, 0}};
        group.mesh.uvs.resize(1);
    }
    model.groups[0].keys = {{{}, {5, 0, 0}, 0}, {{}, {9, 0, 0}, 1}};
    model.groups[1].keys = {{{0, 0, 0, 1}, {}, 0}, {{0, 0, 0, 1}, {}, 1}}; // half a turn about z
    const struct {
        int32_t frame;
        float t, body, arm;
    } cases[]{{-1, 0, 6, 8}, {1, 0, 10, 8}, {2, 0, 6, 4}, {2, .5f, 8, 6}, {5, .25f, 9, 7}};
    for (const auto& [frame, t, body, arm] : cases) {
        poseModelAtFrame(model, frame, t);
        EXPECT_NEAR(createObjectFromGroup(model.groups[0]).vertices[0].localPosition.x, body, 1e-5)
            << frame;
        EXPECT_NEAR(createObjectFromGroup(model.groups[1]).vertices[0].localPosition.x, arm, 1e-5)
            << frame;
    }
}

TEST(ModelReaders, AMeshAndItsFramesFollowAParentThatComesLater) {
    const Object arm =
        createObjectFromGroup(accepted(readModelFile(vek3dFile(chunksVek3d()))).groups.at(1));
    EXPECT_EQ(arm.vertices[0].localPosition, (Vec3{8, -2, 3}));
    EXPECT_EQ(arm.morphFrames.at(0).vertices[0].position, (Vec3{8, -2, 3}));
    EXPECT_EQ(arm.morphFrames[0].name, "run");
}

TEST(ModelReaders, KeysOfVek3dComeWholeOrAsTurnsAndMoves) {
    const auto anim = [](int flags, int count, const Bytes& keys) {
        return fields("ANIM", -5, count, 0, flags, keys);
    };
    const Bytes chunks =
        fields(anim(0, 1, fields(0, 1.f, 2.f, 3.f, 0.f, 0.f, 0.f, 2.f)),
               anim(2, 2, fields(7, 4.f, 5.f, 6.f, 0, 7.f, 8.f, 9.f)),
               anim(1, 2, fields(7, 0.f, 3.f, 0.f, 0.f, 9, 1.f, 0.f, 0.f, 0.f)), chunksVek3d());
    const LoadedModel model = accepted(readModelFile(vek3dFile(chunks)));
    const std::vector<ModelKey>& keys = model.groups.at(0).keys;
    ASSERT_EQ(model.groups[0].name, "arm");
    ASSERT_EQ(keys.size(), 3u);
    const ModelKey expected[]{
        {{1, 0, 0, 0}, {7, 8, 9}, 0}, {{0, 0, 1, 0}, {4, 5, 6}, 7}, {{0, 1, 0, 0}, {0, 0, 0}, 9}};
    for (size_t i = 0; i < keys.size(); ++i) {
        EXPECT_EQ(keys[i].frame, expected[i].frame);
        EXPECT_EQ(keys[i].position, expected[i].position) << i;
        EXPECT_EQ(keys[i].rotation, expected[i].rotation) << i;
        EXPECT_TRUE(keys[i].hasRotation);
        EXPECT_EQ(keys[i].hasPosition, keys[i].frame != 9) << i;
    }
}

TEST(ModelReaders, EachNodeOfPcbGetsItsOwnMeshWithBonesKeysAndPicture) {
    const LoadedModel model = accepted(readPcbFile(pcbFile(chunksPcb())));
    ASSERT_EQ(model.groups.size(), 2u);
    const ModelGroup& two = model.groups[1];
    EXPECT_EQ(two.mesh.positions, model.groups[0].mesh.positions);
    EXPECT_EQ(model.textures.at(model.materialOf(two.mesh.faces[0])->texture).fileName, "oak.PNG");
    EXPECT_EQ(two.keys.at(0).position, (Vec3{1, 3, -2}));
    EXPECT_EQ(two.mesh.bones, (std::vector<uint8_t>{1, 0, 0}));
    const BoneNode& tip = two.skeleton.value().bones.at(1);
    EXPECT_EQ(tip.position, (Vec3{1, -3, 2}));
    EXPECT_EQ(tip.rotationKeys[0], (Quaternion{0, 1, 0, 0}));
}

TEST(PcbSkeleton, WhatDoesNotFitMovesWithItsNearestAncestor) {
    const struct {
        const char* what;
        int nodes;
        int (*parentOf)(int node);
        size_t bones;
        int boneOfLast;
    } cases[] = {
        {"a long chain", 100, [](int node) { return node - 1; }, 21, 20},
        {"two hands", 22, [](int node) { return node < 20 ? node - 1 : 19; }, 22, 21},
        {"a level that is too large", 33, [](int node) { return node < 20 ? node - 1 : 19; }, 20,
         19},
        {"an arm and a hand beside 13 bones of the face", 34,
         [](int node) { return node < 20 ? node - 1 : 18 + node / 33; }, 21, 20},
        {"too many children", 21, [](int node) { return node ? 0 : -1; }, 17, 0},
        {"a loop beside the root", 3, [](int node) { return node ? 3 - node : -1; }, 1, 0},
        {"a branch before a brother's", 6,
         [](int node) { return std::array{-1, 0, 0, 2, 1, 4}[node]; }, 6, 4},
        {"no root", 2, [](int node) { return 1 - node; }, 0, 0},
    };
    for (const auto& one : cases) {
        PcbTopology topology;
        std::map<int32_t, int32_t> parents;
        for (int node = 0; node < one.nodes; ++node) {
            topology.push_back({node, {}});
            parents[node] = one.parentOf(node);
        }
        const auto made = buildSkeletonFromPcbNodes(topology, parents);
        EXPECT_EQ(made ? made->skeleton.bones.size() : 0, one.bones) << one.what;
        EXPECT_EQ(made ? made->boneOfRecord.back() : 0, one.boneOfLast) << one.what;
    }
}

} // namespace
} // namespace korvane
