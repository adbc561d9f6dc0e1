// Paints the textures of one object with what another shows, along the normals of that one's faces.
#pragma once

#include <vector>

#include "scene/scene.h"

namespace korvane {

// A texel of the target takes the colour of the nearest face of the source within 100 units that it
// lies over or under, and that does not stand upright on its own face. Texels that no face owns
// follow the nearest one that is up to four texels away, so that no seam shows.
//
// Only the pixels of the slots change. Returns those that it has written to.
std::vector<int> projectTextureOntoObject(Scene& scene, const Object& target, const Object& source);

} // namespace korvane
