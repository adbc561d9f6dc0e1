// What a render device has drawn, as a picture that can be written to a file.
#pragma once

#include "formats/images/pixel_image.h"
#include "render/render_device.h"

namespace korvane {

// After the end of a frame. It is opaque; without a 3D device it is empty.
PixelImage readDevicePicture(const RenderDevice& device);

} // namespace korvane
