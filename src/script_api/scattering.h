// Many particles at once, at random places. Neither emitter holds more than `room`.
#pragma once

#include "formats/images/pixel_image.h"
#include "physics/particles.h"
#include "scene/scene.h"

namespace korvane {

// Blades on the faces of a world object that have `groundTexture`, but not under other objects.
// They are dark where the day light does not reach.
ParticleEmitter growGrass(Scene& scene, const SceneObject& ground, int groundTexture,
                          int bladeTexture, size_t room);

// Where the map is nearly white. It spans 16 × `dimension` along x and z.
ParticleEmitter spreadClouds(const PixelImage& map, int texture, float dimension, float height,
                             size_t room);

} // namespace korvane
