// Pictures of a 3D device, small enough for hundreds of them.
#pragma once

#include <string>
#include <vector>

#include "findings.h"
#include "render/render_device.h"

namespace korvane {

constexpr int pictureWidth = 320, pictureHeight = 240;
constexpr float pictureFocalLength = 260;

inline void useSmallPictures(RenderDevice& device) {
    if (device.width != pictureWidth || device.height != pictureHeight)
        static_cast<void>(initRenderDevice(device, pictureWidth, pictureHeight));
    device.focalLength = pictureFocalLength;
}

inline void noteDevicePicture(Findings& findings, const std::string& where,
                              const RenderDevice& device) {
    std::vector<uint8_t> pixels;
    for (const uint32_t argb : device.d3dDevice->readTarget())
        pixels.insert(pixels.end(), {uint8_t(argb >> 16), uint8_t(argb >> 8), uint8_t(argb), 255});
    findings.picture(where, device.width, device.height, pixels);
}

} // namespace korvane
