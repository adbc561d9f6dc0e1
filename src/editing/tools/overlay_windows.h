// Where the small windows inside the 3D view lie, and what a press on them does.
#pragma once

#include "editing/tools/pointer.h"
#include "render/primitives.h"

namespace korvane {

constexpr float overlayTitleHeight = 24.7f;

struct OverlayLayout {
    ScreenRect frame, closeBox;
    PixelPoint title;
};

// For the size that the view has now.
OverlayLayout mappingWindowLayout();
OverlayLayout actionListLayout();
OverlayLayout sprayWindowLayout();

ScreenRect mappingSquare();
ScreenRect sprayField(); // not while bump maps are painted
ScreenRect sprayShadeBar();

// The edges are outside.
bool isInside(const ScreenRect& rect, PixelPoint point);

// True when a window has used the press, which is then none on what lies behind. The texture square
// is left to the mapping editor.
bool pressOverlayWindow(const PointerTurn& pointer);

} // namespace korvane
