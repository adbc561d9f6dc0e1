// What the user has chosen in the window "Spray Colors". Places are fractions of the field and of
// the bar, so that the colour outlasts a change of the view's size.
#pragma once

#include <array>

#include "core/vector.h"

namespace korvane {

struct SprayChoice {
    Vec2 sprayPickPoint{0.5f, 0.375f};
    float sprayShadeOffset = 0.5f; // 0 black, 1 white
};

inline SprayChoice sprayChoice;

struct FieldCorner {
    Vec2 at;
    Vec3 colour;
};

// The three triangles that fill the field.
using ColourField = std::array<std::array<FieldCorner, 3>, 3>;
const ColourField& sprayColourField();

// Where the lowest corner of the field's middle triangle lies, and the pure colour on the bar.
constexpr float sprayFieldMiddle = 0.082f / 0.182f;

// Before the shade.
Vec3 sprayBaseColour();

// What the brush paints, RGBA: a grey while bump maps are painted.
std::array<float, 4> paintColor();

} // namespace korvane
