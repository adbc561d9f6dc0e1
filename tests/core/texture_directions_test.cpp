#include <gtest/gtest.h>

#include "core/texture_directions.h"

namespace korvane {
namespace {

TEST(TextureDirections, AreWhereTheCoordinatesGrow) {
    // A face at a slant, far out; each mapping gives u and v of a place on it.
    const TriangleCorners corners{Vec3{1000, 2, 3}, Vec3{1004, 2, 3}, Vec3{1001, 5, 7}};
    const Vec3 right{1, 0, 0}, down = normalizeVec3({0, 3, 4});
    struct Case {
        const char* what;
        Vec3 uGrows, vGrows;
        Vec3 u, v; // expected
    };
    for (const auto& [what, uGrows, vGrows, u, v] :
         {Case{"upright", right, down, right, down},
          Case{"mirrored", right * -2, down, -right, down},
          Case{"a quarter turn", down, right * -3, down, -right},
          Case{"slanted", right + down, down, normalizeVec3(right + down), down},
          Case{"stripes along u", right, {}, right, down},
          Case{"stripes along v", {}, -down, right, -down}}) {
        std::array<Vec2, 3> uvs;
        for (int k = 0; k < 3; ++k)
            uvs[k] = {dotVec3(corners[k] - corners[0], uGrows) + 7,
                      dotVec3(corners[k] - corners[0], vGrows)};
        const TextureDirections found = textureDirections(corners, uvs);
        // Where a coordinate does not grow, either side will do.
        const auto expect = [&, name = what](Vec3 way, Vec3 expected, Vec3 growth) {
            const float cosine = dotVec3(way, expected);
            EXPECT_NEAR(lengthVec3(growth) > 0 ? cosine : std::abs(cosine), 1, 1e-4) << name;
        };
        expect(found.u, u, uGrows);
        expect(found.v, v, vGrows);
    }
}

TEST(TextureDirections, AlwaysAreTwoWaysAcrossEachOther) {
    const TriangleCorners corners{Vec3{1, 2, 3}, Vec3{4, 2, 3}, Vec3{1, 5, 7}};
    const auto [u, v] = textureDirections(corners, {Vec2{0.5f, 0.5f}, {0.5f, 0.5f}, {0.5f, 0.5f}});
    EXPECT_NEAR(lengthVec3(u), 1, 1e-5);
    EXPECT_NEAR(lengthVec3(v), 1, 1e-5);
    EXPECT_NEAR(dotVec3(u, v), 0, 1e-5);
}

} // namespace
} // namespace korvane
