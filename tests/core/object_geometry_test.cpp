#include "core/object_geometry.h"

#include <gtest/gtest.h>

#include "closed_shapes.h"
#include "core/normals.h"

using namespace korvane;

namespace {

Object objectWithPoints(const std::vector<Vec3>& points) {
    Object object = meshOf(points, {});
    object.morphFrames.push_back({"frame", {}});
    for (const Vec3 point : points) object.morphFrames[0].vertices.push_back({point, {0, 1, 0}});
    return object;
}

void expectNear(Vec3 a, Vec3 b, const std::string& what) {
    for (int axis = 0; axis < 3; ++axis) EXPECT_NEAR(a[axis], b[axis], 1e-5) << what;
}

} // namespace

TEST(ObjectGeometry, RotatesAboutXThenYThenZ) {
    struct Case {
        Vec3 rotation, local, world;
    };
    for (const Case& c : std::vector<Case>{{{0, 0, 0}, {1, 2, 3}, {1, 2, 3}},
                                           {{90, 0, 0}, {0, 1, 0}, {0, 0, -1}},
                                           {{90, 0, 0}, {0, 0, 1}, {0, 1, 0}},
                                           {{0, 90, 0}, {1, 0, 0}, {0, 0, 1}},
                                           {{0, 0, 90}, {1, 0, 0}, {0, -1, 0}},
                                           {{90, 90, 0}, {0, 1, 0}, {1, 0, 0}}}) {
        Object object = objectWithPoints({c.local});
        object.vertices[0].normal = c.local;
        object.rotation = c.rotation;
        object.position = {10, 20, 30};
        computeObjectWorldGeometry(object);
        expectNear(object.vertices[0].worldPosition, c.world + object.position, "position");
        expectNear(object.vertices[0].worldNormal, c.world, "normal");
    }
}

TEST(ObjectGeometry, ThePlacementInUseFollowsTheMatrixMode) {
    Object object;
    object.position = {1, 0, 0};
    object.prop.position = {2, 0, 0};
    translateMatrix4(object.worldMatrix, {3, 0, 0});
    for (const auto& [mode, x] : std::vector<std::pair<uint32_t, float>>{
             {0, 1.0f}, {placedByProp, 2.0f}, {placedByWorldMatrix, 3.0f}}) {
        object.matrixMode = mode;
        EXPECT_EQ(currentPlacement(object).positions[12], x);
    }
}

TEST(ObjectGeometry, BakingMovesMeshAndFramesButTurnsNormalsOnly) {
    Object object = objectWithPoints({{0, 1, 0}});
    object.vertices[0].normal = {0, 1, 0};
    object.rotation = {90, 0, 0};
    object.position = {1, 2, 3};
    object.changed = 0;
    bakeObjectTransform(object);
    const MorphVertex& frame = object.morphFrames[0].vertices[0];
    expectNear(object.vertices[0].localPosition, {1, 2, 2}, "position");
    expectNear(object.vertices[0].normal, {0, 0, -1}, "normal");
    expectNear(frame.position, {1, 2, 2}, "frame position");
    expectNear(frame.normal, {0, 0, -1}, "frame normal");
    EXPECT_EQ(object.position, (Vec3{1, 2, 3}));
    EXPECT_EQ(object.changed, 1);

    // A normal matrix that carries a translation must not move the normals.
    applyMatrixToObject(object, {Matrix4(), composePlacement(object).positions});
    EXPECT_NEAR(lengthVec3(object.vertices[0].normal), 1, 1e-5);
}

TEST(ObjectGeometry, MeasuresAndCentres) {
    Object object = objectWithPoints({{2, 0, 0}, {6, 3, 0}, {2, 3, 5}, {2, 0, 0}});
    EXPECT_EQ(computeBoundingBoxCentre(object), (Vec3{4, 1.5f, 2.5f}));
    EXPECT_EQ(computeBoundingBoxVolume(object), 60);
    EXPECT_EQ(computeBoundingRadius(object), std::sqrt(45.0f));
    EXPECT_EQ(computeVertexCentroid(object), (Vec3{3, 1.5f, 1.25f}));
    centreObjectOnBoundingBox(object);
    EXPECT_EQ(object.vertices[0].localPosition, (Vec3{-2, -1.5f, -2.5f}));
    EXPECT_EQ(object.morphFrames[0].vertices[1].position, (Vec3{2, 1.5f, -2.5f}));

    // Far outside any start value, and too many for a single sum.
    const Object far = objectWithPoints(std::vector<Vec3>(200000, {100.3f, 5e6f, 0}));
    EXPECT_EQ(computeBoundingBoxCentre(far), (Vec3{100.3f, 5e6f, 0}));
    EXPECT_EQ(computeVertexCentroid(far), (Vec3{100.3f, 5e6f, 0}));

    const Object empty;
    EXPECT_EQ(computeBoundingBoxVolume(empty), 0);
    EXPECT_EQ(computeBoundingRadius(empty), 0);
    EXPECT_EQ(computeVertexCentroid(empty), Vec3());
    EXPECT_EQ(computeMinFacePlaneDistance(empty), 16777216);
}

TEST(ObjectGeometry, QuadsAreTwoTriangles) {
    using Corners = std::array<uint32_t, 3>;
    Object object = objectWithPoints({{0, 0, 3}, {1, 0, 3}, {1, 1, 3}, {0, 1, 3}});
    object.faces.resize(4);
    addQuadFaces(object, 0, {0, 1, 2, 3});
    addQuadFacesReversed(object, 2, {0, 1, 2, 3});
    EXPECT_EQ(object.faces[0].indices, (Corners{0, 1, 2}));
    EXPECT_EQ(object.faces[1].indices, (Corners{0, 2, 3}));
    EXPECT_EQ(object.faces[2].indices, (Corners{0, 3, 2}));
    EXPECT_EQ(object.faces[3].indices, (Corners{0, 2, 1}));
    EXPECT_EQ(object.faces[3].cornerUv[2], (Vec2{0, 1}));

    computeObjectNormals(object);
    EXPECT_EQ(computeMinFacePlaneDistance(object), 3);
    addQuadFacesVertexUv(object, 0, {0, 1, 2, 3});
    for (const Vertex& vertex : object.vertices)
        EXPECT_EQ(vertex.uv, (Vec2{vertex.localPosition.x, vertex.localPosition.y}));
}
