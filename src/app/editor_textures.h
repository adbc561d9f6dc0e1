// The textures that the 3D view has besides those of the scene.
#pragma once

#include "render/render_device.h"

namespace korvane {

// The sky that shiny objects reflect; a plain one when its picture is missing.
Result<void> loadEnvironment();

// After the environment was loaded.
void createEditorTextures(RenderDevice& device);

// A gradient from white towards the panel colour. Again whenever that has changed.
void buildPanelBackgroundTexture(RenderDevice& device);

} // namespace korvane
