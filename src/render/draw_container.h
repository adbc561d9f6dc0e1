// Drawing of containers, the one way by which every mesh gets on the screen.
#pragma once

#include "render/render_device.h"

namespace korvane {

// A texture slot: the relief of white faces, and of all whose own bump map is missing.
constexpr int flatReliefSlot = textureSlots::white + textureSlots::bumpMaps;
int reliefOrFlat(const RenderDevice& device, int slot);

// Draws device.currentContainer with the transforms, lights, textures and modes that are set.
void drawCurrentContainer(RenderDevice& device);

} // namespace korvane
