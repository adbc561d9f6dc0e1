#include "physics/physic_instance.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "../core/closed_shapes.h"
#include "../core/random_mesh.h"
#include "core/object_geometry.h"
#include "core/point_grid.h"
#include "core/precision.h"
#include "physics/env_physic.h"

using namespace korvane;

namespace {

using Edge = std::pair<uint32_t, uint32_t>;
using Edges = std::vector<Edge>;
using Marks = std::vector<std::array<int32_t, 3>>;

Edges edgesOf(const Object& object) {
    Edges edges;
    for (const EdgeEntry& edge : object.collisionEdges.open) edges.push_back({edge.a, edge.b});
    return edges;
}

Marks marksOf(const Object& object) {
    Marks marks;
    for (const Face& face : object.faces) marks.push_back(face.neighbours);
    return marks;
}

} // namespace

TEST(CollisionMesh, ListsEdgesAsThePlainSearchDoes) {
    for (uint32_t seed = 0; seed < 30; ++seed) {
        Object object = randomMesh(seed);
        prepareCollisionMesh(object);

        std::vector<uint32_t> map;
        for (uint32_t i = 0; i < object.vertexCount(); ++i) {
            map.push_back(i);
            for (uint32_t j = 0; j < i; ++j)
                if (map[j] == j &&
                    isCloser(object.vertices[i].localPosition, object.vertices[j].localPosition,
                             precision.weldEpsilon))
                    map[i] = j;
        }
        Edges edges;
        const auto has = [&](Edge edge) {
            return std::find(edges.begin(), edges.end(), edge) != edges.end();
        };
        const auto edgeOf = [&](const Face& face, int k) -> Edge {
            return {map[face.indices[k]], map[face.indices[(k + 1) % 3]]};
        };
        for (const Face& face : object.faces)
            for (int k = 0; k < 3; ++k)
                if (const auto [a, b] = edgeOf(face, k); !has({b, a})) edges.push_back({a, b});
        Marks marks;
        for (const Face& face : object.faces)
            marks.push_back({has(edgeOf(face, 0)), has(edgeOf(face, 1)), has(edgeOf(face, 2))});
        EXPECT_EQ(edgesOf(object), edges) << "seed " << seed;
        EXPECT_EQ(marksOf(object), marks) << "seed " << seed;
    }
}

TEST(CollisionMesh, AClosedMeshHasEachEdgeOnce) {
    Object ring = torusMesh(20, 10);
    prepareCollisionMesh(ring);
    EXPECT_EQ(ring.collisionEdges.open.size(), 600u);
    Object triangle = meshOf({{0, 0, 0}, {3, 0, 0}, {0, 0, 3}}, {{0, 1, 2}});
    prepareCollisionMesh(triangle);
    EXPECT_FLOAT_EQ(triangle.faces[0].collisionRadius, std::sqrt(5.0f));
}

TEST(PhysicInstance, StandsWhereItsObjectStands) {
    Object mesh = cubeMesh();
    mesh.position = {10, 0, 0};
    mesh.rotation = {0, 90, 0};
    EnvPhysic env;
    addInstanceToEnvPhysic(env, cubeMesh(), 0.2f, 0.3f, 8);
    Object& wall = addInstanceToEnvPhysic(env, std::move(mesh), 0.5f, 0.6f, 8);
    const PhysicInstance& instance = env.instances[1];
    EXPECT_EQ(instance.previousPosition, wall.position);
    EXPECT_EQ(instance.previousRotation, wall.rotation);
    EXPECT_EQ(instance.friction, 0.6f);

    FoundNumbers faces;
    queryFaceKdTreeForBody(instance.faceTree, {10, 0, 0}, 3, instance.matrix, faces);
    EXPECT_EQ(faces.list().size(), 12u);
    wall.position = {-10, 0, 0};
    updateInstanceTransform(env.instances[1]);
    queryFaceKdTreeForBody(instance.faceTree, {-11, 0, 0}, 0.1f, instance.matrix, faces);
    EXPECT_LT(faces.list().size(), 12u);
    EXPECT_EQ(wall.vertices[0].worldPosition,
              transformPointMatrix4(wall.vertices[0].localPosition, instance.matrix));

    initLightingInstance(env.instances[0], wall, 0, 0, 6);
    EXPECT_FALSE(env.instances[0].faceTree.groups.empty());
}
