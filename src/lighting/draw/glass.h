// Glass lets through what lies behind it, and adds a picture of its surroundings.
#pragma once

#include "lighting/draw/scene_image.h"

namespace korvane {

// Uses the first off-screen target, and comes back to target and camera. Ends in the base state.
void drawGlass(const SceneImage& image, const PlacedObject& glass);

// --- For programs on the engine. The modeller calls none of these. ---

// Draws it into the second off-screen target, which stays selected.
void drawGlassIntoSecondTarget(const SceneImage& image, const PlacedObject& glass);

} // namespace korvane
