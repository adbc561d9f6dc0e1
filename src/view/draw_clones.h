// The clones of the playing scene. None of them changes the object that it shows.
#pragma once

#include <vector>

#include "lighting/draw/panes.h"
#include "lighting/draw/scene_image.h"

namespace korvane {

// As the editor shows objects, without lights and shadows, and without what is seen through.
void drawClones(Scene& scene);

// The rest, when all else is drawn.
struct ClonePanes {
    const SceneObject& object;
    Matrix4 placement;
    PanesFarToNear::Draw draw;
};
std::vector<ClonePanes> panesOfClones(Scene& scene);

// Into the lit scene, before its passes.
void placeClones(SceneImage& image, bool withShadows);

} // namespace korvane
