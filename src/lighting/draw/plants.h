// Plants among the objects of a scene.
#pragma once

#include "lighting/draw/scene_image.h"

namespace korvane {

struct PlantLight {
    Vec3 from, colour, ambient;
};

// At a distance the sparse form stands for a plant.
void drawPlant(Scene& scene, const Vegetal& plant, Vec3 eye, const PlantLight& light);

// Among the `figures`, each lit by the sun or by the lamp that is brightest there.
void placePlants(SceneImage& image);

} // namespace korvane
