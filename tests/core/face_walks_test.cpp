// The walks and splits against their plain rules: search all faces for each neighbour, and
// compare each face with each.
#include "core/face_walks.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "closed_shapes.h"
#include "core/face_splits.h"
#include "core/mesh_limits.h"
#include "core/normals.h"
#include "core/precision.h"
#include "random_mesh.h"

using namespace korvane;

namespace {

Object meshWithNormals(uint32_t seed) {
    Object object = randomMesh(seed);
    computeObjectNormals(object);
    for (Face& face : object.faces) face.tag = 0;
    return object;
}

std::vector<uint32_t> tagsOf(const Object& object) {
    std::vector<uint32_t> tags;
    for (const Face& face : object.faces) tags.push_back(face.tag);
    return tags;
}

using Passes = std::function<bool(const Face& seed, const Face& face)>;

void walkPlainly(Object& object, uint32_t f, const Face& seed, uint32_t tag, const Passes& passes) {
    Face& face = object.faces[f];
    if (face.tag != 0 || !passes(seed, face)) return;
    face.tag = tag;
    for (int k = 0; k < 3; ++k) {
        const uint32_t a = face.indices[k], b = face.indices[(k + 1) % 3];
        for (uint32_t other = 0; other < object.faceCount(); ++other) {
            const auto& corners = object.faces[other].indices;
            bool holdsReverse = false;
            for (int j = 0; j < 3; ++j)
                holdsReverse |= corners[j] == b && corners[(j + 1) % 3] == a;
            if (other == f || !holdsReverse) continue;
            walkPlainly(object, other, seed, tag, passes);
            break;
        }
    }
}

// One row of numbers for each vertex and face, so that two pools can be compared whole.
std::vector<std::vector<float>> contentOf(const VertexFacePool& pool) {
    std::vector<std::vector<float>> rows;
    for (const Vertex& v : pool.vertices)
        rows.push_back({v.localPosition.x, v.localPosition.y, v.localPosition.z, v.normal.x,
                        v.normal.y, v.normal.z, v.uv.x, v.uv.y});
    for (const Face& f : pool.faces)
        rows.push_back({float(f.indices[0]), float(f.indices[1]), float(f.indices[2]),
                        float(f.group), float(f.texture)});
    return rows;
}

VertexFacePool splitPlanesPlainly(const Object& object) {
    VertexFacePool pool;
    std::vector<uint32_t> groups(object.faces.size());
    uint32_t group = 0;
    for (uint32_t seed = 0; seed < object.faceCount(); ++seed) {
        if (groups[seed]) continue;
        ++group;
        const Vec3 normal = object.faces[seed].normal;
        const float offset = dotVec3(object.corner(object.faces[seed], 0).localPosition, normal);
        for (uint32_t f = 0; f < object.faceCount(); ++f) {
            const Face& face = object.faces[f];
            const float other = dotVec3(object.corner(face, 0).localPosition, face.normal);
            if (f == seed ||
                (!groups[f] && dotVec3(normal, face.normal) > 1 - precision.distanceEpsilon &&
                 std::abs(offset - other) < precision.weldEpsilon))
                groups[f] = group;
        }
        std::vector<int64_t> newIndex(object.vertices.size(), -1);
        for (uint32_t f = 0; f < object.faceCount(); ++f)
            if (groups[f] == group)
                for (const uint32_t vertex : object.faces[f].indices) newIndex[vertex] = 0;
        for (uint32_t v = 0; v < object.vertexCount(); ++v) {
            if (newIndex[v] < 0) continue;
            newIndex[v] = int64_t(pool.vertices.size());
            pool.vertices.push_back(object.vertices[v]);
        }
        for (uint32_t f = 0; f < object.faceCount(); ++f) {
            if (groups[f] != group) continue;
            Face face = object.faces[f];
            for (uint32_t& index : face.indices) index = uint32_t(newIndex[index]);
            face.group = uint16_t(group);
            pool.faces.push_back(face);
        }
    }
    return pool;
}

// Two triangles over the edge from (0, 0, 0) to (0, 0, 1), bent by an angle.
Object bentPair(float degrees) {
    const float angle = degrees * 3.1415927f / 180;
    Object object =
        meshOf({{0, 0, 0}, {0, 0, 1}, {-1, 0, 0}, {std::cos(angle), std::sin(angle), 0}},
               {{0, 1, 2}, {1, 0, 3}});
    computeObjectNormals(object);
    return object;
}

} // namespace

TEST(FaceWalks, MarkWhatThePlainWalkMarks) {
    const auto within = [](float cosine) {
        return [cosine](const Face& seed, const Face& face) {
            return dotVec3(seed.normal, face.normal) > cosine || lengthVec3(face.normal) < 0.1f;
        };
    };
    const auto alike = [](const Face& seed, const Face& face) {
        return face.texture == seed.texture &&
               dotVec3(seed.normal, face.normal) > 1 - 0.1f * precision.distanceEpsilon;
    };
    struct Walk {
        decltype(&tagConnectedFaces) walk;
        Passes passes;
    };
    for (const Walk& c :
         std::vector<Walk>{{tagConnectedFaces, [](const Face&, const Face&) { return true; }},
                           {tagCoplanarFaces, within(1 - precision.distanceEpsilon)},
                           {tagFacesWithinAngle, within(0.8f)},
                           {tagSameMaterialFaces, alike}}) {
        for (uint32_t mesh = 0; mesh < 6; ++mesh) {
            Object object = meshWithNormals(mesh), plain = duplicateObject(object);
            const FaceNeighbours neighbours = findFaceNeighbours(trianglesOf(object));
            for (uint32_t seed = 0, tag = 1; seed < object.faceCount(); seed += 5, ++tag) {
                const bool wasFree = object.faces[seed].tag == 0;
                const MarkedFaces marked = c.walk(object, neighbours, seed, tag);
                const Face seedFace = plain.faces[seed];
                walkPlainly(plain, seed, seedFace, tag, c.passes);
                // A seed without a normal fails its own test, yet callers take it as marked.
                if (wasFree) plain.faces[seed].tag = tag;
                ASSERT_EQ(tagsOf(object), tagsOf(plain)) << "mesh " << mesh << ", seed " << seed;
                MarkedFaces expected;
                for (uint32_t face = 0; face < object.faceCount(); ++face)
                    if (object.faces[face].tag == tag) expected.push_back(face);
                ASSERT_EQ(marked, expected);
            }
        }
    }
}

TEST(FaceWalks, SmoothRegionsEndAtSharpEdges) {
    for (const auto& [degrees, count] :
         std::vector<std::pair<float, size_t>>{{30.0f, 2}, {40.0f, 1}}) {
        Object object = bentPair(degrees);
        const FaceNeighbours neighbours = findFaceNeighbours(trianglesOf(object));
        EXPECT_EQ(tagFacesWithinAngle(object, neighbours, 0, 7).size(), count) << degrees;
        EXPECT_TRUE(tagFacesWithinAngle(object, neighbours, 0, 8).empty()) << "marked before";
    }
    Object object = bentPair(0);
    const FaceNeighbours neighbours = findFaceNeighbours(trianglesOf(object));
    EXPECT_TRUE(tagConnectedFaces(object, neighbours, 0, 0).empty()) << "0 marks nothing";

    object.faces[1].tag = 3;
    EXPECT_EQ(regroupTaggedCoplanarFaces(object, neighbours, 0, 5, 0), (MarkedFaces{0}));
    object.faces[0].tag = 3;
    object.faces[0].group = 0;
    EXPECT_EQ(regroupTaggedCoplanarFaces(object, neighbours, 1, 5, 3), (MarkedFaces{0, 1}));
    EXPECT_EQ(object.faces[0].group, 5);
}

TEST(FaceWalks, APlaneNeedsNoConnection) {
    // Two squares side by side in one plane, a third above them.
    Object object;
    for (const Vec3 origin : {Vec3{0, 0, 0}, Vec3{5, 0, 0}, Vec3{0, 0, 1}}) {
        const uint32_t first = object.vertexCount(), face = object.faceCount();
        object.vertices.resize(first + 4);
        object.faces.resize(face + 2);
        object.vertices[first].localPosition = origin;
        object.vertices[first + 1].localPosition = origin + Vec3{0, 1, 0};
        object.vertices[first + 2].localPosition = origin + Vec3{1, 1, 0};
        object.vertices[first + 3].localPosition = origin + Vec3{1, 0, 0};
        object.faces[face].indices = {first, first + 1, first + 2};
        object.faces[face + 1].indices = {first, first + 2, first + 3};
    }
    computeObjectNormals(object);
    const FaceNeighbours neighbours = findFaceNeighbours(trianglesOf(object));
    EXPECT_EQ(tagCoplanarFaces(object, neighbours, 0, 1), (MarkedFaces{0, 1}));
    tagFacesInSeedPlane(object, 2, 2);
    EXPECT_EQ(tagsOf(object), (std::vector<uint32_t>{1, 1, 2, 2, 0, 0}));
    for (Face& face : object.faces) face.tag = 0;
    tagFacesInSeedPlane(object, 0, 4);
    EXPECT_EQ(tagsOf(object), (std::vector<uint32_t>{4, 4, 4, 4, 0, 0}));

    // Almost in the plane.
    for (int v = 8; v < 12; ++v) object.vertices[v].localPosition.z = 0.0005f;
    tagFacesInSeedPlane(object, 0, 4);
    EXPECT_EQ(object.faces[5].tag, 4u);
    groupFacesInSeedPlane(object, 0, 9);
    for (int face = 0; face < 6; ++face)
        EXPECT_EQ(object.faces[face].group, face < 4 ? 9 : 0) << face;
}

TEST(FaceSplits, PlanesAnswerAsThePlainComparisonDoes) {
    for (uint32_t mesh = 0; mesh < 20; ++mesh) {
        const Object object = meshWithNormals(mesh);
        VertexFacePool pool;
        ASSERT_TRUE(splitObjectIntoPlanarGroups(object, pool));
        EXPECT_EQ(contentOf(pool), contentOf(splitPlanesPlainly(object))) << "mesh " << mesh;
    }
}

TEST(FaceSplits, EachFaceGetsItsOwnCoordinatesNearZero) {
    Object object = bentPair(20);
    const float u[] = {2.3f, 2.7f, 3.1f, -0.5f};
    for (int v = 0; v < 4; ++v) object.vertices[v].uv = {u[v], 0};
    VertexFacePool pool;
    ASSERT_TRUE(splitFacesWithRebasedUvs(pool, object));
    ASSERT_EQ(pool.vertices.size(), 6u);
    const float expected[] = {2.3f - 3, 2.7f - 3, 3.1f - 3, 2.3f - 1, 2.7f - 1, -0.5f - 1};
    for (int v = 0; v < 6; ++v) EXPECT_EQ(pool.vertices[v].uv, (Vec2{expected[v], -1}));
    EXPECT_EQ(pool.faces[1].indices, (Triangle{4, 3, 5}));
    EXPECT_EQ(object.faces[1].group, 0) << "the selection of the source";
}

// More faces than 16-bit numbers tell apart, each with three vertices of its own.
TEST(FaceSplits, CountBeyondSixteenBits) {
    Object object = bentPair(20);
    object.faces.resize(70000, object.faces[1]);
    VertexFacePool pool;
    ASSERT_TRUE(splitFacesWithRebasedUvs(pool, object));
    EXPECT_EQ(pool.faces.size(), 70000u);
    EXPECT_EQ(pool.faces[69999].indices, (Triangle{209998, 209997, 209999}));
}

TEST(FaceSplits, WhatDoesNotFitIsRefusedWhole) {
    const Object object = bentPair(20);
    VertexFacePool pool;
    pool.faces.resize(maxMeshFaces - 1);
    EXPECT_FALSE(splitFacesWithRebasedUvs(pool, object));
    EXPECT_FALSE(splitObjectIntoPlanarGroups(object, pool));
    EXPECT_EQ(pool.faces.size(), maxMeshFaces - 1);
    EXPECT_TRUE(pool.vertices.empty());
}
