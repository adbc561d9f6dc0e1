#include "modelling/texture_mapping.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "../core/closed_shapes.h"
#include "../core/random_mesh.h"
#include "core/box.h"
#include "core/flip.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "modelling/primitives.h"

using namespace korvane;

namespace {

using CornerUvs = std::array<Vec2, 3>;
using Mapper = void (*)(Object&);

void spherical(Object& object) { applySphericalMapping(object); }
void cylindrical(Object& object) { applyCylindricalMapping(object); }

CornerUvs uvsOf(const Object& object, uint32_t face) {
    CornerUvs uvs;
    for (int k = 0; k < 3; ++k) uvs[k] = object.corner(object.faces[face], k).uv;
    return uvs;
}

void expectNear(const CornerUvs& uvs, const CornerUvs& expected, const char* what) {
    for (int k = 0; k < 3; ++k) {
        EXPECT_NEAR(uvs[k].x, expected[k].x, 1e-5) << what << ", corner " << k;
        EXPECT_NEAR(uvs[k].y, expected[k].y, 1e-5) << what << ", corner " << k;
    }
}

// At the height of the origin, a part of the way around.
Vec3 around(float turn) { return {std::sin(6.2831853f * turn), 0, std::cos(6.2831853f * turn)}; }

// Separate squares with the given sides.
Object squares(const std::vector<float>& sides) {
    std::vector<Vec3> positions;
    std::vector<Triangle> faces;
    for (const float side : sides) {
        const uint32_t n = uint32_t(positions.size());
        const float x = 100 * float(n);
        positions.insert(positions.end(),
                         {{x, 0, 0}, {x + side, 0, 0}, {x + side, 0, side}, {x, 0, side}});
        faces.push_back({n, n + 1, n + 2});
        faces.push_back({n, n + 2, n + 3});
    }
    return meshOf(positions, faces);
}

struct UvBox {
    Vec2 low{1e9f, 1e9f}, high{-1e9f, -1e9f};
};

std::vector<UvBox> boxesOfSquares(const Object& object) {
    std::vector<UvBox> boxes(object.faces.size() / 2);
    for (uint32_t face = 0; face < object.faceCount(); ++face) {
        UvBox& box = boxes[face / 2];
        for (const Vec2 uv : uvsOf(object, face)) {
            box.low = {std::min(box.low.x, uv.x), std::min(box.low.y, uv.y)};
            box.high = {std::max(box.high.x, uv.x), std::max(box.high.y, uv.y)};
        }
    }
    return boxes;
}

} // namespace

TEST(TextureMapping, TheSeamOfARoundMappingStaysWithItsFaces) {
    Object band = meshOf({around(0.95f), around(0.05f), around(0.9f), around(0.2f), {0, 1, 0}},
                         {{0, 1, 2}, {1, 3, 1}, {4, 3, 3}});
    applySphericalMapping(band);
    expectNear(uvsOf(band, 0), {Vec2{0.95f, 0.5f}, {1.05f, 0.5f}, {0.9f, 0.5f}}, "across the seam");
    expectNear(uvsOf(band, 1), {Vec2{0.05f, 0.5f}, {0.2f, 0.5f}, {0.05f, 0.5f}}, "beside it");
    expectNear(uvsOf(band, 2), {Vec2{0.75f, 1}, {0.2f, 0.5f}, {0.2f, 0.5f}}, "at the pole");
    EXPECT_EQ(band.vertices.size(), 6u); // one vertex stands on both sides

    applyCylindricalMapping(band);
    expectNear(uvsOf(band, 2), {Vec2{0.75f, 1}, {0.2f, 0}, {0.2f, 0}}, "height");
}

TEST(TextureMapping, OnlySelectedFacesChange) {
    for (const Mapper& map : std::vector<Mapper>{spherical, cylindrical, applyBoundedPlanarMapping,
                                                 applyCharacterMapping, applyPlanarMapping}) {
        Object cube = cubeMesh();
        computeObjectNormals(cube);
        for (Vertex& vertex : cube.vertices) vertex.uv = {7, 7};
        cube.faces[4].group = cube.faces[5].group = 1;
        map(cube);
        for (uint32_t face = 0; face < 12; ++face) {
            const bool changed = uvsOf(cube, face) != CornerUvs{Vec2{7, 7}, {7, 7}, {7, 7}};
            EXPECT_EQ(changed, face == 4 || face == 5) << "face " << face;
            EXPECT_EQ(cube.faces[face].group + cube.faces[face].tag, 0u);
        }
    }
}

TEST(TextureMapping, EachSideOfACubeFillsTheTexture) {
    Object cube = cubeMesh();
    applyPlanarMapping(cube);
    for (const UvBox& box : boxesOfSquares(cube)) {
        EXPECT_EQ(box.low, (Vec2{0, 0}));
        EXPECT_EQ(box.high, (Vec2{1, 1}));
    }
    EXPECT_EQ(measuresOf(cube).volume, measuresOf(cubeMesh()).volume);
}

TEST(TextureMapping, AFigureShowsItsFrontOnTheLeft) {
    Object figure = meshOf({{0, 0, 0}, {2, 0, 0}, {2, 4, 0}, {0, 0, 1}, {2, 0, 1}, {2, 4, 1}},
                           {{0, 1, 2}, {3, 5, 4}});
    figure.faces[0].normal = {0, 0, 1};
    figure.faces[1].normal = {0, 0, -1};
    applyCharacterMapping(figure);
    expectNear(uvsOf(figure, 0), {Vec2{0, 0}, {0.5f, 0}, {0.5f, 1}}, "front");
    expectNear(uvsOf(figure, 1), {Vec2{0.5f, 0}, {1, 1}, {1, 0}}, "back");
}

// Letters would be torn where the corners of a face lay in different pictures.
TEST(TextureMapping, BoundedPlanarLaysEachFaceAlongOneAxis) {
    Object ball = *buildUvSphereMesh(3, 7);
    applyBoundedPlanarMapping(ball);
    const Box box = boundingBox(ball);
    const auto placeOf = [&](Vec3 p, int axis) {
        return (p[axis] - box.low[axis]) / (box.high[axis] - box.low[axis]);
    };
    std::array<int, 3> facesAlong{};
    for (uint32_t face = 0; face < ball.faceCount(); ++face) {
        bool fits = false;
        for (const int axis : {0, 1, 2}) {
            CornerUvs seen;
            for (int k = 0; k < 3; ++k) {
                const Vec3 p = ball.corner(ball.faces[face], k).localPosition;
                seen[k] = {placeOf(p, axis == 2 ? 0 : 2), placeOf(p, axis == 1 ? 0 : 1)};
            }
            if (seen == uvsOf(ball, face)) fits = ++facesAlong[axis];
        }
        EXPECT_TRUE(fits) << "face " << face;
    }
    for (const int count : facesAlong) EXPECT_GT(count, 10);
}

TEST(TextureMapping, WritingIsReadFromTheSideThatIsSeen) {
    // Above 0 when a picture can be read from the front of the faces.
    const auto frontArea = [](const Object& object) {
        float sum = 0, all = 0;
        for (uint32_t face = 0; face < object.faceCount(); ++face) {
            const auto [a, b, c] = uvsOf(object, face);
            const float area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
            sum += area;
            all += std::abs(area);
        }
        EXPECT_NEAR(std::abs(sum), all, 0.01f * all) << "all faces agree";
        return sum;
    };
    const auto barrel = [] { return *buildCylinderMesh(4, 3, 16); };
    const auto hall = [] { return buildTexturedBoxMesh(8, 3, 5); };
    for (const auto map : {applyCylindricalMapping, applySphericalMapping, applyPicturesToWalls})
        for (Object (*const build)() : {+barrel, +hall})
            for (const bool turned : {false, true}) {
                Object body = build();
                if (turned) flipObjectFaces(body, true);
                map(body, SeenSide::front);
                EXPECT_GT(frontArea(body), 0) << turned;
                map(body, SeenSide::back);
                EXPECT_LT(frontArea(body), 0) << turned;
            }
}

TEST(TextureMapping, WritingAroundARingIsReadOnItsOuterSide) {
    for (const auto map : {applyCylindricalMapping, applySphericalMapping})
        for (int segments = 8; segments <= 40; segments += 4) {
            Object ring = *buildTorusMesh(8, 2.5f, segments);
            map(ring, SeenSide::front);
            for (uint32_t face = 0; face < ring.faceCount(); ++face) {
                const auto isOutside = [&](int k) {
                    const Vec3 p = ring.corner(ring.faces[face], k).localPosition;
                    return std::hypot(p.x, p.z) > 9;
                };
                if (!isOutside(0) || !isOutside(1) || !isOutside(2)) continue;
                const auto [a, b, c] = uvsOf(ring, face);
                ASSERT_GT((b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x), 0) << segments;
            }
        }
}

TEST(TextureMapping, ALabelHangsUprightOnEachSideOfACrate) {
    for (const bool turned : {false, true}) // the first edge of a side may be any
        for (const SeenSide seen : {SeenSide::front, SeenSide::back}) {
            Object crate = buildTexturedBoxMesh(4, 2, 3);
            if (turned)
                for (Face& face : crate.faces)
                    std::rotate(face.indices.begin(), face.indices.begin() + 1, face.indices.end());
            applyPicturesToWalls(crate, seen);
            const float top = boundingBox(crate).low.y;
            for (const Face& face : crate.faces)
                for (int k = 0; k < 3 && std::abs(face.normal.y) < 0.5f; ++k) {
                    const Vertex& corner = crate.corner(face, k);
                    EXPECT_EQ(corner.uv.y, corner.localPosition.y == top ? 0 : 1);
                }
        }
}

TEST(TextureMapping, APictureHangsUprightOnAWallThatWasMadeByTurning) {
    for (const Vec3 rotation : {Vec3{-90, 0, 0}, {90, 0, 0}, {0, 0, 90}, {0, 0, -90}, {180, 0, 0}})
        for (const SeenSide seen : {SeenSide::front, SeenSide::back}) {
            Object crate = buildTexturedBoxMesh(4, 2, 3);
            crate.rotation = rotation;
            applyPicturesToWalls(crate, seen);
            const Placement placement = composePlacement(crate);
            for (const Face& face : crate.faces) {
                if (std::abs(transformDirectionMatrix4(face.normal, placement.normals).y) > 0.5f)
                    continue; // no wall
                for (int k = 0; k < 3; ++k) {
                    const Vertex& corner = crate.corner(face, k);
                    const float y =
                        transformPointMatrix4(corner.localPosition, placement.positions).y;
                    EXPECT_NEAR(corner.uv.y, y < 0 ? 0 : 1, 1e-5) << rotation.x << rotation.z;
                }
            }
        }
}

// What was smoothed stays smooth, and a ball is no more faceted after the second press.
TEST(TextureMapping, FlatPartsAreMappedWithoutNewNormals) {
    for (const Mapper map : {Mapper(applyPlanarMapping), Mapper(applyPaintingMapping)}) {
        Object can = *buildCylinderMesh(4, 2, 12);
        smoothObjectNormals(can);
        std::vector<Vec3> before;
        for (const Face& face : can.faces)
            for (int k = 0; k < 3; ++k) before.push_back(can.corner(face, k).normal);
        for (int press = 0; press < 2; ++press) map(can);
        for (uint32_t i = 0; i < before.size(); ++i)
            EXPECT_EQ(can.corner(can.faces[i / 3], int(i % 3)).normal, before[i]);
    }
}

// Or what was painted over an older pattern no longer fits.
TEST(TextureMapping, PaintedPatchesAlwaysHaveTheSamePlaces) {
    struct Case {
        std::vector<float> sides;
        std::vector<UvBox> places;
    };
    for (const auto& [sides, places] :
         {Case{{1, 1, 1}, {{{0, 0}, {0.5f, 0.5f}}, {{0.5f, 0}, {1, 0.5f}}, {{0, 0.5f}, {0.5f, 1}}}},
          Case{{4, 1, 1}, // more than the mean
               {{{0, 0}, {0.5f, 0.5f}}, {{0.5f, 0}, {0.75f, 0.25f}}, {{0.75f, 0}, {1, 0.25f}}}},
          Case{{9, 1, 1, 1}, // more than twice the mean
               {{{0, 0}, {4 / 6.0f, 4 / 6.0f}},
                {{4 / 6.0f, 0}, {5 / 6.0f, 1 / 6.0f}},
                {{5 / 6.0f, 0}, {1, 1 / 6.0f}},
                {{4 / 6.0f, 1 / 6.0f}, {5 / 6.0f, 2 / 6.0f}}}}}) {
        Object object = squares(sides);
        applyPaintingMapping(object);
        EXPECT_EQ(object.paintedMapping, 1u);
        const auto boxes = boxesOfSquares(object);
        for (size_t i = 0; i < sides.size(); ++i) {
            EXPECT_LT(lengthVec2(boxes[i].low - places[i].low), 1e-5f) << sides[0] << ", " << i;
            EXPECT_LT(lengthVec2(boxes[i].high - places[i].high), 1e-5f) << sides[0] << ", " << i;
        }
    }
}

TEST(TextureMapping, PaintedPatchesLieApart) {
    for (uint32_t seed = 0; seed < 30; ++seed) {
        std::mt19937 random(seed);
        std::vector<float> sides;
        for (uint32_t i = 0; i < 1 + random() % 40; ++i)
            sides.push_back(random() % 4 ? 1.0f : float(1 + random() % 9));
        Object object = squares(sides);
        applyPaintingMapping(object);
        const auto places = boxesOfSquares(object);
        constexpr float slack = 1e-5f;
        for (size_t i = 0; i < places.size(); ++i) {
            const UvBox& a = places[i];
            EXPECT_TRUE(a.low.x > -slack && a.low.y > -slack);
            EXPECT_TRUE(a.high.x < 1 + slack && a.high.y < 1 + slack);
            for (size_t j = 0; j < i; ++j) {
                const UvBox& b = places[j];
                EXPECT_TRUE(a.low.x > b.high.x - slack || b.low.x > a.high.x - slack ||
                            a.low.y > b.high.y - slack || b.low.y > a.high.y - slack)
                    << "seed " << seed << ", patches " << i << " and " << j;
            }
        }
    }
}

// Divisions by a size of 0 would show as coordinates that are no numbers.
TEST(TextureMapping, MeshesWithoutExtentGetNumbers) {
    for (const Mapper& map :
         std::vector<Mapper>{spherical, cylindrical, applyBoundedPlanarMapping,
                             applyCharacterMapping, applyPlanarMapping, applyPaintingMapping}) {
        std::vector<Object> objects(2);
        objects.push_back(meshOf({{}, {}, {}}, {{0, 1, 2}}));
        objects.push_back(meshOf({{1, 0, 0}, {2, 0, 0}, {3, 0, 0}}, {{0, 1, 2}, {0, 0, 0}}));
        for (uint32_t seed = 0; seed < 5; ++seed) objects.push_back(randomMesh(seed));
        for (Object& object : objects) {
            map(object);
            for (const Vertex& vertex : object.vertices)
                EXPECT_TRUE(std::isfinite(vertex.uv.x) && std::isfinite(vertex.uv.y));
        }
    }
}
