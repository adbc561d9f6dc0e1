// Where the heights of a bump map come from: a file or an object. Heights are a grey picture, with
// white on top. One in colour gives its alpha, or its grey when the alpha is the same everywhere.
#pragma once

#include <string>

#include "formats/images/pixel_image.h"
#include "scene/scene.h"

namespace korvane {

// With its device textures. What is refused leaves the map as it was.
Result<void> setBumpMap(Scene& scene, int slot, PixelImage heights);

PixelImage imageOfBumpMap(const TextureSlot& bump);
bool isFlatBumpMap(const TextureSlot& bump);

// A file of no known kind is raw: width and height as 32-bit numbers, then a byte a texel. Sides
// become powers of two.
Result<PixelImage> loadBumpMapFile(const std::string& path);

// The object from above, as it is before it is turned: white where it is highest, black where it is
// lowest and beside it.
Result<PixelImage> renderObjectHeightToBumpMap(const Object& object, uint32_t width,
                                               uint32_t height);

// Gives a texture and its bump map one size: that of the map when it is square and has some relief,
// else that of the texture.
void fitTextureToBumpMap(Scene& scene, int slot);

} // namespace korvane
