// The texture slots of a render device: filling and binding them.
#pragma once

#include <optional>

#include "render/render_device.h"
#include "render/texture_pixels.h"

namespace korvane {

enum TextureFlags { opaqueTexture = 0, alphaTexture = 1, ditheredTexture = 2 }; // with 16 bits

// No side gets longer than the 3D device allows. Mip levels and clamping follow the settings of
// the device. Slots outside the table are passed over.
void createTextureFromPixels(RenderDevice& device, int flags, int slot, int width, int height,
                             const TextureImage& image);
// The same in a slot that nobody owns.
int createTextureFromImage(RenderDevice& device, int flags, int width, int height,
                           const TextureImage& image);

// A part of a picture of `width` x `height` has changed; all levels follow. False when the slot has
// no texture of that size, as when the device has shrunk it: it must then be made anew.
bool replaceTextureRect(RenderDevice& device, int slot, int width, int height, TexelRect part,
                        PixelView partPixels);

// Null when there is none. Here and below a texture is a slot, or -k for off-screen target k - 1.
std::shared_ptr<DeviceTexture> findTexture(const RenderDevice& device, int texture);
std::shared_ptr<DeviceTexture> findLightmapPage(const RenderDevice& device, int page);

// Edges and mip filter, as the texture wants them; nothing for an empty slot.
std::optional<TextureSampling> findSampling(const RenderDevice& device, int texture);

// Without texture a stage is white.
void setTextureStage0(RenderDevice& device, int texture);
void setTextureStage1(RenderDevice& device, int texture);

// --- For programs on the engine. The modeller calls none of these. ---

// Both for a square texture of a square picture.
inline void createSquareTextureFromPixels(RenderDevice& device, int flags, int size, int slot,
                                          PixelView pixels, int sourceSize) {
    createTextureFromPixels(device, flags, slot, size, size, {pixels, sourceSize, sourceSize});
}
inline int createSquareTextureInNewSlot(RenderDevice& device, int flags, int size, PixelView pixels,
                                        int sourceSize) {
    return createTextureFromImage(device, flags, size, size, {pixels, sourceSize, sourceSize});
}

// What containers with normals look like in the texture while the fixed pipeline lights them. Null
// for an empty slot.
TextureMaterial* getTextureMaterial(RenderDevice& device, int slot);

// All textures, or those that were made while the table had the `nameTag` that it has now.
void releaseAllTextureSlots(TextureTable& table);

} // namespace korvane
