// Pictures into textures and back. Pictures are rows from the top without gaps, one byte each of
// R, G, B and A for a pixel, or of R, G and B.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "platform/device3d/texture.h"

namespace korvane {

using PixelView = std::span<const uint8_t>;

struct TextureImage {
    PixelView pixels; // R, G, B, A
    int width, height;
};

struct TextureWish {
    int width, height;
    bool alpha = false; // else any format will do
    bool mipChain = false;
    bool sixteenBits = false;
    bool dither = false; // with 16 bits
};

// Brings the picture to the wanted size by leaving out or repeating pixels. Null when the 3D device
// takes none of the formats, or when there are fewer pixels than the size says.
std::shared_ptr<DeviceTexture> createTextureOfImage(const TextureWish& wish,
                                                    const TextureImage& image);

// 16 × 16 texels of one colour word, without alpha.
std::shared_ptr<DeviceTexture> createSolidTexture(uint32_t colour);

// Replaces a part of the first level. What lies outside the texture is cut off. Pixels without
// alpha are opaque.
void copyImageToTextureRGB(DeviceTexture& texture, int x, int y, int width, int height,
                           PixelView pixels);
void copyImageToTextureRGBA(DeviceTexture& texture, int x, int y, int width, int height,
                            PixelView pixels);

// Of a texture with a mip chain: what lies below a part of its first level.
void renewSmallerLevels(DeviceTexture& texture, TexelRect changed);

// The first level with R, G, B, A. Only a texture of 4 bits a channel tells its alpha.
std::vector<uint8_t> readTextureToImage(DeviceTexture& texture);

} // namespace korvane
