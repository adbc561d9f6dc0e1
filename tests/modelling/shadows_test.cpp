#include <numbers>

#include <gtest/gtest.h>

#include "modelling/polygon_clipping.h"
#include "modelling/shadow_split.h"
#include "shadow_scenes.h"

namespace korvane {
namespace {

constexpr Vec3 centres[]{{0, 0, 0}, {100, 0, 0}, {1000, -1000, 1000}};

std::vector<ShadowLight> lightsOver(Vec3 centre) {
    return {defaultSun, {true, {0, 1, 0}}, {false, toPoint3(centre) + Point3{0.5, -3, 0.25}}};
}

RayJudge judgeOf(const std::vector<Object>& objects) {
    RayJudge judge;
    for (const Object& object : objects) judge.add(object);
    return judge;
}

double areaWithTag(const Object& object, uint32_t tag) {
    double area = 0;
    for (const Face& face : object.faces) {
        const auto [a, b, c] = seenCorners(object, face);
        if (face.tag == tag) area += lengthPoint3(crossPoint3(b - a, c - a)) / 2;
    }
    return area;
}

TEST(ShadowBsp, PointsAreLitAsRaysSayWhereverTheSceneStands) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> within(-1, 1);
    for (const Vec3 centre : centres) {
        std::vector<Object> objects = clutterAround(centre, random, 12);
        // Far out, so that all the rest crowds into a few cells.
        objects.push_back(exteriorAt(boxBetween({}, {1, 1, 1}), centre + Vec3{900, -5, 700}));
        const RayJudge judge = judgeOf(objects);
        for (const ShadowLight& light : lightsOver(centre)) {
            const ShadowBspSet set = shadowsOf(light, objects);
            int unlit = 0;
            for (int i = 0; i < 1500; ++i) {
                const Point3 p =
                    toPoint3(centre) +
                    Point3{12 * within(random), 3 * within(random) - 2, 12 * within(random)};
                const bool isLit = isPointLitByShadowBsp(set, p);
                unlit += !isLit;
                if (isLit != judge.isLit(light, p)) {
                    EXPECT_TRUE(judge.isNearBorder(light, p, 1e-3)) << centre.x << ' ' << i;
                }
            }
            EXPECT_GT(unlit, 20);
        }
    }
}

TEST(ShadowBsp, NoLightFallsThroughTheSeamsOfARoof) {
    std::vector<Object> roof;
    roof.push_back(exteriorAt(*buildGridMesh(8, 8, 8), {1000, 0, 0}, {180, 0, 0}));
    const ShadowBspSet set = shadowsOf({true, {0, 1, 0}}, roof);
    for (double x = -3; x <= 3; x += 0.5)
        for (double z = -3; z <= 3; z += 0.5)
            EXPECT_FALSE(isPointLitByShadowBsp(set, {1000 + x, 2, z})) << x << ' ' << z;
}

// Walks the saved trees as another machine would.
bool isLitBySavedForm(ByteView bytes, Point3 p) {
    BlockStreamReader in{bytes};
    bool isLit = true;
    for (int trees = readBlockStreamU16(in); trees > 0; --trees) {
        uint16_t next = 0;
        for (int node = 0, count = readBlockStreamU16(in); node < count; ++node) {
            const uint8_t kind = readBlockStreamU8(in);
            readBlockStreamU8(in);
            const uint16_t front = readBlockStreamU16(in), back = readBlockStreamU16(in);
            if (kind != 0xFF) {
                if (node == next && kind == 0) isLit = false;
                continue;
            }
            double height = 0;
            for (const double factor : {p.x, p.y, p.z, 1.0})
                height += factor * readBlockStreamF32(in);
            if (node == next) next = height > 0 ? front : back;
        }
    }
    EXPECT_TRUE(!in.failed && in.left() == 0);
    return isLit;
}

TEST(ShadowBsp, TheSavedFormThrowsTheSameShadows) {
    std::mt19937 random(2);
    const ShadowBspSet set = shadowsOf(defaultSun, clutterAround({}, random));
    BlockStream stream;
    ASSERT_TRUE(writeShadowBspSet(set, stream));
    for (int i = 0; i < 400; ++i) {
        const Point3 p{i % 20 - 9.513, -0.107, i / 20 - 9.471};
        EXPECT_EQ(isLitBySavedForm(stream.bytes, p), isPointLitByShadowBsp(set, p)) << i;
    }

    const OccluderPolygonGroup group{{{0, 0, 0}, {1, 0, 0}, {0, 0, 1}}, {0, 1, 0}};
    const std::vector<const OccluderPolygonGroup*> tooMany(65'536, &group);
    EXPECT_FALSE(writeShadowBspSet({defaultSun, tooMany}, stream));
}

TEST(ShadowSplit, AThinPoleShadowsALargeGroundWhereverItStands) {
    constexpr float width = 0.2f, height = 3;
    for (const Vec3 centre : centres) {
        for (const Vec3 foot : {Vec3{0, 0, 0}, Vec3{-31.3f, 0, 17.7f}, Vec3{40, 0, 40}}) {
            std::vector<Object> pole;
            pole.push_back(
                exteriorAt(boxBetween({0, -height, 0}, {width, 0, width}), centre + foot));
            const auto split =
                splitObjectByLightShadows(groundOf(100, centre), shadowsOf(defaultSun, pole), 1);
            ASSERT_TRUE(split);
            EXPECT_NEAR(areaWithTag(*split, 0), 2.5 * width * height, 1e-3);
            EXPECT_LE(split->faces.size(), 20u);
        }
    }
}

TEST(ShadowSplit, EveryPieceIsLitAsRaysSayAndNoCrackOpens) {
    std::mt19937 random(3);
    for (const Vec3 centre : centres) {
        const std::vector<Object> objects = clutterAround(centre, random);
        const RayJudge judge = judgeOf(objects);
        const std::vector<ShadowLight> lights = lightsOver(centre);
        std::vector<ShadowBspSet> sets;
        for (const ShadowLight& light : lights) sets.push_back(shadowsOf(light, objects));
        for (const Object& receiver : std::span(objects).first(4)) {
            Object split = duplicateObject(receiver);
            for (int k = 0; k < 3; ++k) split = *splitObjectByLightShadows(split, sets[k], 1 << k);

            const Measures before = joinedMeasures(receiver), after = joinedMeasures(split, 0.01f);
            EXPECT_NEAR(after.area, before.area, 1e-4 * before.area);
            if (before.openEdges == 0) {
                EXPECT_EQ(after.openEdges, 0u) << centre.x;
            }
            for (const Face& face : split.faces) {
                const auto [a, b, c] = seenCorners(split, face);
                const Point3 normal = crossPoint3(c - a, b - a);
                if (lengthPoint3(normal) < 1e-3) continue;
                const Point3 p = (a + b + c) * (1 / 3.0) + normalizePoint3(normal) * 1e-4;
                for (int k = 0; k < 3; ++k) {
                    const bool facesLight = dotPoint3(normal, lights[k].rayAt(p)) < -1e-6;
                    if (bool(face.tag >> k & 1) == (facesLight && judge.isLit(lights[k], p)))
                        continue;
                    EXPECT_TRUE(judge.isNearBorder(lights[k], p, 2e-3)) << centre.x << ' ' << k;
                }
            }
        }
    }
}

TEST(ShadowSplit, TheShadowOfAFineMeshTakesOnlyTheFacesOfItsOutline) {
    std::vector<Object> ball;
    ball.push_back(exteriorAt(*buildUvSphereMesh(5, 120), {0, -6, 0}));
    const auto split = splitObjectByLightShadows(groundOf(100, {}), shadowsOf(defaultSun, ball), 1);
    ASSERT_TRUE(split);
    EXPECT_NEAR(areaWithTag(*split, 0), std::numbers::pi * 25 / defaultSun.place.y, 0.2);
    EXPECT_LT(split->faces.size(), 1000u);
}

TEST(ShadowSplit, PiecesKeepTheirPlaceOnTextureAndLightmap) {
    std::mt19937 random(4);
    const std::vector<Object> objects = clutterAround({}, random);
    const Object split = *splitObjectByLightShadows(objects[0], shadowsOf(defaultSun, objects), 1);
    ASSERT_GT(split.faces.size(), 2u);
    for (const Vertex& vertex : split.vertices) {
        const Vec2 expected{vertex.localPosition.x / 40 + 0.5f, vertex.localPosition.z / 40 + 0.5f};
        EXPECT_LT(lengthVec2(vertex.uv - expected) + lengthVec2(vertex.lightmapUv - expected),
                  1e-5);
    }
}

TEST(ShadowSplit, TheWallOfTheNextRoomDoesNotDarkenARoom) {
    std::vector<Object> rooms;
    rooms.push_back(boxBetween({0, -3, 0}, {4, 0, 4}));
    rooms.push_back(boxBetween({4, -3, 0}, {8, 0, 4}));
    const ShadowBspSet set = shadowsOf({false, {2, -1, 2}}, rooms);
    EXPECT_EQ(areaWithTag(*splitObjectByLightShadows(rooms[0], set, 1), 0), 0);
    EXPECT_EQ(areaWithTag(*splitObjectByLightShadows(rooms[1], set, 1), 1), 0);
}

TEST(PolygonClipping, ThePictureIsCutToTheConeThroughAPatchWithAHole) {
    // A frame of 6 × 6 around a hole of 2 × 2, two units below the light.
    Object frame = *buildGridMesh(6, 6, 3);
    std::erase_if(frame.faces, [&](const Face& face) {
        return lengthVec3(frame.corner(face, 0).localPosition +
                          frame.corner(face, 1).localPosition +
                          frame.corner(face, 2).localPosition) < 3;
    });
    flipObjectFaces(frame, true);
    computeObjectWorldGeometry(frame);
    const FaceKdTree patches = buildFaceKdTreeWithEdges(frame, 1);
    ASSERT_EQ(patches.groups.size(), 1u);
    const auto cone = buildContourQuadsTowardPoint(frame, patches.groups[0], {0, -2, 0});
    ASSERT_TRUE(cone);

    CsgPolygon picture;
    for (const auto& [x, z] : {std::pair(-5., -5.), {5, -5}, {5, 5}, {-5, 5}})
        picture.push_back({{x, -1, z}, x, z});
    const auto areaOf = [](const std::vector<CsgPolygon>& pieces) {
        double area = 0;
        for (const CsgPolygon& piece : pieces)
            for (size_t k = 0; k < piece.size(); ++k) {
                const CsgCorner &a = piece[k], &b = piece[(k + 1) % piece.size()];
                area += (a.u * b.v - a.v * b.u) / 2;
                EXPECT_NEAR(a.u, a.position.x, 1e-9);
                EXPECT_NEAR(a.v, a.position.z, 1e-9);
            }
        return area;
    };
    EXPECT_NEAR(areaOf(splitCsgPolygonsLocal(*cone, {picture})), 3 * 3 - 1, 1e-4);
    std::vector<CsgPolygon> outside;
    splitCsgPolygonsLocal(*cone, {picture}, outside);
    EXPECT_NEAR(areaOf(outside), 10 * 10 - (3 * 3 - 1), 1e-4);

    // The picture hangs in the world, twice as large as its own mesh.
    CsgWorldPolygon placed;
    for (const CsgCorner& corner : picture) placed.push_back({corner, corner.position * 0.5});
    std::vector<CsgWorldPolygon> beside;
    std::vector<CsgPolygon> shadow;
    for (const CsgWorldPolygon& piece : splitCsgPolygonsWorld(*cone, {placed}, beside)) {
        shadow.emplace_back(piece.begin(), piece.end());
        for (const CsgWorldCorner& corner : piece)
            EXPECT_NEAR(lengthPoint3(corner.localPosition * 2 - corner.position), 0, 1e-9);
    }
    EXPECT_NEAR(areaOf(shadow), 3 * 3 - 1, 1e-4);
    EXPECT_FALSE(beside.empty());
}

} // namespace
} // namespace korvane
