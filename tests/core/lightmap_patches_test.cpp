#include "core/lightmap_patches.h"

#include <gtest/gtest.h>

#include "closed_shapes.h"
#include "core/normals.h"
#include "core/region_frame.h"
#include "random_mesh.h"

using namespace korvane;

namespace {

Vec3 placeIn(const LightmapPatchFrame& frame, Vec2 uv) {
    return frame.origin + (frame.uEnd - frame.origin) * uv.x + (frame.vEnd - frame.origin) * uv.y;
}

// Each vertex must come back from its coordinates, and belong to one patch alone.
void expectFramesHold(const Object& object, const std::vector<LightmapPatchFrame>& frames,
                      const std::string& what) {
    std::vector<uint32_t> patchOf(object.vertices.size());
    for (const Face& face : object.faces) {
        ASSERT_LT(face.tag, frames.size()) << what;
        for (const uint32_t index : face.indices) {
            const Vertex& vertex = object.vertices[index];
            EXPECT_TRUE(patchOf[index] == 0 || patchOf[index] == face.tag) << what;
            patchOf[index] = face.tag;
            const Vec3 back = placeIn(frames[face.tag], vertex.lightmapUv);
            EXPECT_NEAR(lengthVec3(back - vertex.localPosition), 0, 1e-4) << what;
            for (const float c : {vertex.lightmapUv.x, vertex.lightmapUv.y}) {
                EXPECT_GE(c, -1e-5f) << what;
                EXPECT_LE(c, 1 + 1e-5f) << what;
            }
        }
    }
}

// A fan about its first vertex.
Object flatShape(const std::vector<Vec2>& outline) {
    std::vector<Vec3> positions{{}};
    std::vector<Triangle> faces;
    const uint32_t n = uint32_t(outline.size());
    for (uint32_t i = 0; i < n; ++i) {
        positions.push_back({outline[i].x, 7, outline[i].y});
        faces.push_back({0, 1 + i, 1 + (i + 1) % n});
    }
    positions[0].y = 7;
    return meshOf(positions, faces);
}

} // namespace

TEST(LightmapPatches, ACubeHasSixFullSides) {
    Object cube = cubeMesh();
    cube.morphFrames.push_back({"frame", std::vector<MorphVertex>(8)});
    const auto frames = mapLightmapPatches(cube);
    ASSERT_EQ(frames.size(), 7u);
    EXPECT_EQ(cube.vertices.size(), 24u); // no side overwrites the coordinates of another
    EXPECT_EQ(cube.morphFrames[0].vertices.size(), 24u);
    for (uint32_t face = 0; face < 12; ++face) EXPECT_EQ(cube.faces[face].tag, 1 + face / 2);
    for (const Vertex& vertex : cube.vertices)
        for (const float c : {vertex.lightmapUv.x, vertex.lightmapUv.y})
            EXPECT_TRUE(c == 0 || c == 1) << c;
    expectFramesHold(cube, frames, "cube");
}

TEST(LightmapPatches, TellHowTheTextureRunsAlongTheirSides) {
    Object sheet = meshOf({{0, 0, 0}, {4, 0, 0}, {4, 0, 2}, {0, 0, 2}}, {{0, 1, 2}, {0, 2, 3}});
    for (Vertex& vertex : sheet.vertices)
        vertex.uv = {3 * vertex.localPosition.x, 5 * vertex.localPosition.z};
    const LightmapPatchFrame frame = mapLightmapPatches(sheet)[1];
    const auto inTexture = [](Vec3 way) { return Vec3{3 * way.x, 5 * way.z, 0}; };
    EXPECT_EQ(frame.uvToFirst, inTexture(frame.uEnd - frame.origin));
    EXPECT_EQ(frame.uvToLast, inTexture(frame.vEnd - frame.origin));
}

TEST(LightmapPatches, EveryPatchHasAFrame) {
    struct Case {
        const char* what;
        Object object;
        float width, height;
    };
    std::vector<Case> cases;
    cases.push_back({"L", flatShape({{1, -1}, {1, 1}, {-1, 1}, {-1, 3}, {-3, 3}, {-3, -1}}), 4, 4});
    // No side of a star has all its points behind it.
    std::vector<Vec2> star;
    for (int i = 0; i < 10; ++i) {
        const float turn = 0.62831853f * float(i), radius = i % 2 ? 1.0f : 4.0f;
        star.push_back({radius * std::cos(turn), radius * std::sin(turn)});
    }
    cases.push_back({"star", flatShape(star), 0, 0});
    cases.push_back({"two sides of one sheet",
                     meshOf({{0, 0, 0}, {3, 0, 0}, {0, 0, 4}}, {{0, 1, 2}, {0, 2, 1}}), 0, 0});
    cases.push_back(
        {"a face without area", meshOf({{0, 0, 0}, {3, 0, 0}, {6, 0, 0}}, {{0, 1, 2}}), 6, 0});
    cases.push_back({"a face without size", meshOf({{1, 2, 3}}, {{0, 0, 0}}), 0, 0});
    for (auto& [what, object, width, height] : cases) {
        const auto frames = mapLightmapPatches(object);
        expectFramesHold(object, frames, what);
        if (width > 0) {
            EXPECT_NEAR(lengthVec3(frames[1].uEnd - frames[1].origin), width, 1e-5) << what;
            EXPECT_NEAR(lengthVec3(frames[1].vEnd - frames[1].origin), height, 1e-5) << what;
        }
    }
}

// The longest supporting edge, found by asking every edge for every vertex.
TEST(LightmapPatches, ChooseTheEdgeThatThePlainSearchFinds) {
    int compared = 0;
    for (uint32_t seed = 0; seed < 200; ++seed) {
        std::mt19937 random(seed);
        std::vector<Vec2> outline;
        const int points = 3 + int(random() % 12);
        for (int i = 0; i < points; ++i) {
            const float turn = 6.2831853f * float(i) / float(points);
            const float radius = 2 + float(random() % 3); // ties of length are common
            outline.push_back({radius * std::cos(turn), radius * std::sin(turn)});
        }
        Object object = flatShape(outline);
        const auto frames = mapLightmapPatches(object);
        if (frames.size() != 2) continue; // a corner so deep that its faces turned over

        const auto at = [&](uint32_t i) { return object.vertices[i].localPosition; };
        const auto open = findBoundary(trianglesOf(object)).open;
        float best = 0;
        uint32_t a = 0, b = 0;
        for (const EdgeEntry& edge : open) {
            uint32_t c = 0;
            for (const EdgeEntry& next : open)
                if (next.a == edge.b) c = next.b;
            const Vec3 side = normalizeVec3(crossVec3(frames[1].normal, at(edge.b) - at(edge.a)));
            bool supports = true;
            for (const EdgeEntry& other : open)
                if (other.a != edge.a && other.a != edge.b && other.a != c)
                    supports &= dotVec3(side, at(other.a) - at(edge.a)) <= 1e-5f;
            const float length =
                lengthVec3(at(edge.b) - at(edge.a)) + lengthVec3(at(c) - at(edge.a));
            if (!supports || !(length > best)) continue;
            best = length;
            a = edge.a;
            b = edge.b;
        }
        if (best == 0) continue;
        ++compared;
        const Vec3 along = normalizeVec3(frames[1].uEnd - frames[1].origin);
        EXPECT_NEAR(lengthVec3(along - normalizeVec3(at(a) - at(b))), 0, 1e-4) << "seed " << seed;
    }
    EXPECT_GT(compared, 150);
}

TEST(LightmapPatches, HoldOnMeshesAsFilesBringThem) {
    for (uint32_t seed = 0; seed < 20; ++seed) {
        Object mesh = randomMesh(seed);
        const auto frames = mapLightmapPatches(mesh);
        for (const Face& face : mesh.faces) {
            ASSERT_TRUE(face.tag > 0 && face.tag < frames.size());
            for (int k = 0; k < 3; ++k) {
                const Vec2 uv = mesh.corner(face, k).lightmapUv;
                EXPECT_TRUE(std::abs(uv.x) < 2 && std::abs(uv.y) < 2) << uv.x << " " << uv.y;
            }
        }
    }
}
