// Draws plants with their own effects.
#pragma once

#include "scene/scene.h"

namespace korvane {

// `form` is the full or the sparse one of the plant. It is drawn where the world matrix places it,
// lit from a place of the world. Blending stays on.
void setVegetalEffectParams(Scene& scene, const Vegetal& vegetal, const VegetalGeometry& form,
                            Vec3 camera, Vec3 light, Vec3 ambient, Vec3 colour);

// --- For programs on the engine. The modeller calls none of these. ---

// As setVegetalEffectParams, in plain white light.
void setVegetalEffectDefaults(Scene& scene, const Vegetal& vegetal, const VegetalGeometry& form,
                              Vec3 camera, Vec3 light);

// Frees the meshes of both forms, unless other plants share them. The plant is still drawn, from
// its buffers.
void freeVegetalLevels(Scene& scene, Vegetal& vegetal);

} // namespace korvane
