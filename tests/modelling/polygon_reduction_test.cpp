#include "modelling/polygon_reduction.h"

#include <gtest/gtest.h>

#include "../core/closed_shapes.h"
#include "core/weld.h"
#include "modelling/primitives.h"

using namespace korvane;

TEST(PolygonReduction, ThinsUntilNothingCanGoAndStaysSound) {
    Object ball = mergeVerticesByPosition(*buildSphereZMesh(3, 20));
    const Measures before = measuresOf(ball);
    for (int run = 0;; ++run) {
        auto next = reduceObjectPolygons(ball);
        if (!next) break;
        EXPECT_LT(next->faceCount(), ball.faceCount());
        ball = std::move(*next);
        const Measures after = measuresOf(ball);
        EXPECT_EQ(after.openEdges, 0u);
        EXPECT_EQ(after.euler, 2) << "run " << run;
        if (run >= 6) continue;
        EXPECT_GT(after.volume, 0.7 * before.volume);
        for (const Face& face : ball.faces) // none is turned inside out
            EXPECT_GT(dotVec3(face.normal, ball.corner(face, 0).localPosition), 0) << run;
    }
    EXPECT_LT(ball.faceCount(), 76u);
}

TEST(PolygonReduction, RingsKeepTheirHole) {
    Object ring = torusMesh(24, 12);
    for (int run = 0; run < 3; ++run) ring = *reduceObjectPolygons(ring);
    const Measures measures = measuresOf(ring);
    EXPECT_EQ(measures.openEdges, 0u);
    EXPECT_EQ(measures.euler, 0);
    EXPECT_LT(ring.faceCount(), 24u * 12 * 2 * 3 / 4);
}

TEST(PolygonReduction, FacesTellTheirSharedEdge) {
    Face face, beside, turned, apart;
    face.indices = {4, 5, 6};
    beside.indices = {8, 6, 5};
    turned.indices = {5, 6, 8};
    apart.indices = {6, 8, 9};
    EXPECT_EQ(findSharedEdge(face, beside), 1);
    EXPECT_EQ(findSharedEdge(beside, face), 1);
    EXPECT_EQ(findSharedEdge(face, turned), -1);
    EXPECT_EQ(findSharedEdge(face, apart), -1);
}

TEST(PolygonReduction, KeepsBordersAndSeams) {
    EXPECT_FALSE(reduceObjectPolygons(buildScriptBoxMesh(2, 2, 2)).ok());
    const Object grid = *buildGridMesh(6, 6, 12);
    const Object thinned = *reduceObjectPolygons(grid);
    EXPECT_NEAR(measuresOf(thinned).area, 36, 1e-4);
    EXPECT_EQ(measuresOf(thinned).openEdges, 48u);
    for (const Vertex& vertex : thinned.vertices) { // the texture stays in place
        EXPECT_NEAR(vertex.uv.x, vertex.localPosition.x / 6 + 0.5f, 1e-5f);
        EXPECT_NEAR(vertex.uv.y, vertex.localPosition.z / 6 + 0.5f, 1e-5f);
    }
}

TEST(PolygonReduction, AnimationsFollow) {
    Object ring = torusMesh(12, 8);
    for (const float height : {0.0f, 5.0f}) {
        MorphFrame& frame = ring.morphFrames.emplace_back();
        for (const Vertex& vertex : ring.vertices)
            frame.vertices.push_back({vertex.localPosition + Vec3{0, height, 0}, {}});
    }
    const Object thinned = *reduceObjectPolygons(ring);
    ASSERT_LT(thinned.vertexCount(), ring.vertexCount());
    for (uint32_t i = 0; i < thinned.vertexCount(); ++i) {
        const Vec3 still = thinned.vertices[i].localPosition;
        EXPECT_EQ(thinned.morphFrames[0].vertices[i].position, still);
        EXPECT_NEAR(thinned.morphFrames[1].vertices[i].position.y, still.y + 5, 1e-5f);
    }
}
