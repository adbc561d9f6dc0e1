// Finds faces that stay dark beside a lamp, as their object takes no more lights.
#pragma once

#include "lighting/light_volumes.h"

namespace korvane {

// Whether a lamp would light a place on the object that none of its own lights reaches. All of them
// need their shadows.
bool isDarkBesideLamp(const Scene& scene, const SceneShadows& shadows, const Object& object,
                      int lamp);

} // namespace korvane
