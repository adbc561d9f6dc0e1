#include "physics/physic_instance.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "../core/closed_shapes.h"
#include "../core/random_mesh.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/point_grid.h"
#include "core/precision.h"
#include "physics/env_physic.h"

using namespace korvane;

namespace {

using Edge = std::pair<uint32_t, uint32_t>;
using Edges = std::vector<Edge>;

Edges edgesOf(const Object& object) {
    Edges edges;
    for (const EdgeEntry& edge : prepareCollisionMesh(object)) edges.push_back({edge.a, edge.b});
    return edges;
}

} // namespace

TEST(CollisionMesh, ListsEdgesAsThePlainSearchDoes) {
    for (uint32_t seed = 0; seed < 30; ++seed) {
        const Object object = randomMesh(seed);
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
        EXPECT_EQ(edgesOf(object), edges) << "seed " << seed;
    }
}

TEST(CollisionMesh, AClosedMeshHasEachEdgeOnce) {
    EXPECT_EQ(edgesOf(torusMesh(20, 10)).size(), 600u);
}

TEST(PhysicInstance, ForLightKnowsTheOutlinesOfItsSides) {
    Object mesh = cubeMesh();
    computeObjectNormals(mesh);
    mesh.position = {3, 0, 0};
    PhysicInstance instance;
    initLightingInstance(instance, mesh, 1, levelRestitution, levelFriction);
    EXPECT_EQ(instance.faceTree.groups.size(), 6u);
    EXPECT_EQ(transformPointMatrix4({}, instance.matrix), mesh.position);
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
}
