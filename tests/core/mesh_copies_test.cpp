// Copies of parts of a mesh, inside out and round.
#include <gtest/gtest.h>

#include "closed_shapes.h"
#include "core/flip.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/objects_touch.h"
#include "core/partial_copies.h"
#include "core/spherify.h"

using namespace korvane;

namespace {

// A quad whose second half is textured, selected and animated.
Object quad() {
    Object object = meshOf({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, {{0, 1, 2}, {0, 2, 3}});
    computeObjectNormals(object);
    object.name = "flag";
    object.text = "INIT:NO SHADOW\n";
    object.faces[0].cornerUv = {Vec2{0, 0}, {1, 0}, {1, 1}};
    object.faces[1].tag = object.faces[1].group = 4;
    object.faces[1].texture = 3;
    object.faces[0].neighbours = {-1, -1, 1};
    object.faces[1].neighbours = {0, -1, -1};
    MorphFrame frame{"up", {}};
    for (const Vertex& vertex : object.vertices)
        frame.vertices.push_back({vertex.localPosition + Vec3{0, 9, 0}, vertex.normal});
    object.morphFrames.push_back(frame);
    return object;
}

void placeAt(Object& object, Vec3 position) {
    object.position = position;
    computeObjectWorldGeometry(object);
    object.worldBox = {position.x - 1, position.x + 1, position.y - 1,
                       position.y + 1, position.z - 1, position.z + 1};
}

} // namespace

TEST(MeshCopies, PartsKeepTheirStateAndFrames) {
    const Object source = quad();
    for (const Object& part :
         {duplicateTaggedFaces(source, 4), duplicateFacesByTexture(source, 3)}) {
        EXPECT_EQ(part.name, "flag");
        EXPECT_EQ(part.text, source.text);
        EXPECT_EQ(trianglesOf(part), (std::vector<Triangle>{{0, 1, 2}}));
        EXPECT_EQ(positionsOf(part), (std::vector<Vec3>{{0, 0, 0}, {1, 1, 0}, {0, 1, 0}}));
        EXPECT_EQ(part.faces[0].group, 4);
        ASSERT_EQ(part.frameCount(), 1u);
        EXPECT_EQ(part.morphFrames[0].vertices[1].position, (Vec3{1, 10, 0}));
    }
    EXPECT_EQ(trianglesOf(duplicateFacesByTexture(source, -4)), (std::vector<Triangle>{{0, 1, 2}}));
    EXPECT_TRUE(duplicateTaggedFaces(source, 99).vertices.empty());
}

TEST(MeshCopies, InsideOutShowsTheOtherSide) {
    const Object source = quad();
    const Object flipped = duplicateObjectFlipped(source);
    EXPECT_EQ(flipped.faces[0].indices, (Triangle{0, 2, 1}));
    EXPECT_EQ(flipped.faces[0].cornerUv[1], (Vec2{1, 1}));
    EXPECT_EQ(flipped.faces[0].neighbours, (std::array<int32_t, 3>{1, -1, -1}));
    EXPECT_EQ(flipped.vertices[0].normal, -source.vertices[0].normal);
    EXPECT_EQ(flipped.morphFrames[0].vertices[0].normal, -source.vertices[0].normal);
    Object computed = duplicateObject(flipped);
    computeObjectNormals(computed);
    EXPECT_EQ(computed.faces[0].normal, flipped.faces[0].normal);
    EXPECT_FLOAT_EQ(measuresOf(duplicateObjectFlipped(cubeMesh())).volume, -8);

    const Object twice = duplicateObjectFlipped(flipped);
    EXPECT_EQ(trianglesOf(twice), trianglesOf(source));
    EXPECT_EQ(twice.faces[0].cornerUv, source.faces[0].cornerUv);
    EXPECT_EQ(twice.vertices[0].normal, source.vertices[0].normal);

    Object inPlace = quad();
    flipObjectFaces(inPlace, false);
    EXPECT_EQ(inPlace.faces[0].indices, (Triangle{0, 2, 1}));
    EXPECT_EQ(inPlace.faces[0].cornerUv, source.faces[0].cornerUv);
    EXPECT_EQ(inPlace.vertices[0].normal, source.vertices[0].normal);
}

TEST(MeshCopies, ASpherifiedMeshIsRound) {
    Object cube = cubeMesh();
    cube.vertices.emplace_back(); // at the origin, where no direction leads outwards
    cube.vertices[0].localPosition = {0, 0, -0.5f};
    const Object ball = spherifyObject(cube);
    for (uint32_t i = 0; i < 8; ++i)
        EXPECT_NEAR(lengthVec3(ball.vertices[i].localPosition), std::sqrt(3.0f), 1e-6) << i;
    EXPECT_EQ(ball.vertices[8].localPosition, Vec3{});
}

TEST(MeshCopies, ObjectsTouchWhenTheirVerticesAreNear) {
    struct Case {
        Vec3 offset;
        bool touch;
    };
    Object here = cubeMesh(), there = cubeMesh();
    placeAt(here, {});
    for (const auto& [offset, touch] : std::vector<Case>{{{2.05f, 0, 0}, true},
                                                         {{2.2f, 0, 0}, false},
                                                         {{2.05f, 2.05f, -2.05f}, true},
                                                         {{0, 50, 0}, false},
                                                         {{2, 1, 0}, false}}) {
        placeAt(there, offset);
        EXPECT_EQ(objectsTouch(here, there), touch) << offset.x << " " << offset.y;
        EXPECT_EQ(objectsTouch(there, here), touch) << offset.x << " " << offset.y;
    }
    EXPECT_FALSE(objectsTouch(here, Object()));
}

TEST(MeshCopies, BothSidesOfAFaceHaveTheirOwnVertices) {
    Object source = meshOf({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}});
    source.faces[0].cornerUv = {{{0, 0}, {1, 0}, {0, 1}}};
    const Object both = duplicateObjectDoubleSided(source);
    ASSERT_EQ(both.vertexCount(), 6u);
    ASSERT_EQ(both.faceCount(), 2u);
    const Face &front = both.faces[0], &back = both.faces[1];
    EXPECT_EQ(front.indices, (std::array<uint32_t, 3>{0, 1, 2}));
    EXPECT_EQ(back.indices, (std::array<uint32_t, 3>{3, 5, 4}));
    EXPECT_EQ(back.cornerUv[1], front.cornerUv[2]) << "the texture stays where it is";
    EXPECT_NEAR(dotVec3(front.normal, back.normal), -1, 1e-6);
    EXPECT_NEAR(dotVec3(both.vertices[1].normal, both.vertices[4].normal), -1, 1e-6);
}
