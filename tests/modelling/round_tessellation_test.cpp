#include "modelling/round_tessellation.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "../core/closed_shapes.h"
#include "core/mesh_limits.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/weld.h"
#include "modelling/primitives.h"

using namespace korvane;

// The cube of the editor has a vertex for each side at every corner.
TEST(RoundTessellation, GrowsACubeEvenlyAndKeepsItClosed) {
    Object cube = buildScriptBoxMesh(2, 2, 2);
    cube.text = "LINK:hinge\n";
    for (int run = 0; run < 3; ++run) {
        const double volume = measuresOf(cube).volume;
        cube = *tesselateObjectRound(cube, -0.15f);
        const Measures measures = measuresOf(weldObjectByDistance(cube, 1e-6f));
        EXPECT_EQ(measures.openEdges, 0u) << "run " << run;
        EXPECT_GT(measures.volume, volume);
        Vec3 size;
        for (const Vertex& vertex : cube.vertices)
            for (int axis = 0; axis < 3; ++axis)
                size[axis] = std::max(size[axis], std::abs(vertex.localPosition[axis]));
        EXPECT_FLOAT_EQ(size.x, size.y);
        EXPECT_FLOAT_EQ(size.y, size.z);
        for (const Face& face : cube.faces)
            EXPECT_GT(dotVec3(face.normal, cube.corner(face, 0).localPosition), 0);
    }
    EXPECT_EQ(cube.text, "LINK:hinge\n");
}

TEST(RoundTessellation, MovesOnlyTheInsideOfATaggedPart) {
    Object cube = cubeMesh();
    computeObjectNormals(cube);
    cube.faces[0].tag = 5;
    const Object oneFace = *tesselateTaggedFacesRound(cube, -0.3f);
    EXPECT_EQ(oneFace.faceCount(), 12u + 3);
    EXPECT_EQ(oneFace.vertexCount(), 8u + 3);
    EXPECT_NEAR(measuresOf(oneFace).volume, 8, 1e-5);

    cube.faces[1].tag = 6; // the other half of its side
    const Object side = *tesselateTaggedFacesRound(cube, -0.3f);
    EXPECT_EQ(side.vertexCount(), 8u + 5);
    EXPECT_GT(measuresOf(side).volume, 8.5);
}

TEST(RoundTessellation, AnimationsFollow) {
    Object triangle = meshOf({{0, 0, 0}, {4, 0, 0}, {0, 3, 0}}, {{0, 1, 2}});
    for (Vertex& vertex : triangle.vertices) vertex.normal = {0, 0, 1};
    triangle.morphFrames.push_back(
        {"up", {{{0, 0, 9}, {1, 0, 0}}, {{4, 0, 9}, {1, 0, 0}}, {{0, 3, 9}, {1, 0, 0}}}});
    const Object result = *tesselateObjectRound(triangle, -0.5f);
    EXPECT_EQ(result.vertices[3].localPosition, (Vec3{2, 0, 2}));
    ASSERT_EQ(result.morphFrames[0].vertices.size(), 6u);
    EXPECT_EQ(result.morphFrames[0].vertices[3].position, (Vec3{4, 0, 9}));
}

TEST(RoundTessellation, RefusesMoreThanAMeshHolds) {
    Object source = *buildGridMesh(3, 3, 200); // 80,000 faces
    EXPECT_FALSE(tesselateObjectRound(source, 0).ok());
}
