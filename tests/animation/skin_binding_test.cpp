#include "animation/skin_binding.h"

#include <gtest/gtest.h>

#include "core/matrix_builders.h"

namespace korvane {
namespace {

// An arm from the shoulder down to the hand.
TEST(BoneEnvelopes, ReachAsFarAsTheSkin) {
    Skeleton skeleton;
    skeleton.bones.resize(2);
    skeleton.bones[0].children = {1};
    skeleton.bones[1].position = {0, 4, 0};
    Object skin;
    struct Case {
        int bone;
        Vec3 place;
    };
    for (const auto& [bone, place] : {Case{0, {1, 3, 0}},
                                      {0, {0, 9, -1.5f}},
                                      {0, {7, 1, 0}}, // nearer to the shoulder
                                      {1, {2, 5, -1}},
                                      {1, {0, 2, 3}}}) {
        Vertex& vertex = skin.vertices.emplace_back();
        vertex.localPosition = place;
        vertex.boneIndices = {uint8_t(4 * bone), uint8_t(4 * bone)};
    }
    Matrix4 placement;
    translateMatrix4(placement, {10, 0, 0});
    for (Vertex& vertex : skin.vertices) vertex.localPosition.x += 10;

    const auto envelopes = computeBoneEnvelopes(skeleton, BonePalette(2), skin, placement, 2);
    ASSERT_EQ(envelopes.size(), 2u);
    EXPECT_EQ(envelopes[0].axis, (Vec3{0, 1, 0}));
    EXPECT_FLOAT_EQ(envelopes[0].length, 4);
    EXPECT_EQ(envelopes[0].radii, (std::array<float, 4>{3, 3, 3, 3}));
    EXPECT_EQ(envelopes[1].axis, (Vec3{0, 1, 0}));
    EXPECT_FLOAT_EQ(envelopes[1].length, 2);
    EXPECT_EQ(envelopes[1].radii, (std::array<float, 4>{2, 3, 2, 3}));
}

} // namespace
} // namespace korvane
