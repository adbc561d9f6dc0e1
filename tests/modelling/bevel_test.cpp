#include "modelling/bevel.h"

#include <gtest/gtest.h>

#include "../core/closed_shapes.h"
#include "core/face_hits.h"
#include "core/normals.h"
#include "core/object_geometry.h"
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

// What passes through itself shows its inside, and no cut can follow it.
TEST(Bevel, SmallAndThinShapesDoNotPassThroughThemselves) {
    struct Case {
        Object source;
        Vec3 size;
    };
    Case cases[]{{cubeMesh(), {0.5f, 0.5f, 0.5f}},
                 {cubeMesh(), {2, 0.05f, 2}},
                 {cubeMesh(), {0.1f, 2, 0.1f}},
                 {torusMesh(10, 6), {0.3f, 0.3f, 0.3f}}};
    for (auto& [source, size] : cases) {
        for (Vertex& vertex : source.vertices)
            for (int axis = 0; axis < 3; ++axis) vertex.localPosition[axis] *= size[axis];
        computeObjectNormals(source);
        Object result = weldObjectByDistance(*bevelObject(source), 1e-6f);
        EXPECT_LT(measuresOf(result).volume, 0.99 * measuresOf(source).volume);
        computeObjectWorldGeometry(result);
        size_t passes = 0;
        for (const Face& face : result.faces) {
            for (int k = 0; k < 3; ++k) {
                const Vec3 from = result.corner(face, k).worldPosition;
                const Vec3 to = result.corner(face, (k + 1) % 3).worldPosition;
                for (uint32_t other = 0; other < result.faceCount(); ++other) {
                    const auto hit = segmentCrossesFace(result, other, from, to);
                    passes += hit && hit->parameter > 0.01f && hit->parameter < 0.99f;
                }
            }
        }
        EXPECT_EQ(passes, 0u) << source.faces.size() << " faces, " << size.x << " x " << size.y;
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
