// What menus, keys and panels ask of the keys and the morph frames.
#pragma once

#include "platform/result.h"

namespace korvane {

Result<void> compileMorphScene();
Result<void> askMorphFrame();

// By the keyboard: the key of the scene, and the frame and the bone key of the current object.
void showNeighbourKey(int step);
void showNeighbourFrame(int step);
void showNeighbourBoneKey(int step);

} // namespace korvane
