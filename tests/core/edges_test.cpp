// The edge tools against the plain rules: compare each edge with each.
#include "core/boundary.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

using namespace korvane;

namespace {

using Edge = std::pair<uint32_t, uint32_t>;
using Edges = std::vector<Edge>;

Edges pairsOf(const std::vector<EdgeEntry>& entries) {
    Edges pairs;
    for (const EdgeEntry& entry : entries) pairs.push_back({entry.a, entry.b});
    return pairs;
}

Edge edgeOf(const Triangle& corners, int edge) { return {corners[edge], corners[(edge + 1) % 3]}; }

Edge reversed(Edge edge) { return {edge.second, edge.first}; }

// Few vertices give edges with many faces, faces with equal corners and faces met twice.
std::vector<Triangle> randomTriangles(uint32_t seed, uint32_t vertices, size_t faces) {
    std::mt19937 random(seed);
    std::vector<Triangle> triangles(faces);
    for (Triangle& corners : triangles)
        for (uint32_t& corner : corners) corner = random() % vertices;
    return triangles;
}

struct PlainSet {
    Edges open, closed;
};

PlainSet plainBoundary(const std::vector<Triangle>& triangles) {
    PlainSet set;
    for (const Triangle& corners : triangles) {
        for (int k = 0; k < 3; ++k) {
            const Edge edge = edgeOf(corners, k);
            if (edge.first == edge.second) continue;
            const auto found = std::find(set.open.begin(), set.open.end(), reversed(edge));
            if (found == set.open.end()) {
                set.open.push_back(edge);
            } else {
                set.closed.push_back(*found);
                set.open.erase(found);
            }
        }
    }
    return set;
}

int32_t plainFaceAcross(const std::vector<Triangle>& triangles, uint32_t face, int edge) {
    const Edge wanted = reversed(edgeOf(triangles[face], edge));
    for (uint32_t other = 0; other < triangles.size(); ++other)
        for (int k = 0; k < 3; ++k)
            if (other != face && edgeOf(triangles[other], k) == wanted) return int32_t(other);
    return -1;
}

} // namespace

TEST(Edges, BoundaryKeepsWindingAndOrder) {
    const EdgeSet quad = findBoundary(std::vector<Triangle>{{0, 1, 2}, {2, 1, 3}});
    EXPECT_EQ(pairsOf(quad.open), (Edges{{0, 1}, {2, 0}, {1, 3}, {3, 2}}));
    EXPECT_EQ(pairsOf(quad.closed), (Edges{{1, 2}}));

    // A weld leaves faces with two equal corners: their two real edges close each other.
    const EdgeSet sliver = findBoundary(std::vector<Triangle>{{4, 4, 5}});
    EXPECT_TRUE(sliver.open.empty());
}

TEST(Edges, AnswerAsThePlainSearchDoes) {
    for (const auto& [vertices, faces] :
         std::vector<std::pair<uint32_t, size_t>>{{3, 40}, {9, 200}, {60, 300}, {5000, 300}}) {
        const auto triangles = randomTriangles(vertices, vertices, faces);
        const PlainSet plain = plainBoundary(triangles);
        const EdgeSet set = findBoundary(triangles);
        EXPECT_EQ(pairsOf(set.open), plain.open) << vertices << " vertices";
        EXPECT_EQ(pairsOf(set.closed), plain.closed) << vertices << " vertices";

        const EdgeMap map(triangles);
        const FaceNeighbours neighbours = findFaceNeighbours(triangles);
        Edges numbered;
        for (uint32_t face = 0; face < triangles.size(); ++face) {
            for (int k = 0; k < 3; ++k) {
                ASSERT_EQ(neighbours[face][k], plainFaceAcross(triangles, face, k));
                const Edge edge = edgeOf(triangles[face], k);
                const auto found = std::find_if(numbered.begin(), numbered.end(), [&](Edge e) {
                    return e == edge || e == reversed(edge);
                });
                ASSERT_EQ(map.edgeOf(face, k), uint32_t(found - numbered.begin()));
                if (found == numbered.end()) numbered.push_back(edge);

                const auto holders = map.facesWith(edge.first, edge.second);
                EXPECT_TRUE(std::is_sorted(holders.begin(), holders.end()));
                EXPECT_TRUE(std::binary_search(holders.begin(), holders.end(), face));
            }
        }
        EXPECT_EQ(pairsOf(map.edges()), numbered);
        EXPECT_TRUE(map.facesWith(vertices, 0).empty());
    }
}
