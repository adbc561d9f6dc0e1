// The tree against a plain one, which splits lists of faces and follows a query down one by one.
#include "modelling/face_kd_tree.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>

#include "../core/closed_shapes.h"
#include "../core/random_mesh.h"
#include "core/normals.h"
#include "core/object_geometry.h"

using namespace korvane;

namespace {

using Numbers = std::vector<uint32_t>;

struct PlainNode {
    int axis = -1;
    Vec3 splitPoint;
    std::unique_ptr<PlainNode> front, back;
    Numbers faces;
};

std::unique_ptr<PlainNode> buildPlainly(const Object& object, const Numbers& faces, int depth,
                                        int axis) {
    if (faces.empty()) return nullptr;
    auto node = std::make_unique<PlainNode>();
    node->faces = faces;
    if (faces.size() < 2 || depth == 0) return node;
    std::vector<Vec3> corners;
    for (const uint32_t face : faces)
        for (int k = 0; k < 3; ++k)
            corners.push_back(object.corner(object.faces[face], k).localPosition);
    double sum[3] = {};
    for (const Vec3 p : corners)
        for (int i = 0; i < 3; ++i) sum[i] += p[i];
    Vec3 centre, extent;
    for (int i = 0; i < 3; ++i) centre[i] = float(sum[i] / double(corners.size()));
    for (const Vec3 p : corners)
        for (int i = 0; i < 3; ++i) extent[i] = std::max(extent[i], std::abs(centre[i] - p[i]));
    if (extent[axis] < 0.1f) {
        if (extent.x < 0.1f && extent.y < 0.1f && extent.z < 0.1f) return node;
        return buildPlainly(object, faces, depth - 1, (axis + 1) % 3);
    }
    Numbers front, back;
    for (size_t i = 0; i < faces.size(); ++i) {
        int inFront = 0;
        for (int k = 0; k < 3; ++k) inFront += corners[3 * i + k][axis] > centre[axis];
        if (inFront > 0) front.push_back(faces[i]);
        if (inFront < 3) back.push_back(faces[i]);
    }
    if (front == faces && back == faces)
        return buildPlainly(object, faces, depth - 1, (axis + 1) % 3);
    node->axis = axis;
    node->splitPoint = centre;
    node->front = buildPlainly(object, front, depth - 1, (axis + 1) % 3);
    node->back = buildPlainly(object, back, depth - 1, (axis + 1) % 3);
    return node;
}

void queryPlainly(const PlainNode* node, Vec3 centre, float radius, Numbers& found) {
    if (!node) return;
    if (node->axis < 0) {
        for (const uint32_t face : node->faces)
            if (std::find(found.begin(), found.end(), face) == found.end()) found.push_back(face);
        return;
    }
    const float distance = centre[node->axis] - node->splitPoint[node->axis];
    if (distance >= -radius) queryPlainly(node->front.get(), centre, radius, found);
    if (distance <= radius) queryPlainly(node->back.get(), centre, radius, found);
}

Object meshWithNormals(uint32_t seed) {
    Object object = randomMesh(seed);
    computeObjectNormals(object);
    return object;
}

} // namespace

TEST(FaceKdTree, FindsWhatThePlainTreeFinds) {
    for (uint32_t seed = 0; seed < 20; ++seed) {
        const Object object = meshWithNormals(seed);
        Numbers all(object.faces.size());
        for (uint32_t face = 0; face < all.size(); ++face) all[face] = face;
        for (const int depth : {0, 1, 3, 8}) {
            const FaceKdTree tree = buildFaceKdTree(object, depth);
            const auto plain = buildPlainly(object, all, depth, 0);
            std::mt19937 random(seed);
            FoundNumbers found;
            for (int query = 0; query < 20; ++query) {
                const Vec3 centre =
                    object.vertices[random() % object.vertices.size()].localPosition;
                const float radius = 0.2f * float(random() % 10);
                queryFaceKdTreeForBody(tree, centre, radius, {}, found);
                Numbers expected;
                queryPlainly(plain.get(), centre, radius, expected);
                EXPECT_EQ(found.list(), expected) << "seed " << seed << ", depth " << depth;
            }
        }
    }
}

// Whole-number coordinates put many points exactly on the planes that split the tree.
TEST(FaceKdTree, ARegionFindsAllFacesThatItTouches) {
    std::mt19937 random(7);
    const auto grid = [&] {
        return Vec3{float(random() % 7), float(random() % 7), float(random() % 7)};
    };
    for (int round = 0; round < 100; ++round) {
        std::vector<Vec3> positions;
        std::vector<Triangle> faces;
        for (uint32_t i = 0; i < 60; ++i) {
            for (int k = 0; k < 3; ++k) positions.push_back(grid());
            faces.push_back({3 * i, 3 * i + 1, 3 * i + 2});
        }
        Object object = meshOf(positions, faces);
        computeObjectNormals(object);
        object.rotation = {0, round % 2 ? 90.0f : 0, 0};
        object.position = {float(round % 3), 0, 5};
        computeObjectWorldGeometry(object);
        const Matrix4 placement = composePlacement(object).positions;
        const FaceKdTree byFace = buildFaceKdTree(object, 8);
        const FaceKdTree byGroup = buildFaceKdTreeWithEdges(object, 6);
        FoundNumbers found;
        const std::array<Vec3, 5> points{grid(), grid(), grid(), grid(), grid()};
        queryFaceKdTreeFaces(byFace, points, placement, found);
        const Numbers faceList = found.list();
        queryFaceKdTree(byGroup, points, placement, found);
        for (uint32_t face = 0; face < object.faceCount(); ++face) {
            for (int k = 0; k < 3; ++k) {
                const Vec3 corner = object.corner(object.faces[face], k).worldPosition;
                if (std::none_of(points.begin(), points.end(),
                                 [&](Vec3 p) { return lengthVec3(p - corner) < 1e-4f; }))
                    continue;
                EXPECT_TRUE(std::count(faceList.begin(), faceList.end(), face)) << round;
                EXPECT_TRUE(std::any_of(found.list().begin(), found.list().end(), [&](uint32_t g) {
                    const Numbers& inGroup = byGroup.groups[g].faces;
                    return std::count(inGroup.begin(), inGroup.end(), face) > 0;
                })) << round;
            }
        }
    }
}

TEST(FaceKdTree, GroupsHaveOneMaterialAndTheirOutlines) {
    // A strip of three quads, the last of another texture, and a quad that touches at a corner.
    Object object = meshOf(
        {{0, 0, 0},
         {1, 0, 0},
         {2, 0, 0},
         {3, 0, 0},
         {0, 0, 1},
         {1, 0, 1},
         {2, 0, 1},
         {3, 0, 1},
         {4, 0, 1},
         {4, 0, 2},
         {3, 0, 2}},
        {{0, 1, 5}, {0, 5, 4}, {1, 2, 6}, {1, 6, 5}, {2, 3, 7}, {2, 7, 6}, {7, 8, 9}, {7, 9, 10}});
    computeObjectNormals(object);
    setAllFaceTags(object, 70000);
    object.faces[4].texture = object.faces[5].texture = 3;
    object.faces[4].lightmapCell = 9;
    const FaceKdTree tree = buildFaceKdTreeWithEdges(object, 6);
    EXPECT_EQ(object.faces[0].tag, 70000u);
    ASSERT_EQ(tree.groups.size(), 3u);
    EXPECT_EQ(tree.groups[0].faces, (Numbers{0, 1, 2, 3}));
    EXPECT_EQ(tree.groups[0].tag, 70000u);
    EXPECT_EQ(tree.groups[1].texture, 3);
    EXPECT_EQ(tree.groups[1].cell, 8);
    EXPECT_EQ(tree.groups[2].faces, (Numbers{6, 7}));
    ASSERT_EQ(tree.groups[0].outlines.size(), 1u);
    EXPECT_EQ(tree.groups[0].outlines[0], (Outline{0, 2, 6, 4})); // without the straight runs

    EXPECT_TRUE(buildFaceKdTreeWithEdges(Object(), 6).nodes.empty());
    FoundNumbers found;
    found.add(5);
    queryFaceKdTreeForBody(buildFaceKdTree(Object(), 6), {}, 100, {}, found);
    EXPECT_TRUE(found.list().empty());
}

// A round plate with a hole: both outlines are longer than any fixed limit would allow.
TEST(FaceKdTree, LongOutlinesStayWhole) {
    std::vector<Vec3> positions;
    std::vector<Triangle> faces;
    constexpr uint32_t n = 700;
    for (uint32_t i = 0; i < n; ++i) {
        const float turn = 6.2831853f * float(i) / n;
        for (const float radius : {100.0f, 50.0f})
            positions.push_back({radius * std::cos(turn), 0, radius * std::sin(turn)});
        const uint32_t a = 2 * i, b = 2 * ((i + 1) % n);
        faces.push_back({a, b, b + 1});
        faces.push_back({a, b + 1, a + 1});
    }
    Object plate = meshOf(positions, faces);
    computeObjectNormals(plate);
    const FaceKdTree tree = buildFaceKdTreeWithEdges(plate, 6);
    ASSERT_EQ(tree.groups.size(), 1u);
    ASSERT_EQ(tree.groups[0].outlines.size(), 2u);
    for (const Outline& outline : tree.groups[0].outlines) EXPECT_EQ(outline.size(), n);
}
