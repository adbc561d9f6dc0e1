#include "editing/tools/overlay_windows.h"

#include <algorithm>
#include <cmath>

#include "editor/command_ids.h"
#include "editor/current_object.h"
#include "editor/edit_modes.h"
#include "editor/spray_colour.h"

namespace korvane {
namespace {

constexpr float closeBoxWidth = 16;
constexpr float mappingFrameWidth = 26, mappingFrameHeight = overlayTitleHeight + 3;

float across(float part) { return part * float(theRenderDevice.width); }
float down(float part) { return part * float(theRenderDevice.height); }

OverlayLayout layoutOf(const ScreenRect& frame) {
    return {frame,
            {frame.x + frame.width - closeBoxWidth, frame.y, closeBoxWidth, 24},
            {int(frame.x) + 5, int(frame.y) + 2}};
}

Vec2 fractionsOf(const ScreenRect& rect, PixelPoint point) {
    return {(float(point.x) - rect.x) / rect.width, (float(point.y) - rect.y) / rect.height};
}

bool pressSprayWindow(PixelPoint at) {
    const OverlayLayout layout = sprayWindowLayout();
    if (isInside(layout.closeBox, at)) editor.pendingCommand = CommandId::paintingMode;
    if (!editor.paintTargetBump && isInside(sprayField(), at))
        sprayChoice = {.sprayPickPoint = fractionsOf(sprayField(), at)};
    if (isInside(sprayShadeBar(), at))
        sprayChoice.sprayShadeOffset = fractionsOf(sprayShadeBar(), at).x;
    return isInside(layout.frame, at);
}

bool pressActionList(PixelPoint at) {
    const OverlayLayout layout = actionListLayout();
    if (isInside(layout.closeBox, at)) editor.actionListShown = false;
    return isInside(layout.frame, at);
}

bool pressMappingWindow(PixelPoint at) {
    if (!isInside(mappingWindowLayout().closeBox, at)) return false;
    editor.pendingCommand = CommandId::mappingMode;
    return true;
}

} // namespace

// In a small view it shrinks, so that all corners of the texture and the title stay in reach.
ScreenRect mappingSquare() {
    constexpr float widest = 512, least = 64;
    const float room =
        std::min(across(0.99f) - mappingFrameWidth, down(0.99f) - mappingFrameHeight);
    const float side = std::clamp(std::floor(room), least, widest);
    return {across(0.01f), down(0.99f) - side - 1, side, side};
}

OverlayLayout mappingWindowLayout() {
    const ScreenRect square = mappingSquare();
    const float top = square.y - overlayTitleHeight;
    return {{square.x - 1, top, square.width + mappingFrameWidth, down(1) - top},
            {square.x + square.width + 8, square.y - 20, closeBoxWidth, 20},
            {int(square.x) + 16, int(square.y) - 20}};
}

OverlayLayout actionListLayout() {
    return layoutOf({across(0.8f), down(0.025f), across(0.19f), 298.7f});
}

OverlayLayout sprayWindowLayout() {
    return layoutOf({across(0.01f), down(0.025f), across(0.29f), down(0.3f) + 26.7f});
}

ScreenRect sprayField() {
    return {across(0.02f), down(0.1f) + overlayTitleHeight, across(0.182f), down(0.2f)};
}

ScreenRect sprayShadeBar() {
    return {across(0.02f) + (editor.paintTargetBump ? overlayTitleHeight : 0),
            down(0.05f) + overlayTitleHeight, across(0.182f), down(0.04f)};
}

bool isInside(const ScreenRect& rect, PixelPoint point) {
    const auto [x, y] = fractionsOf(rect, point);
    return x > 0 && x < 1 && y > 0 && y < 1;
}

bool pressOverlayWindow(const PointerTurn& pointer) {
    if (pointer.left != Gesture::press) return false;
    const bool used =
        (editor.texturePaintingMode && pressSprayWindow(pointer.at)) ||
        (editor.actionListShown && pressActionList(pointer.at)) ||
        (editor.mappingViewShown && currentObject() && pressMappingWindow(pointer.at));
    if (used) endDrags();
    return used;
}

} // namespace korvane
