#include "modelling/bevel.h"

#include <gtest/gtest.h>

#include "../core/closed_shapes.h"
#include "core/normals.h"
#include "core/weld.h"

using namespace korvane;

namespace {

Object twoTriangles() {
    Object object = meshOf({{0, 0, 0}, {0, 0, 4}, {4, 0, 0}, {4, 0, 4}}, {{0, 1, 2}, {2, 1, 3}});
    computeObjectNormals(object);
    return object;
}

size_t sunkEdgePoints(const Object& bevelled) {
    size_t count = 0;
    for (const Vertex& vertex : bevelled.vertices) {
        const Vec3 p = vertex.localPosition;
        count += std::abs(p.x + p.z - 4) < 1e-5f && p.y != 0; // near the shared edge
    }
    return count;
}

} // namespace

TEST(Bevel, ReplacesEachSelectedFaceByThirteen) {
    Object source = twoTriangles();
    source.text = "LINK:hinge\n";
    source.faces[0].texture = 7;
    Object all = *bevelObject(source);
    EXPECT_EQ(all.faces.size(), 26u);
    EXPECT_EQ(source.faces[1].tag, 1u);
    EXPECT_EQ(all.text, source.text);
    for (const Face& face : all.faces) EXPECT_EQ(face.texture + face.tag + face.group, 0u);
    EXPECT_GT(sunkEdgePoints(all), 0u);

    // The middle is the triangle at 0.85 of its size, below its plane.
    Vec3 centre, middle;
    for (int k = 0; k < 3; ++k) {
        centre += source.corner(source.faces[0], k).localPosition / 3;
        middle += all.corner(all.faces[0], k).localPosition / 3;
    }
    EXPECT_NEAR(lengthVec3(middle - (centre - 0.1f * source.faces[0].normal)), 0, 1e-5);
    EXPECT_NEAR(lengthVec3(all.corner(all.faces[0], 0).localPosition -
                           all.corner(all.faces[0], 1).localPosition),
                0.85f * 4, 1e-5);

    // Beside a face that stays, the edge stays straight and no slit opens.
    source.faces[1].tag = 2;
    const Object one = *bevelObject(source);
    EXPECT_EQ(one.faces.size(), 14u);
    EXPECT_EQ(sunkEdgePoints(one), 0u);
}

TEST(Bevel, AClosedMeshStaysClosed) {
    for (const auto& make : {+[] { return cubeMesh(); }, +[] { return torusMesh(10, 6); }}) {
        Object source = make();
        for (Vertex& vertex : source.vertices) vertex.localPosition *= 5;
        computeObjectNormals(source);
        const Measures before = measuresOf(source);
        const Object welded = weldObjectByDistance(*bevelObject(source), 1e-4f);
        const Measures after = measuresOf(welded);
        EXPECT_EQ(after.openEdges, 0u);
        EXPECT_EQ(after.euler, before.euler);
        EXPECT_LT(after.volume, before.volume);
        EXPECT_GT(after.volume, 0.7 * before.volume);
    }
}

// Else small things would show no edge, and the flat floor of a joined room would get steps.
TEST(Bevel, EachFaceSinksByTheSameDepth) {
    for (const Vec3 size : {Vec3{8, 4, 8}, {1, 1, 1}, {0.5f, 4, 0.5f}}) {
        Object source = cubeMesh();
        for (Vertex& vertex : source.vertices)
            for (int axis = 0; axis < 3; ++axis) vertex.localPosition[axis] *= size[axis] / 2;
        computeObjectNormals(source);
        const Object result = *bevelObject(source);
        for (uint32_t i = 0; i < source.faceCount(); ++i)
            for (int k = 0; k < 3; ++k) {
                const Vec3 sunk = result.corner(result.faces[13 * i], k).localPosition -
                                  source.corner(source.faces[i], 0).localPosition;
                EXPECT_NEAR(dotVec3(sunk, source.faces[i].normal), -0.1f, 1e-5f) << size.x;
            }
    }
}

TEST(Bevel, RefusesMoreThanAMeshHolds) {
    Object source = twoTriangles();
    source.faces.resize(30000, source.faces[0]);
    EXPECT_FALSE(bevelObject(source).ok());
    setAllFaceTags(source, 2);
    source.faces[0].tag = 1;
    EXPECT_TRUE(bevelObject(source).ok()); // a few faces of a large mesh
}
