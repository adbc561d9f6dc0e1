// The device textures that a bump map is drawn with.
#pragma once

#include "scene/scene.h"

namespace korvane {

// Makes them from bump map `slot` as it is now: its normals, the texture of the same number shaded
// by the day light, and for displacement mapping softened heights and horizons.
void buildLightmapTexture(Scene& scene, int slot);

// Only the shaded texture.
void shadeLightmapTexture(Scene& scene, int slot);

// After a change within the map: all but the shaded texture become what a whole build would make.
void updateLightmapTextureRect(Scene& scene, int slot, TexelRect changed);

// When the day light or a setting that shapes them has changed.
void rebuildAllLightmapTextures(Scene& scene);

} // namespace korvane
