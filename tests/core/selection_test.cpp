#include "core/selection.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "closed_shapes.h"
#include "core/object_geometry.h"

using namespace korvane;

namespace {

// The cube with its upper side selected.
Object selectedCube() {
    Object cube = cubeMesh();
    for (Vertex& vertex : cube.vertices) vertex.selectMark = vertex.localPosition.y > 0;
    return cube;
}

} // namespace

TEST(Selection, MovesInEachFrameWithItsOwnSurface) {
    Object cube = selectedCube();
    const Vec3 up{0, 1, 0}, side{1, 0, 0};
    for (Vertex& vertex : cube.vertices) vertex.normal = up;
    cube.morphFrames.push_back({"turned", std::vector<MorphVertex>(8, {{}, side})});
    moveSelectedVertices(cube, {0, 4, 0});
    EXPECT_EQ(cube.vertices[2].localPosition, (Vec3{-1, 2, -1}));
    EXPECT_EQ(cube.vertices[0].localPosition, (Vec3{-1, -1, -1}));
    EXPECT_NEAR(cube.morphFrames[0].vertices[2].position.x, 1, 1e-6);
    EXPECT_EQ(cube.morphFrames[0].vertices[0].position, Vec3{});
}

TEST(Selection, StaysTogetherInEachFrameWhereTheTextureHasASeam) {
    Object seam;
    seam.vertices.resize(3); // the first belongs to no face
    seam.morphFrames.push_back({"bent", std::vector<MorphVertex>(3)});
    const std::array<Vec3, 3> normals{{{}, {0, 1, 0}, {0, 0.8f, 0.6f}}};
    const std::array<Vec3, 3> bent{{{}, {1, 0, 0}, {0, 0, 1}}};
    for (int i = 0; i < 3; ++i) {
        seam.vertices[i].selectMark = 1;
        seam.vertices[i].normal = normals[i];
        seam.morphFrames[0].vertices[i].normal = bent[i];
    }
    moveSelectedVertices(seam, {0, 4, 0});
    for (const MorphVertex& vertex : seam.morphFrames[0].vertices)
        EXPECT_NEAR(lengthVec3(vertex.position - Vec3{1, 0, 0}), 0, 1e-6);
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
