#include "core/selection.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "closed_shapes.h"
#include "core/object_geometry.h"
#include "platform/formatted.h"

using namespace korvane;

namespace {

// The cube with its upper side selected.
Object selectedCube() {
    Object cube = cubeMesh();
    for (Vertex& vertex : cube.vertices) vertex.selectMark = vertex.localPosition.y > 0;
    return cube;
}

} // namespace

TEST(Selection, MovesInEachFrameAsItIsTurnedThereAndBack) {
    struct Case {
        const char* what;
        uint32_t selected; // a bit for each vertex
    };
    for (const Case& c : {Case{"all", 0xff}, {"a side", 0xcc}, {"an edge", 0x03}, {"one", 0x20}})
        for (const Vec3 degrees : {Vec3{}, {0, 0, 90}, {180, 0, 0}, {20, 50, 170}}) {
            SCOPED_TRACE(
                formatted("%s, turned by %g %g %g", c.what, degrees.x, degrees.y, degrees.z));
            Object cube = cubeMesh();
            Matrix4 turn;
            rotateMatrix4EulerDegrees(turn, degrees);
            MorphFrame& frame = cube.morphFrames.emplace_back();
            for (uint32_t i = 0; i < 8; ++i) {
                Vertex& vertex = cube.vertices[i];
                vertex.selectMark = c.selected >> i & 1;
                frame.vertices.push_back(
                    {transformDirectionMatrix4(vertex.localPosition, turn), {}});
            }
            const auto expectTurned = [&] {
                for (uint32_t i = 0; i < 8; ++i)
                    EXPECT_NEAR(
                        lengthVec3(frame.vertices[i].position -
                                   transformDirectionMatrix4(cube.vertices[i].localPosition, turn)),
                        0, 1e-4);
            };
            for (const Vec3 by : {Vec3{8, 0, 0}, {0, 20, 4}, {-8, 0, 0}, {0, -20, -4}}) {
                moveSelectedVertices(cube, by);
                expectTurned();
            }
            EXPECT_EQ(cube.vertices[5].localPosition, cubeMesh().vertices[5].localPosition);
        }
}

TEST(Selection, ScalesAcrossTheDirection) {
    const float radius = std::sqrt(3.0f);
    struct Case {
        const char* what;
        Vec3 direction;
        float amount;
        Vec3 corner; // vertex 7, at (1, 1, 1)
    };
    for (const Case& c : std::vector<Case>{{"along x", {1, 0, 0}, radius, {1, 1, 2}},
                                           {"about the middle", {}, radius, {2, 1, 2}},
                                           {"nothing", {1, 0, 0}, 0, {1, 1, 1}},
                                           {"inside out", {1, 0, 0}, -2 * radius, {1, 1, 1}}}) {
        Object cube = selectedCube();
        scaleSelectedVertices(c.direction, c.amount, cube);
        for (int axis = 0; axis < 3; ++axis)
            EXPECT_NEAR(cube.vertices[7].localPosition[axis], c.corner[axis], 1e-5) << c.what;
        EXPECT_EQ(cube.vertices[0].localPosition, (Vec3{-1, -1, -1})) << c.what;
    }
    Object point = meshOf({{}}, {});
    point.vertices[0].selectMark = 1;
    scaleSelectedVertices({}, 1, point);
    EXPECT_EQ(point.vertices[0].localPosition, Vec3{});
}

TEST(Selection, AxesFollowADiagonalRowOfAnySize) {
    for (const float size : {0.001f, 1.0f, 1000.0f}) {
        Object row =
            meshOf({{size, size, 5}, {2 * size, 2 * size, 5}, {3 * size, 3 * size, 5}, {}}, {});
        EXPECT_EQ(computeSelectionPrincipalAxes(row)[0], Vec3{});
        for (int i = 0; i < 3; ++i) row.vertices[i].selectMark = 1;
        float best = 0;
        for (const Vec3 axis : computeSelectionPrincipalAxes(row)) {
            EXPECT_NEAR(lengthVec3(axis), 1, 1e-6);
            best = std::max(best, std::abs(dotVec3(axis, {std::sqrt(0.5f), std::sqrt(0.5f), 0})));
        }
        EXPECT_NEAR(best, 1, 1e-5) << size;
    }
}

TEST(Selection, GroupsBecomeTags) {
    Object cube = cubeMesh();
    setAllFaceTags(cube, 9);
    cube.faces[3].group = 65535;
    cube.faces[5].group = 2;
    EXPECT_EQ(selectTaggedFaces(cube), 2u);
    EXPECT_EQ(cube.faces[0].tag, 0u);
    EXPECT_EQ(cube.faces[3].tag, 65535u); // not the tag that means all faces
}

TEST(Selection, ImportedMarksAreCleared) {
    Object cube = cubeMesh();
    setAllFaceTags(cube, 9);
    cube.planeCount = 2;
    cube.faces[0].selectMark = 1;
    resetObjectMarks(cube);
    EXPECT_EQ(cube.faces[0].tag, 0u);
    EXPECT_EQ(cube.faces[0].selectMark, 0);
    EXPECT_EQ(cube.planeCount, 0u);
}
