// The mouse in the window "Mapping Edition". The left button selects points, or sizes the selected
// ones at a handle of their box; the right one moves them, or turns them at a handle.
#pragma once

#include <array>
#include <optional>

#include "editing/tools/pointer.h"
#include "render/primitives.h"

namespace korvane {

// Between texture coordinates and pixels, as the window shows them now.
class MappingProjection {
public:
    MappingProjection();

    Vec2 toScreen(Vec2 uv) const {
        return {corner_.x + (uv.x - low_.x) * scale_.x, corner_.y + (uv.y - low_.y) * scale_.y};
    }
    Vec2 toTexture(Vec2 pixel) const {
        return {low_.x + (pixel.x - corner_.x) / scale_.x,
                low_.y + (pixel.y - corner_.y) / scale_.y};
    }

private:
    Vec2 corner_, low_, scale_;
};

// Around the selected points, in pixels and as it is dragged. Corners 0 and 2 are its handles.
std::optional<std::array<Vec2, 4>> shownMappingBox();

void runMappingEditor(const PointerTurn& pointer);

} // namespace korvane
