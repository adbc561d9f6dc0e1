// The keys of a whole scene as bytes. An animation file (.anim) is one such block, and a scene file
// may hold one.
#pragma once

#include "animation/keyframes.h"
#include "formats/compression/block_stream.h"

namespace korvane {

// Every list of keys has `keyCount` + 1 of them, so one even without an animation.
struct AnimationBlock {
    SceneAnimation animation;
    std::vector<ObjectKeys> worldKeys, addedKeys; // by the numbers of the objects
};

// The numbers are stored in scene files; animation files have only the last.
enum class AnimationVersion : uint8_t { withoutCamera = 1, withoutOrientations = 2, current = 3 };

void writeAnimationBlock(BlockStream& out, const AnimationBlock& block);

// Key and speed are brought into their ranges; what is no number is repaired, see the reader.
Result<AnimationBlock> readAnimationBlock(BlockStreamReader& in, AnimationVersion version);

// A whole animation file. It is refused for what is no number, too.
Result<AnimationBlock> decodeAnimationFile(ByteView file);

} // namespace korvane
