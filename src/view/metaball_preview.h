// The surface that the metaballs would become, as a wire that follows them.
#pragma once

#include "scene/scene.h"

namespace korvane {

// Builds it anew when the balls or the slider "Div" have changed. Once before each picture.
void updateMetaballPreview(const Scene& scene);

void drawMetaballPreview(RenderDevice& device);

} // namespace korvane
