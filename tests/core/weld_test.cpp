// The welds against their plain rules, which compare each vertex with each.
#include "core/weld.h"

#include <gtest/gtest.h>

#include <ctime>
#include <functional>

#include "closed_shapes.h"
#include "core/precision.h"
#include "core/weld_map.h"
#include "random_mesh.h"

using namespace korvane;

namespace {

using Alike = std::function<bool(uint32_t, uint32_t)>;

WeldMap weldPlainly(const std::vector<Vec3>& positions, float distance, WeldRule rule,
                    const Alike& alike) {
    WeldMap weld;
    for (uint32_t i = 0; i < positions.size(); ++i) {
        weld.push_back(i);
        for (uint32_t j = 0; j < i; ++j) {
            if (rule != WeldRule::followLast && weld[j] != j) continue;
            if (!isCloser(positions[i], positions[j], distance) || !alike(i, j)) continue;
            weld[i] = weld[j];
            if (rule == WeldRule::firstKept) break;
        }
    }
    return weld;
}

// Two triangles that meet through doubled vertices, 0-3 and 2-4.
Object seam(Vec2 uvApart = {}, Vec2 lightmapUvApart = {}) {
    Object object = meshOf({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 0, 0}, {1, 1, 0}, {0, 1, 0}},
                           {{0, 1, 2}, {3, 4, 5}});
    for (const uint32_t i : {3, 4}) {
        object.vertices[i].uv = uvApart;
        object.vertices[i].lightmapUv = lightmapUvApart;
    }
    return object;
}

Object withFrames(Object object) {
    for (const float height : {0.0f, 5.0f}) {
        MorphFrame& frame = object.morphFrames.emplace_back();
        for (const Vertex& vertex : object.vertices)
            frame.vertices.push_back({vertex.localPosition + Vec3{0, 0, height}, {}});
    }
    return object;
}

} // namespace

TEST(Weld, MergesAsThePlainSearchDoes) {
    for (uint32_t seed = 0; seed < 12; ++seed) {
        const Object mesh = randomMesh(seed);
        const std::vector<Vec3> positions = positionsOf(mesh);
        for (const float distance : {1e-5f, 1e-3f, 0.9f, 1.0f, 2.5f, 100.0f}) {
            for (const WeldRule rule :
                 {WeldRule::followLast, WeldRule::firstKept, WeldRule::lastKept}) {
                EXPECT_EQ(
                    findWeld(positions, distance, rule),
                    weldPlainly(positions, distance, rule, [](uint32_t, uint32_t) { return true; }))
                    << "seed " << seed << ", distance " << distance << ", rule " << int(rule);
            }
            const Alike alike = [&](uint32_t i, uint32_t j) {
                return lengthVec2(mesh.vertices[i].uv - mesh.vertices[j].uv) < 1.2f;
            };
            EXPECT_EQ(findTexturedWeld(mesh, distance, 1.2f, alike),
                      weldPlainly(positions, distance, WeldRule::firstKept, alike))
                << "seed " << seed << ", distance " << distance;
        }
    }
}

TEST(Weld, VerticesMayFollowOneAnother) {
    const std::vector<Vec3> row{{0, 0, 0}, {0.0009f, 0, 0}, {0.0018f, 0, 0}};
    EXPECT_EQ(findWeld(row, 0.001f, WeldRule::followLast), (WeldMap{0, 0, 0}));
    EXPECT_EQ(findWeld(row, 0.001f, WeldRule::firstKept), (WeldMap{0, 0, 2}));
    const std::vector<Vec3> pair{{0, 0, 0}, {0.5f, 0, 0}};
    EXPECT_EQ(findWeld(pair, 0.5f, WeldRule::followLast), (WeldMap{0, 1})); // exactly as far apart
}

TEST(Weld, TextureCoordinatesDecideAtASeam) {
    struct Case {
        const char* what;
        Object welded;
        size_t vertices;
    };
    std::vector<Case> cases;
    cases.push_back({"same coordinates", mergeCoincidentVertices(seam()), 4});
    cases.push_back({"0.1 apart", mergeCoincidentVertices(seam({0.1f, 0})), 6});
    cases.push_back({"lightmaps 0.1 apart", mergeCoincidentVertices(seam({}, {0.1f, 0})), 6});
    cases.push_back({"not compared", mergeVerticesByPosition(seam({0.1f, 0})), 4});
    cases.push_back({"squares compared", weldObjectVerticesDefault(seam({0.02f, 0.02f})), 4});
    cases.push_back({"squares too far", weldObjectVerticesDefault(seam({0.03f, 0.03f})), 6});
    cases.push_back({"animated, distance compared",
                     weldObjectVerticesDefault(withFrames(seam({0.02f, 0.02f}))), 6});
    cases.push_back({"distance", mergeVerticesByPositionAndUv(seam({0.02f, 0}), 0.1f, 0.03f), 4});
    for (const auto& [what, welded, vertices] : cases) {
        EXPECT_EQ(welded.vertices.size(), vertices) << what;
        EXPECT_EQ(welded.faces.size(), 2u) << what;
    }
}

TEST(Weld, OnlyTheWeldByDistanceKeepsFacesWithTwoEqualCorners) {
    const Object slivers = meshOf({{0, 0, 0}, {1e-6f, 0, 0}, {0, 1e-6f, 0}, {1, 1, 0}},
                                  {{0, 1, 2}, {0, 1, 3}, {3, 1, 2}});
    const Object welded = weldObjectByDistance(slivers, 0.001f);
    EXPECT_EQ(trianglesOf(welded), (std::vector<Triangle>{{0, 0, 1}, {1, 0, 0}}));
    EXPECT_TRUE(mergeCoincidentVertices(slivers).faces.empty());
    EXPECT_TRUE(weldObjectVerticesDefault(slivers).faces.empty());
}

TEST(Weld, AnAnimatedObjectStaysAnimated) {
    Object source = withFrames(seam());
    source.name = "door";
    source.text = "LINK:hinge\n";
    source.position = {1, 2, 3};
    source.morphFrames[0].name = "closed";
    source.vertices[2].boneIndices[0] = 8;
    source.faces[1].texture2 = 7;
    source.faces[1].group = 5;
    source.vertices[3].localPosition.z = 1e-6f;

    const Object byDistance = weldObjectByDistance(source, 0.001f);
    EXPECT_EQ(byDistance.faces[0].group, 0); // the selection, not a number of the weld
    EXPECT_EQ(byDistance.faces[1].group, 5);
    for (const Object& welded :
         {weldObjectByDistance(source, 0.001f), weldObjectVerticesDefault(source),
          mergeVerticesByPosition(source)}) {
        EXPECT_EQ(welded.name, "door");
        EXPECT_EQ(welded.text, "LINK:hinge\n");
        EXPECT_EQ(welded.position, (Vec3{1, 2, 3}));
        EXPECT_EQ(welded.vertices[2].boneIndices[0], 8);
        EXPECT_EQ(welded.faces[1].texture2, 7);
        ASSERT_EQ(welded.frameCount(), 2u);
        EXPECT_EQ(welded.morphFrames[0].name, "closed");
        for (const MorphFrame& frame : welded.morphFrames)
            EXPECT_EQ(frame.vertices.size(), welded.vertices.size());
        EXPECT_EQ(welded.morphFrames[1].vertices[3].position, (Vec3{0, 1, 5}));
    }
    EXPECT_EQ(weldObjectVerticesDefault(source).morphFrames[1].vertices[3].normal,
              (Vec3{0, 0, -1}));
}

// A ring of 80,000 faces with three vertices of its own for each: far more than 16 bits count.
TEST(Weld, LargeMeshesClose) {
    const Object ring = torusMesh(200, 200);
    Object soup;
    for (const Face& face : ring.faces) {
        const uint32_t n = soup.vertexCount();
        for (int k = 0; k < 3; ++k) soup.vertices.push_back(ring.corner(face, k));
        soup.faces.emplace_back().indices = {n, n + 1, n + 2};
    }
    for (const Object& welded : {weldObjectByDistance(soup, 0.001f), mergeCoincidentVertices(soup),
                                 weldObjectVerticesDefault(soup)}) {
        EXPECT_EQ(welded.vertices.size(), 40000u);
        EXPECT_EQ(welded.faces.size(), 80000u);
        const Measures measures = measuresOf(welded);
        EXPECT_EQ(measures.openEdges, 0u);
        EXPECT_EQ(measures.euler, 0);
        EXPECT_NEAR(measures.volume, 2 * 3 * 3.14159 * 3.14159, 0.05);
    }
}

// As an object scaled to nothing has them.
TEST(Weld, ManyVerticesAtOnePlaceTakeNoLonger) {
    Object object;
    object.vertices.resize(100000);
    for (uint32_t i = 0; i < object.vertexCount(); ++i)
        object.vertices[i].uv = {float(i % 300), float(i / 300)};
    const std::clock_t start = std::clock();
    EXPECT_EQ(mergeCoincidentVertices(object).vertices.size(), 100000u);
    EXPECT_LT(double(std::clock() - start) / CLOCKS_PER_SEC, 10.0);
}
