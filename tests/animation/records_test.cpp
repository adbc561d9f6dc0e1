#include <cmath>
#include <cstring>

#include <gtest/gtest.h>

#include "animation/animation_block.h"
#include "animation/skeleton_record.h"

namespace korvane {
namespace {

template <class Value>
Bytes with(Bytes bytes, size_t offset, Value value) {
    std::memcpy(&bytes.at(offset), &value, sizeof value);
    return bytes;
}

Bytes resized(Bytes bytes, int by) {
    bytes.resize(bytes.size() + by);
    return bytes;
}

Bytes treeFile(const std::vector<std::vector<int32_t>>& children) {
    Skeleton skeleton;
    for (const auto& list : children) skeleton.bones.emplace_back().children = list;
    return skeletonToBytes(skeleton);
}

TEST(TreeFile, KeepsAParentThatIsNotTheOneAbove) {
    Skeleton skeleton;
    skeleton.bones.resize(3);
    skeleton.bones[0].children = {2};
    skeleton.bones[2].children = {1};
    skeleton.bones[1].parent = 0;
    skeleton.bones[1].eulerKeys[5] = {1, 2, 3};
    const Bytes file = skeletonToBytes(skeleton);
    EXPECT_EQ(file.size(), 32u + 3 * 3760);
    const auto read = skeletonFromBytes(file);
    ASSERT_TRUE(read) << read.reason();
    EXPECT_EQ(read->bones[1].parent, 0);
    EXPECT_EQ(read->bones[1].eulerKeys[5], (Vec3{1, 2, 3}));
    EXPECT_EQ(skeletonToBytes(*read), file);
}

TEST(TreeFile, RefusesWhatIsNoSkeleton) {
    const Bytes good = treeFile({{1}, {}});
    const std::pair<const char*, Bytes> cases[] = {
        {"no bone", treeFile({})},
        {"65 bones", with(good, 0, 65)},
        {"a ring", treeFile({{1}, {0}})},
        {"a bone twice", treeFile({{1, 1}, {}, {}})},
        {"a loose bone", treeFile({{}, {}})},
        {"a child that is no bone", treeFile({{2}, {}})},
        {"17 children", with(good, 32 + 2 * 40, 17)},
        {"no number", with(good, 32, NAN)},
        {"cut", resized(good, -1)},
        {"too long", resized(good, 1)},
    };
    for (const auto& [what, bytes] : cases) EXPECT_FALSE(skeletonFromBytes(bytes)) << what;
}

// Keys 0 and 1 of the camera and of one added object.
Bytes animationFile() {
    AnimationBlock block;
    block.animation.keyCount = 1;
    block.animation.cameraKeys.resize(2);
    block.addedKeys = {restingKeys({1, 2, 3}, {}, 1)};
    BlockStream out;
    writeAnimationBlock(out, block);
    return out.bytes;
}
constexpr size_t hasKeysAt = 4, currentKeyAt = 8, keyCountAt = 16, speedAt = 20,
                 worldCountAt = 2076, cameraAt = 2084;

TEST(AnimationFile, BringsKeyAndSpeedIntoTheirRanges) {
    ASSERT_EQ(animationFile().size(), 2128u + 24 + 2 * (40 + 40));
    const auto read = decodeAnimationFile(with(with(animationFile(), currentKeyAt, 9), speedAt, 0));
    ASSERT_TRUE(read) << read.reason();
    EXPECT_EQ(read->animation.currentKey, 1);
    EXPECT_EQ(read->animation.speed, 10);
    EXPECT_EQ(decodeAnimationFile(with(animationFile(), hasKeysAt, 0))->animation.keyCount, 0);
}

TEST(AnimationFile, RefusesDamagedFiles) {
    const Bytes good = animationFile();
    const std::pair<const char*, Bytes> cases[] = {
        {"another kind", with(good, 0, 'X')},
        {"too many keys", with(good, keyCountAt, 2048)},
        {"fewer keys than it holds", with(good, keyCountAt, 0)},
        {"too many objects", with(good, worldCountAt, 2049)},
        {"no number", with(good, cameraAt, INFINITY)},
        {"cut", resized(good, -1)},
    };
    for (const auto& [what, bytes] : cases) EXPECT_FALSE(decodeAnimationFile(bytes)) << what;
}

TEST(AnimationFile, OlderBlocksLackOrientationsAndCamera) {
    Bytes bytes = animationFile();
    const auto drop = [&](size_t at, size_t count) {
        bytes.erase(bytes.begin() + at, bytes.begin() + at + count);
    };
    constexpr size_t cameraSize = 3 * 40, keysAt = cameraAt + cameraSize + 24;
    drop(keysAt + 40 + 24, 16);
    drop(keysAt + 24, 16);
    for (const auto version :
         {AnimationVersion::withoutOrientations, AnimationVersion::withoutCamera}) {
        if (version == AnimationVersion::withoutCamera) drop(cameraAt, cameraSize);
        BlockStreamReader in{bytes};
        const auto read = readAnimationBlock(in, version);
        ASSERT_TRUE(read) << read.reason();
        EXPECT_EQ(read->addedKeys[0].keys[1].position, (Vec3{1, 2, 3}));
        EXPECT_EQ(read->animation.cameraKeys.size(), 2u);
    }
}

} // namespace
} // namespace korvane
