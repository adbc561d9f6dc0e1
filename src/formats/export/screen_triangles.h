// A view of the scene as flat triangles of one colour each, for players that know no third
// dimension.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "core/picture_camera.h"
#include "formats/export/exported_scene.h"

namespace korvane {

struct ScreenTriangle {
    std::array<Vec2, 3> corners{}; // pixels; they may lie far outside the picture
    std::array<float, 3> depths{}; // of the corners
    std::array<uint8_t, 3> colour{};
    std::array<Vec2, 3> uvs{}; // those of the whole face, also when it was cut
    int texture = 0;
};

using ScreenTriangles = std::vector<ScreenTriangle>;

// Gives the frames of an animation, one at each call, and then nothing. The triangles of each are
// to be painted in their order.
using TriangleFrames = std::function<std::optional<ScreenTriangles>()>;

class ScreenProjector {
public:
    // Takes the mean colour of each texture. `toLight` has length 1.
    ScreenProjector(const ExportedScene& scene, PictureSize size, Vec3 toLight);

    // In the order of painting, without what is turned away, beside the picture, or nearer to the
    // eye than two units.
    ScreenTriangles project(const ExportedScene& scene, const PictureCamera& camera) const;

private:
    std::vector<Vec3> meanColours_;
    PictureSize size_;
    Vec3 toLight_;
};

// For formats with few bits: a triangle that does not fit gives way to those that cover its part
// within the picture.
ScreenTriangles cutToPicture(const ScreenTriangles& triangles, PictureSize size,
                             bool (*fits)(const ScreenTriangle&));

} // namespace korvane
