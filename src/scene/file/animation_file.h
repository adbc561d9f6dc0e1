// The keys of a scene on their own, and their way from the objects into a block and back.
#pragma once

#include <string>

#include "animation/animation_block.h"
#include "scene/scene.h"

namespace korvane {

// An object without keys stands still in the block.
AnimationBlock gatherAnimation(const Scene& scene);

// Objects that the block has no keys for stand still; keys without an object are dropped. False
// when there was one of the two. No object is moved.
bool applyAnimation(Scene& scene, AnimationBlock block);

Result<void> writeAnimationFile(const Scene& scene, const std::string& path);

// Gives a warning for the user, or an empty text. A refusal leaves the keys as they were.
Result<std::string> readAnimationFile(Scene& scene, const std::string& path);

} // namespace korvane
