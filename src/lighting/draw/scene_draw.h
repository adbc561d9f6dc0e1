// Draws the world objects and added objects of a lit scene, with the camera and into the target
// that are set on the device. The stencil must be clear, and is so again afterwards.
//
//     const SceneImage image = prepareSceneImage(scene, eye);
//     drawLitScene(image, withShadows);
//     ... plants ...
//     renderVegetalShadowPass(image);
//     renderLightmapPass(image);
#pragma once

#include "lighting/draw/scene_image.h"

namespace korvane {

// With the mirrors of exteriors and with carried lights.
void drawLitScene(const SceneImage& image, bool withStencilShadows);

// One image, without those two. Textures count from `partTextureBase`.
void renderSceneObjects(const SceneImage& image, bool withStencilShadows);

} // namespace korvane
