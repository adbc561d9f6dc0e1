#include "editor/spray_colour.h"

#include "editor/editor_state.h"

namespace korvane {
namespace {

constexpr FieldCorner red{{0, 0}, {1, 0, 0}}, blue{{1, 0}, {0, 0, 1}}, yellow{{0, 1}, {1, 1, 0}},
    green{{sprayFieldMiddle, 1}, {0, 1, 0}}, cyan{{1, 1}, {0, 1, 1}};

constexpr ColourField field{{{red, blue, green}, {red, green, yellow}, {blue, cyan, green}}};

FieldCorner mix(const FieldCorner& a, const FieldCorner& b, float part) {
    return {a.at * (1 - part) + b.at * part, a.colour * (1 - part) + b.colour * part};
}

} // namespace

const ColourField& sprayColourField() { return field; }

// The row of the pick crosses four edges, and the colour runs evenly from each to the next.
Vec3 sprayBaseColour() {
    const auto [x, y] = sprayChoice.sprayPickPoint;
    const FieldCorner edges[] = {mix(red, yellow, y), mix(red, green, y), mix(blue, green, y),
                                 mix(blue, cyan, y)};
    for (int k = 0; k < 3; ++k)
        if (const float left = edges[k].at.x, right = edges[k + 1].at.x; x < right)
            return mix(edges[k], edges[k + 1], (x - left) / (right - left)).colour;
    return edges[3].colour;
}

std::array<float, 4> paintColor() {
    const float shade = sprayChoice.sprayShadeOffset;
    if (editor.paintTargetBump) return {shade, shade, shade, 1};
    const Vec3 base = sprayBaseColour();
    std::array<float, 4> colour{base.x, base.y, base.z, 1};
    const float white = 2 * shade - 1;
    for (float& part : colour) part = white >= 0 ? part * (1 - white) + white : part * 2 * shade;
    return colour;
}

} // namespace korvane
