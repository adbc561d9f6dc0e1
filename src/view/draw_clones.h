// The clones of the playing scene. None of them changes the object that it shows.
#pragma once

#include "lighting/draw/scene_image.h"

namespace korvane {

// As the editor shows objects, without lights and shadows.
void drawClones(Scene& scene);

// Into the lit scene, before its passes.
void placeClones(SceneImage& image, bool withShadows);

} // namespace korvane
