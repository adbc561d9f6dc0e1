// The surroundings that shiny objects reflect, as maps by direction.
#pragma once

#include <array>
#include <string>

#include "core/vector.h"
#include "formats/images/pixel_image.h"
#include "platform/result.h"

namespace korvane {

struct RenderDevice;

constexpr int environmentMapSize = 1024;
constexpr uint8_t environmentMapAlpha = 128;

struct EnvironmentMaps {
    // Square, R, G, B and A. Columns go around the horizon, rows from the zenith down.
    int size = 0;
    Bytes colour, squared; // the second has stronger contrasts
    PixelImage cross;      // six square faces in a sheet of 3 by 4
};

// From a picture of any kind: such a cross, or a strip of four squares.
Result<EnvironmentMaps> buildEnvironmentMaps(int size, const std::string& path, uint8_t alpha);
EnvironmentMaps mapEnvironment(int size, PixelImage picture, uint8_t alpha);

// R, G and B that a cross shows in a direction. Black without a picture.
std::array<uint8_t, 3> lookupEnvironmentCross(const PixelImage& cross, Vec3 direction);

// What objects reflect now: that of the program, until a script loads another.
inline EnvironmentMaps environmentMaps;

// Into the two texture slots of the sky. Textures that are made afterwards have mip levels.
void uploadEnvironmentMaps(RenderDevice& device);

} // namespace korvane
