// The tessellations against a plain one, which searches its edges one by one.
#include "core/tessellation.h"

#include <gtest/gtest.h>

#include <functional>

#include "closed_shapes.h"
#include "core/mesh_limits.h"
#include "random_mesh.h"

using namespace korvane;

namespace {

using Splits = std::function<bool(const Face& face, int edge)>;
using Faces = std::vector<Triangle>;

struct PlainResult {
    std::vector<EdgeEntry> edges;
    Faces faces;
};

PlainResult splitPlainly(const Object& source, const Splits& splits) {
    PlainResult result;
    const auto middleOf = [&](uint32_t a, uint32_t b) {
        uint32_t k = 0;
        for (const EdgeEntry& edge : result.edges) {
            if ((edge.a == a && edge.b == b) || (edge.a == b && edge.b == a)) break;
            ++k;
        }
        if (k == result.edges.size()) result.edges.push_back({a, b});
        return source.vertexCount() + k;
    };
    for (const Face& face : source.faces)
        for (int k = 0; k < 3; ++k)
            if (splits(face, k)) middleOf(face.indices[k], face.indices[(k + 1) % 3]);
    for (const Face& face : source.faces) {
        const auto [a, b, c] = face.indices;
        const bool ab = splits(face, 0), bc = splits(face, 1), ca = splits(face, 2);
        const uint32_t m = ab ? middleOf(a, b) : 0, n = bc ? middleOf(b, c) : 0,
                       o = ca ? middleOf(c, a) : 0;
        const Faces pieces = ab && bc && ca ? Faces{{a, m, o}, {o, m, n}, {b, n, m}, {c, o, n}}
                             : ab && bc     ? Faces{{b, n, m}, {m, n, c}, {m, c, a}}
                             : bc && ca     ? Faces{{c, o, n}, {n, o, a}, {n, a, b}}
                             : ca && ab     ? Faces{{a, m, o}, {o, m, b}, {o, b, c}}
                             : ab           ? Faces{{a, m, c}, {b, c, m}}
                             : bc           ? Faces{{b, n, a}, {c, a, n}}
                             : ca           ? Faces{{c, o, b}, {a, b, o}}
                                            : Faces{{a, b, c}};
        result.faces.insert(result.faces.end(), pieces.begin(), pieces.end());
    }
    return result;
}

} // namespace

TEST(Tessellation, SplitsAsThePlainSearchDoes) {
    for (uint32_t seed = 0; seed < 20; ++seed) {
        Object mesh = randomMesh(seed);
        std::mt19937 random(seed);
        for (Vertex& vertex : mesh.vertices) vertex.mark = random() % 3 != 0;
        const auto isLong = [&](const Face& face) {
            for (int k = 0; k < 3; ++k)
                if (lengthVec3(mesh.corner(face, (k + 1) % 3).localPosition -
                               mesh.corner(face, k).localPosition) > 1.5f)
                    return true;
            return false;
        };
        struct Case {
            const char* what;
            Result<Object> result;
            Splits splits;
        };
        std::vector<Case> cases;
        cases.push_back({"all", tesselateObject(mesh), [](const Face&, int) { return true; }});
        cases.push_back({"tagged", tesselateTaggedFaces(mesh, 1),
                         [](const Face& face, int) { return face.tag == 1; }});
        cases.push_back({"long", tesselateObjectByRadius(mesh, 1.5f),
                         [&](const Face& face, int) { return isLong(face); }});
        cases.push_back({"too many", tesselateObjectByRadiusLimited(mesh, 1.5f, 10),
                         [](const Face&, int) { return false; }});
        cases.push_back({"marked", splitSelectedEdges(mesh), [&](const Face& face, int k) {
                             return mesh.corner(face, k).mark &&
                                    mesh.corner(face, (k + 1) % 3).mark;
                         }});
        for (const auto& [what, result, splits] : cases) {
            ASSERT_TRUE(result.ok()) << what;
            const PlainResult plain = splitPlainly(mesh, splits);
            EXPECT_EQ(trianglesOf(*result), plain.faces) << what << ", seed " << seed;
            ASSERT_EQ(result->vertices.size(), mesh.vertices.size() + plain.edges.size()) << what;
            for (size_t k = 0; k < plain.edges.size(); ++k) {
                const Vertex& p = mesh.vertices[plain.edges[k].a];
                const Vertex& q = mesh.vertices[plain.edges[k].b];
                EXPECT_EQ(result->vertices[mesh.vertices.size() + k].localPosition,
                          (p.localPosition + q.localPosition) * 0.5f);
            }
            for (const Face& face : result->faces) EXPECT_EQ(face.tag + face.group, 0u) << what;
        }
    }
}

TEST(Tessellation, ClosedShapesKeepTheirMeasures) {
    for (const auto& make : {+[] { return cubeMesh(); }, +[] { return torusMesh(12, 8); }}) {
        Object shape = make();
        for (int pass = 0; pass < 3; ++pass) {
            const Measures before = measuresOf(shape);
            const size_t faces = shape.faces.size();
            shape = *tesselateObject(shape);
            const Measures after = measuresOf(shape);
            EXPECT_EQ(shape.faces.size(), 4 * faces);
            EXPECT_EQ(after.edges, 2 * before.edges + 3 * faces);
            EXPECT_EQ(after.openEdges, 0u);
            EXPECT_EQ(after.euler, before.euler);
            EXPECT_NEAR(after.area, before.area, 1e-4 * before.area);
            EXPECT_NEAR(after.volume, before.volume, 1e-4 * before.volume);
        }
    }
    Object cube = cubeMesh();
    for (const uint32_t corner : {0, 1, 3, 5}) cube.vertices[corner].mark = 1;
    EXPECT_EQ(measuresOf(*splitSelectedEdges(cube)).openEdges, 0u);
}

// What a user would see: the texture runs on, the skin holds, the animation plays.
TEST(Tessellation, MidpointsLieBetweenInEveryRespect) {
    Object source = meshOf({{0, 0, 0}, {3, 0, 0}, {0, 4, 0}}, {{0, 1, 2}});
    source.text = "LINK:hinge\n";
    source.faces[0].cornerUv = {Vec2{0, 0}, {1, 0}, {0, 1}};
    source.faces[0].texture2 = 5;
    for (uint32_t i = 0; i < 3; ++i) {
        Vertex& vertex = source.vertices[i];
        vertex.uv = source.faces[0].cornerUv[i];
        vertex.normal = {0, i == 1 ? -1.0f : 1.0f, 0};
        vertex.boneIndices[0] = uint8_t(4 * i);
        vertex.boneWeights[0] = 1;
        vertex.mark = vertex.selectMark = i != 2;
    }
    source.morphFrames.push_back({"open", {{{0, 0, 0}, {}}, {{3, 0, 8}, {}}, {{0, 4, 0}, {}}}});

    const Object all = *tesselateObject(source);
    EXPECT_EQ(trianglesOf(all), (Faces{{0, 3, 5}, {5, 3, 4}, {1, 4, 3}, {2, 5, 4}}));
    EXPECT_EQ(all.text, source.text);
    EXPECT_EQ(all.vertices[3].normal, Vec3{});
    EXPECT_EQ(all.vertices[4].boneIndices[0], 4);
    EXPECT_EQ(all.vertices[3].selectMark, 1);
    EXPECT_EQ(all.vertices[5].selectMark, 0); // between a selected vertex and another
    EXPECT_EQ(all.morphFrames[0].vertices[3].position, (Vec3{1.5f, 0, 4}));
    for (const Object& result : {*tesselateObject(source), *splitSelectedEdges(source)}) {
        for (const Face& face : result.faces) {
            EXPECT_EQ(face.texture2, 5);
            for (int k = 0; k < 3; ++k) EXPECT_EQ(face.cornerUv[k], result.corner(face, k).uv);
        }
    }
    EXPECT_EQ(tesselateObjectByRadius(source, 5)->faces.size(), 1u); // exactly its longest edge
    EXPECT_EQ(tesselateObjectByRadius(source, 4.99f)->faces.size(), 4u);
}

TEST(Tessellation, RefusesMoreThanAMeshHolds) {
    Object source = meshOf({{0, 0, 0}, {3, 0, 0}, {0, 4, 0}}, {{0, 1, 2}});
    source.faces.resize(maxMeshFaces / 4 + 1, source.faces[0]);
    EXPECT_FALSE(tesselateObject(source).ok());
    source.faces.pop_back();
    EXPECT_TRUE(tesselateObject(source).ok());
}
