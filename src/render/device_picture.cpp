#include "render/device_picture.h"

namespace korvane {

PixelImage readDevicePicture(const RenderDevice& device) {
    PixelImage picture;
    if (!device.d3dDevice) return picture;
    picture.width = device.width;
    picture.height = device.height;
    picture.pixels.reserve(size_t(picture.width) * picture.height * 4);
    // What blending has left in the alpha of a frame is no part of what is seen.
    for (const uint32_t argb : device.d3dDevice->readTarget())
        picture.pixels.insert(picture.pixels.end(),
                              {uint8_t(argb >> 16), uint8_t(argb >> 8), uint8_t(argb), 255});
    return picture;
}

} // namespace korvane
