// The clones of the playing scene. None of them changes the object that it shows.
#pragma once

#include "lighting/draw/scene_image.h"

namespace korvane {

// As the editor shows objects, without lights and shadows.
void drawClones(Scene& scene);

// In the lit scene, clones of added objects are drawn as further added objects: call this before
// its passes, and the second after them.
void placeAddedClones(SceneImage& image);
void drawPosedClones(const SceneImage& image, bool withShadows);

} // namespace korvane
