#include <gtest/gtest.h>

#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "formats/models/export_model.h"
#include "formats/models/model_formats.h"
#include "formats/models/records.h"

namespace korvane {
namespace {

// Three arms of the lengths 1, 2 and 3, so that no mirror image looks the same.
Object lopsided(uint32_t kind = kindInterior) {
    Object object;
    for (const Vec3 p : {Vec3{}, Vec3{1, 0, 0}, Vec3{0, 2, 0}, Vec3{0, 0, 3}}) {
        Vertex& vertex = object.vertices.emplace_back();
        vertex.localPosition = p;
        vertex.uv = {p.x / 2, p.y / 8};
    }
    for (const uint32_t i : {0, 1, 2})
        object.faces.emplace_back().indices = {0, 1 + i, 1 + (i + 1) % 3};
    object.attribute = kind;
    computeObjectNormals(object);
    return object;
}

Bytes exported(const ModelExportSource& source, ModelFormat format,
               ModelExportOptions options = {}) {
    return writeModel(prepareExportModel(source, format, options), format);
}

TEST(ModelWriters, ATurnedAndMovedSceneComesBackAsItStood) {
    Object room = lopsided(), body = lopsided(kindPlain), added = lopsided(kindFixed), empty;
    float step = 1;
    for (Object* object : {&room, &body, &added}) {
        object->position = Vec3{100, -20, 3} * step;
        object->rotation = Vec3{10, 40, 70} * step++;
        computeObjectWorldGeometry(*object);
    }
    // As a baked body stands at a later key.
    const Placement fallen = composePlacement(added);
    added.worldMatrix = fallen.positions;
    added.rotationMatrix = fallen.normals;
    added.matrixMode = placedByWorldMatrix;
    added.rotation = {};
    const struct {
        ModelFormat format;
        Result<LoadedModel> (*read)(ByteView);
        float scale;
        bool turnsBodies, keepMappingV;
    } cases[] = {{ModelFormat::vek3d, readModelFile, 1, false, true},
                 {ModelFormat::pcb, readPcbFile, 1, false, false},
                 {ModelFormat::x, readXTextFile, 1, true, false},
                 {ModelFormat::threeDs, read3dsFile, 10, true, false}};
    for (const auto& one : cases) {
        SCOPED_TRACE(int(one.format));
        const auto model = one.read(exported({{&room, &empty, &body}, {&added}}, one.format,
                                             {.keepMappingV = one.keepMappingV}));
        ASSERT_TRUE(model) << model.reason();
        ASSERT_EQ(model->groups.size(), 3u);
        size_t number = 0;
        for (const Object* was : {&room, &body, &added}) {
            const Object back = createObjectFromGroup(model->groups[number++]);
            for (size_t i = 0; i < was->vertices.size(); ++i) {
                const Vertex& vertex = back.vertices.at(i);
                EXPECT_LT(
                    lengthVec3(vertex.localPosition * one.scale - was->vertices[i].worldPosition),
                    2e-3);
                EXPECT_EQ(vertex.uv, was->vertices[i].uv);
            }
            EXPECT_NEAR(dotVec3(back.faces[0].normal, was->faces[0].worldNormal),
                        one.turnsBodies && was == &body ? -1 : 1, 1e-3);
        }
    }
}

TEST(ModelWriters, AProgramWritesMeshesWithoutAScene) {
    const Object mesh = lopsided();
    Object placed = duplicateObject(mesh);
    placed.position = {5, -20, 3};
    placed.rotation = {10, 40, 70};
    computeObjectWorldGeometry(placed);
    LoadedModel model;
    const auto add = [&](int32_t id, const char* name, const Matrix4& matrix) {
        addModelGroupFromObject(model, id, name, mesh, matrix, ModelFormat::vek3d);
    };
    add(3, "first", composePlacement(placed).positions);
    add(7, "other", {});
    add(3, "again", composePlacement(placed).positions);
    const auto read = readModelFile(writeModel(model, ModelFormat::vek3d));
    ASSERT_TRUE(read) << read.reason();
    ASSERT_EQ(read->groups.size(), 2u);
    EXPECT_EQ(read->groups[0].name, "again");
    const Object back = createObjectFromGroup(read->groups[0]);
    for (size_t i = 0; i < placed.vertices.size(); ++i) {
        const Vec3 was = placed.vertices[i].worldPosition;
        EXPECT_LT(lengthVec3(back.vertices.at(i).localPosition - was), 1e-4f);
    }
}

TEST(ModelWriters, TextsAreAsOtherProgramsExpectThem) {
    Object body = lopsided(kindPlain);
    body.position = {0, -5, 1};
    body.faces[0].texture = -1;
    body.faces[1].texture = 2;
    body.vertices[0].normal = body.vertices[0].normal * 0.7f; // other programs want length 1
    const std::pair<ModelFormat, const char*> cases[] = {
        {ModelFormat::asc, "Named object: \"OBJECT n\xB0"
                           "0\"\r\nTri-mesh, Vertices: 4     Faces: 3\r\nVertex list\r\n"},
        {ModelFormat::asc,
         "Vertex    2:\t X:0.000000\t Y:-3.000000\t Z:1.000000\t U:0.000000\t V:0.250000\t\r\n"},
        {ModelFormat::asc, "Face list\r\nFace    0:\t A:0\t B:2\t C:1\t AB:1\t BC:1\t CA:1\r\n"},
        {ModelFormat::x, "\tFrame OBJECT_n_0 {"},
        {ModelFormat::x, ",0.000,5.000,1.000,1.000;;\r\n"},
        {ModelFormat::x, "MeshNormals {\r\n\t\t\t\t4;\r\n\t\t\t\t0.577;-0.577;0.577;,"},
        {ModelFormat::x,
         "List {\r\n\t\t\t\t3;\r\n\t\t\t\t3;\r\n\t\t\t\t0,\r\n\t\t\t\t2,\r\n\t\t\t\t0;\r\n"},
    };
    for (const auto& [format, part] : cases)
        EXPECT_PRED_FORMAT2(testing::IsSubstring, part,
                            std::string(textOfBytes(exported({{&body}}, format))));
}

TEST(ModelWriters, AMeshTooLargeFor3dsGoesOutInPieces) {
    Object strip;
    strip.vertices.resize(70'000);
    for (uint32_t i = 0; i < strip.vertexCount(); ++i) {
        strip.vertices[i].localPosition.x = float(i);
        if (i >= 2) strip.faces.emplace_back().indices = {i - 2, i - 1, i};
    }
    const Bytes file = exported({{&strip}}, ModelFormat::threeDs);
    BlockStreamReader length{file, 2};
    EXPECT_EQ(readBlockStreamU32(length), file.size())
        << "with anything behind the main chunk, other programs refuse the file";
    const auto model = read3dsFile(file);
    ASSERT_TRUE(model) << model.reason();
    size_t faces = 0;
    for (const ModelGroup& piece : model->groups)
        for (const ModelFace& face : piece.mesh.faces)
            ASSERT_NEAR(piece.mesh.positions[face.indices[1]].x * 10, ++faces, 0.1);
    EXPECT_EQ(faces, strip.faces.size());
}

TEST(ModelWriters, Vek3dKeepsFramesAndThePicturesBehindAGapInTheSlots) {
    Object figure = lopsided();
    figure.faces[1].texture = 3;
    figure.morphFrames = {{"stand", std::vector<MorphVertex>(4)},
                          {"run", std::vector<MorphVertex>(4)}};
    for (int i = 0; i < 4; ++i)
        figure.morphFrames[0].vertices[i].position = figure.vertices[i].localPosition;
    figure.morphFrames[1].vertices[2].position = {0, 2, 3};
    std::vector<TextureSlot> textures(4);
    textures[0].used = textures[3].used = true;
    textures[3].fileName = "oak.png";

    const auto model = readModelFile(
        exported({{&figure}, {}, textures}, ModelFormat::vek3d, {.exportTextureNames = true}));
    ASSERT_TRUE(model) << model.reason();
    const ModelGroup& group = model->groups[0];
    EXPECT_EQ(model->textures.at(model->materialOf(group.mesh.faces[1])->texture).fileName,
              "oak.png");
    const Object back = createObjectFromGroup(group);
    EXPECT_EQ(back.vertices[2].uv, figure.vertices[2].uv);
    EXPECT_EQ(back.vertices[2].localPosition, figure.vertices[2].localPosition);
    EXPECT_EQ(back.morphFrames.at(1).name, "run");
    EXPECT_LT(lengthVec3(back.morphFrames[1].vertices[2].position - Vec3{0, 2, 3}), 0.005);
    for (int i = 0; i < 4; ++i)
        EXPECT_EQ(back.morphFrames[0].vertices[i].position, back.vertices[i].localPosition)
            << "a scene file keeps only the frames";
}

TEST(ModelWriters, Vek3dLeavesOutWhatItsFlagsSay) {
    LoadedModel model;
    ModelGroup& group = model.groups.emplace_back();
    group.mesh.positions = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
    group.mesh.uvs.resize(3);
    group.mesh.faces = {{{0, 1, 2}}};
    group.mesh.morphFrames = {{"run", group.mesh.positions}};
    const auto framesWith = [&](uint32_t flags) {
        const auto back = readModelFile(writeVek3dModel(model, flags));
        return back ? int(back->groups[0].mesh.morphFrames.size()) : -1;
    };
    EXPECT_EQ(framesWith(0), 1);
    EXPECT_EQ(framesWith(vek3dFastCompression), 1);
    EXPECT_EQ(framesWith(vek3dWithoutFrames), 0);
    EXPECT_EQ(framesWith(vek3dFramesAlone), -1);
}

} // namespace
} // namespace korvane
