#include "core/vertex_face_pool.h"

#include <gtest/gtest.h>

#include "core/mesh_limits.h"

using namespace korvane;

namespace {

// A triangle whose every field tells where it came from.
Object markedTriangle() {
    Object object;
    object.vertices.resize(3);
    for (uint32_t i = 0; i < 3; ++i) {
        Vertex& vertex = object.vertices[i];
        vertex.localPosition = {float(i), 0, 0};
        vertex.worldPosition = {float(i), 9, 9};
        vertex.normal = {0, 1, 0};
        vertex.worldNormal = {0, 0, 1};
        vertex.boneIndices = {4, 8, 0, 0};
        vertex.selectMark = 1;
    }
    Face face;
    face.indices = {0, 1, 2};
    face.normal = {0, 1, 0};
    face.worldNormal = {0, 0, 1};
    face.cornerUv = {Vec2{1, 1}, Vec2{2, 2}, Vec2{3, 3}};
    face.tag = 5;
    face.texture = 6;
    face.texture2 = 7;
    face.selectMark = 2;
    face.group = 9;
    face.lightmap = 10;
    face.lightmapCell = 11;
    object.faces.push_back(face);
    return object;
}

} // namespace

TEST(VertexFacePool, GathersObjectsInThreeWays) {
    const Object object = markedTriangle();
    struct Case {
        const char* what;
        decltype(&appendObjectToPoolLocal) append;
        std::array<uint32_t, 3> indices;
        Vec3 position, normal;
        Vec2 secondUv;
        uint32_t lightmap;
    };
    for (const Case& c : std::vector<Case>{
             {"local", appendObjectToPoolLocal, {10, 11, 12}, {2, 0, 0}, {0, 1, 0}, {2, 2}, 0},
             {"world", appendObjectToPoolWorld, {10, 11, 12}, {2, 9, 9}, {0, 0, 1}, {2, 2}, 10},
             {"inverted",
              appendObjectToPoolInverted,
              {10, 12, 11},
              {2, 0, 0},
              {0, -1, 0},
              {3, 3},
              0}}) {
        VertexFacePool pool;
        pool.vertices.resize(10);
        ASSERT_TRUE(c.append(pool, object));
        const Object made = createObjectFromPool(pool);
        ASSERT_EQ(made.vertexCount(), 13u);
        ASSERT_EQ(made.faceCount(), 1u);
        const Face& face = made.faces[0];
        const Vertex& vertex = made.vertices[12];
        EXPECT_EQ(face.indices, c.indices) << c.what;
        EXPECT_EQ(face.normal, c.normal) << c.what;
        EXPECT_EQ(face.cornerUv[1], c.secondUv) << c.what;
        EXPECT_EQ(face.lightmap, c.lightmap) << c.what;
        EXPECT_EQ(face.group, c.lightmap ? 9 : 0) << c.what;
        EXPECT_EQ(face.texture2, 7) << c.what;
        EXPECT_EQ(face.selectMark, 2) << c.what;
        EXPECT_EQ(vertex.localPosition, c.position) << c.what;
        EXPECT_EQ(vertex.normal, c.normal) << c.what;
        EXPECT_EQ(vertex.boneIndices[1], 8) << c.what;
        EXPECT_EQ(vertex.selectMark, 0) << c.what;
    }
}

TEST(VertexFacePool, RefusesBeforeItWrites) {
    const Object object = markedTriangle();
    VertexFacePool pool;
    pool.faces.resize(maxMeshFaces - 1);
    EXPECT_TRUE(appendObjectToPoolLocal(pool, object));
    EXPECT_FALSE(appendObjectToPoolLocal(pool, object));
    EXPECT_EQ(pool.faces.size(), maxMeshFaces);
    EXPECT_EQ(pool.vertices.size(), 3u);
    EXPECT_FALSE(checkMeshSize(maxMeshVertices + 1, 0));
}
