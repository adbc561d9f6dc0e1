// The textures that the editor has in its view, besides those of a scene's device.
#pragma once

#include "render/render_device.h"

namespace korvane {

void createEditorTextures(RenderDevice& device);

// A gradient from white towards the panel colour. Again whenever that has changed.
void buildPanelBackgroundTexture(RenderDevice& device);

} // namespace korvane
