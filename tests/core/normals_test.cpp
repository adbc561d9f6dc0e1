// The smoothing against its plain rule, which compares each face with each vertex.
#include "core/normals.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "closed_shapes.h"
#include "core/object_geometry.h"
#include "core/point_grid.h"
#include "core/precision.h"
#include "random_mesh.h"

using namespace korvane;

namespace {

// Four vertices a side, two triangles a side, normals pointing outwards.
Object cubeOfSides() {
    Object cube;
    cube.faces.resize(12);
    for (uint32_t side = 0; side < 6; ++side) {
        const int axis = int(side) / 2;
        const float sign = side % 2 ? 1.0f : -1.0f;
        for (const Vec2 corner : {Vec2{-1, -1}, Vec2{-1, 1}, Vec2{1, 1}, Vec2{1, -1}}) {
            Vertex vertex;
            vertex.localPosition[axis] = sign;
            vertex.localPosition[(axis + 1) % 3] = corner.x * sign;
            vertex.localPosition[(axis + 2) % 3] = corner.y;
            cube.vertices.push_back(vertex);
        }
        addQuadFaces(cube, 2 * side, {4 * side, 4 * side + 1, 4 * side + 2, 4 * side + 3});
        cube.faces[2 * side].tag = cube.faces[2 * side + 1].tag = side;
    }
    return cube;
}

std::vector<Vec3> normalsOf(const Object& object) {
    std::vector<Vec3> normals;
    for (const Vertex& vertex : object.vertices) normals.push_back(vertex.normal);
    return normals;
}

void smoothPlainly(Object& object, uint32_t tag, bool byTable, float distance) {
    const auto takesPart = [&](const Face& face) { return tag == allTags || face.tag == tag; };
    std::vector<bool> receives(object.vertices.size(), byTable);
    for (const Face& face : object.faces)
        if (takesPart(face))
            for (const uint32_t vertex : face.indices) receives[vertex] = true;
    for (uint32_t v = 0; v < object.vertexCount(); ++v)
        if (receives[v]) object.vertices[v].normal = {};
    for (const Face& face : object.faces) {
        if (!takesPart(face)) continue;
        const Vec3 a = object.corner(face, 0).localPosition;
        const Vec3 b = object.corner(face, 1).localPosition;
        const Vec3 c = object.corner(face, 2).localPosition;
        const Vec3 normal = normalizeVec3(crossVec3(c - a, b - a));
        for (uint32_t v = 0; v < object.vertexCount(); ++v) {
            Vertex& vertex = object.vertices[v];
            if (!receives[v]) continue;
            for (const Vec3 corner : {a, b, c}) {
                if (!isCloser(corner, vertex.localPosition, distance)) continue;
                vertex.normal += normal;
                if (!byTable) break;
            }
        }
    }
}

void normalize(Object& object) {
    for (Vertex& vertex : object.vertices) vertex.normal = normalizeVec3(vertex.normal);
}

} // namespace

TEST(Normals, CubeSidesAreFlatUntilSmoothed) {
    Object cube = cubeOfSides();
    computeObjectNormals(cube);
    for (const Face& face : cube.faces) {
        for (int k = 0; k < 3; ++k) {
            EXPECT_EQ(cube.corner(face, k).normal, face.normal);
            EXPECT_EQ(dotVec3(face.normal, cube.corner(face, k).localPosition), 1);
        }
    }

    Object creased = cubeOfSides();
    smoothNormalsPerTag(creased);
    EXPECT_EQ(normalsOf(creased), normalsOf(cube));

    smoothObjectNormals(cube);
    for (const Vertex& a : cube.vertices)
        for (const Vertex& b : cube.vertices)
            EXPECT_EQ(a.normal == b.normal, a.localPosition == b.localPosition);
    // Each corner touches one or two triangles of a side, each of which counts once.
    for (const Vertex& vertex : cube.vertices)
        EXPECT_GT(dotVec3(vertex.normal, vertex.localPosition), 1.6f);
}

TEST(Normals, SmallFacesAreJudgedByTheirEdges) {
    const Vec3 up{0, 0, 1};
    // All corners in one place; a short edge leaves the corner opposite to it.
    Object point = meshOf({{}, {}, {}}, {{0, 1, 2}});
    point.faces[0].normal = up;
    computeObjectNormals(point);
    EXPECT_EQ(point.faces[0].normal, Vec3());
    EXPECT_EQ(point.vertices[0].normal, Vec3());

    Object sliver = meshOf({{0, 0, 0}, {0, 0.0005f, 0}, {1, 0, 0}}, {{0, 1, 2}});
    computeObjectNormals(sliver);
    EXPECT_EQ(sliver.faces[0].normal, up);
    EXPECT_TRUE(computeFaceNormal(sliver, 0));
    EXPECT_EQ(sliver.vertices[2].normal, up * 2);

    Object tiny = meshOf({{0, 0, 0}, {0, 0.0005f, 0}, {0.0005f, 0, 0}}, {{0, 1, 2}});
    computeObjectNormals(tiny);
    EXPECT_EQ(tiny.faces[0].normal, Vec3());
    EXPECT_FALSE(computeFaceNormal(tiny, 0));
    computeObjectWorldGeometry(tiny);
    computeWorldFaceNormals(tiny);
    EXPECT_EQ(tiny.faces[0].worldNormal, up);
}

TEST(Normals, ATagLeavesOtherFacesAlone) {
    Object object = randomMesh(3);
    for (Vertex& vertex : object.vertices) vertex.normal = {0, 2, 0};
    for (Face& face : object.faces) face.normal = {0, 3, 0};
    computeObjectNormals(object, 99);
    for (const Vertex& vertex : object.vertices) EXPECT_EQ(vertex.normal, (Vec3{0, 1, 0}));
    computeObjectNormals(object, 1);
    for (const Face& face : object.faces) {
        const bool untouched = face.normal == Vec3{0, 3, 0};
        EXPECT_EQ(untouched, face.tag != 1);
    }
}

TEST(Normals, SmoothingAnswersAsThePlainRuleDoes) {
    for (uint32_t seed = 0; seed < 12; ++seed) {
        const Object source = randomMesh(seed);
        const auto expectSame = [&](const char* what, auto fast, auto plain) {
            Object ours = duplicateObject(source), theirs = duplicateObject(source);
            fast(ours);
            plain(theirs);
            normalize(theirs);
            EXPECT_EQ(normalsOf(ours), normalsOf(theirs)) << what << ", mesh " << seed;
        };
        const float near = precision.weldEpsilon;
        expectSame(
            "object", [](Object& o) { smoothObjectNormals(o); },
            [&](Object& o) { smoothPlainly(o, allTags, false, near); });
        expectSame(
            "table", [](Object& o) { smoothObjectNormals(o, buildCoincidentVertexTable(o)); },
            [&](Object& o) { smoothPlainly(o, allTags, true, precision.distanceEpsilon); });
        expectSame(
            "tag", [](Object& o) { smoothTagNormals(o, 1); },
            [&](Object& o) { smoothPlainly(o, 1, false, near); });
        expectSame(
            "each tag", [](Object& o) { smoothNormalsPerTag(o); },
            [&](Object& o) {
                for (uint32_t tag = 0; tag < 4; ++tag) smoothPlainly(o, tag, false, near);
            });
    }
}
