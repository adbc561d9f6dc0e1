// Which faces a carried light reaches. Of two hundred lanterns, each lights a small spot of a
// village, and on all other faces its pass would only add black.
#pragma once

#include <vector>

#include "core/matrix4.h"
#include "render/render_device.h"
#include "render/vertex_buffer_container.h"

namespace korvane {

// The parts of the container without the faces that surely stay dark, in runs. For the effect
// EFFECT_SCRIPT_TEXBUMPLIGHTDIR, whose formulas it follows, and the picture of `bumpFalloff`.
std::vector<ContainerPart> partsInReach(const VertexBufferContainer& container,
                                        const Matrix4& placement, const RenderLight& light);

} // namespace korvane
