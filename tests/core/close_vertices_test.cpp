#include "core/close_vertices.h"

#include <gtest/gtest.h>

#include "closed_shapes.h"
#include "core/point_grid.h"
#include "core/precision.h"
#include "core/weld.h"
#include "random_mesh.h"

using namespace korvane;

namespace {

bool isSmallAndInside(const Object& mesh, const FaceNeighbours& neighbours, const Face& face,
                      float distance) {
    int shortEdges = 0;
    for (int k = 0; k < 3; ++k)
        shortEdges += isCloser(mesh.corner(face, k).localPosition,
                               mesh.corner(face, (k + 1) % 3).localPosition, distance);
    if (shortEdges < 2) return false;
    for (uint32_t other = 0; other < mesh.faceCount(); ++other)
        for (const uint32_t corner : mesh.faces[other].indices)
            for (const uint32_t own : face.indices)
                if (corner == own)
                    for (const int32_t neighbour : neighbours[other])
                        if (neighbour < 0) return false;
    return true;
}

// Starts anew after each collapse: weld everything, look at all faces.
uint32_t mergePlainly(Object& object, float distance) {
    for (uint32_t collapsed = 0;; ++collapsed) {
        Object mesh = weldObjectVerticesDefault(object);
        const FaceNeighbours neighbours = findFaceNeighbours(trianglesOf(mesh));
        const auto small = std::find_if(mesh.faces.begin(), mesh.faces.end(), [&](const Face& f) {
            return isSmallAndInside(mesh, neighbours, f, distance);
        });
        if (small == mesh.faces.end()) {
            if (collapsed) object = std::move(mesh);
            return collapsed;
        }
        Triangle corners = small->indices;
        std::sort(corners.begin(), corners.end());
        Vec3 middle;
        for (const uint32_t i : corners) middle += mesh.vertices[i].localPosition;
        for (const uint32_t i : corners) mesh.vertices[i].localPosition = middle / 3;
        object = weldObjectByDistance(mesh, precision.distanceEpsilon);
        std::erase_if(object.faces, [](const Face& face) {
            const auto [a, b, c] = face.indices;
            return a == b || b == c || c == a;
        });
    }
}

} // namespace

TEST(CloseVertices, MergeAsThePlainSeriesDoes) {
    uint32_t collapsedInAll = 0;
    for (uint32_t seed = 0; seed < 60; ++seed) {
        Object object = seed % 3 ? torusMesh(10 + seed % 5, 6) : randomMesh(seed);
        std::mt19937 random(seed);
        for (Vertex& vertex : object.vertices) // some faces shrink to almost nothing
            if (random() % 4 == 0)
                vertex.localPosition =
                    object.vertices[random() % object.vertices.size()].localPosition +
                    Vec3{0.0004f * float(random() % 9), 0, 0};
        const float distance = 0.5f * float(1 + seed % 4);
        Object plain = duplicateObject(object);
        const uint32_t collapsed = mergeCloseVertices(object, distance);
        EXPECT_EQ(collapsed, mergePlainly(plain, distance)) << "seed " << seed;
        EXPECT_EQ(positionsOf(object), positionsOf(plain)) << "seed " << seed;
        EXPECT_EQ(trianglesOf(object), trianglesOf(plain)) << "seed " << seed;
        collapsedInAll += collapsed;
    }
    EXPECT_GT(collapsedInAll, 300u);
}

TEST(CloseVertices, ThinOutAClosedMeshAndKeepItClosed) {
    Object ring = torusMesh(60, 30);
    ring.name = "ring";
    ring.text = "LINK:hinge\n";
    ring.faces[0].texture2 = 3;
    ring.morphFrames.push_back({"frame", std::vector<MorphVertex>(ring.vertices.size())});
    for (size_t i = 0; i < ring.vertices.size(); ++i)
        ring.morphFrames[0].vertices[i].position = ring.vertices[i].localPosition;
    EXPECT_EQ(mergeCloseVertices(ring, 0.01f), 0u);
    EXPECT_EQ(ring.faces.size(), 3600u);

    EXPECT_GT(mergeCloseVertices(ring, 0.25f), 100u);
    EXPECT_LT(ring.faces.size(), 3000u);
    EXPECT_EQ(measuresOf(ring).openEdges, 0u);
    EXPECT_EQ(ring.name, "ring");
    EXPECT_EQ(ring.text, "LINK:hinge\n");
    EXPECT_EQ(ring.morphFrames[0].vertices.size(), ring.vertices.size());
}

TEST(CloseVertices, BordersStay) {
    Object quad = meshOf({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, {{0, 1, 2}, {0, 2, 3}});
    EXPECT_EQ(mergeCloseVertices(quad, 100), 0u);
    Object nothing;
    EXPECT_EQ(mergeCloseVertices(nothing, 100), 0u);
}
