// Making, changing and binding the textures of a render device.
//
// Pictures are rows from the top without gaps, R, G, B, A a pixel, or R, G, B.
#pragma once

#include <span>

#include "render/render_device.h"

namespace korvane {

using PixelView = std::span<const uint8_t>;

// A picture for a texture: it is brought to the texture's size.
struct TextureImage {
    PixelView pixels; // RGBA
    int width, height;
};

enum TextureFlags { opaqueTexture = 0, alphaTexture = 1, ditheredTexture = 2 };

// No side gets longer than the 3D device allows. Mip levels and clamping follow the settings of
// the device. Slots outside the table are passed over.
void createTextureFromPixels(RenderDevice& device, int flags, int slot, int width, int height,
                             const TextureImage& image);
void createSquareTextureFromPixels(RenderDevice& device, int flags, int size, int slot,
                                   const TextureImage& image);
// The same in the lowest free slot.
int createTextureFromImage(RenderDevice& device, int flags, int width, int height,
                           const TextureImage& image);
int createSquareTextureInNewSlot(RenderDevice& device, int flags, int size,
                                 const TextureImage& image);

// Null for an empty slot.
TextureMaterial* getTextureMaterial(RenderDevice& device, int slot);

// Replaces a part of the first level. What lies outside the texture is cut off.
void copyImageToTextureRGB(DeviceTexture& texture, int x, int y, int width, int height,
                           PixelView pixels);
void copyImageToTextureRGBA(DeviceTexture& texture, int x, int y, int width, int height,
                            PixelView pixels);
// RGBA, always opaque unless the texture has 4 bits of alpha.
std::vector<uint8_t> readTextureToImage(DeviceTexture& texture);

// A slot, or -k for off-screen target k - 1. Anything else binds no texture: white.
void setTextureStage0(RenderDevice& device, int texture);
void setTextureStage1(RenderDevice& device, int texture);

} // namespace korvane
