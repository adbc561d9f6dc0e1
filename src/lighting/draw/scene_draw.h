// Draws the objects of a lit scene and the `figures` of the image, with the camera and into the
// target that are set on the device. The stencil must be clear, and is so again afterwards. A scene
// that was never lit shows nothing: see lightScene. A whole picture in one call is in
// lit_picture.h.
#pragma once

#include "lighting/draw/scene_image.h"

namespace korvane {

// With the mirrors of exteriors and with carried lights.
void drawLitScene(const SceneImage& image, bool withStencilShadows);

// One image, without those two. Textures count from `partTextureBase`.
void renderSceneObjects(const SceneImage& image, bool withStencilShadows);

} // namespace korvane
