#include "view/overlay_window.h"

#include "render/bitmap_font.h"
#include "render/render_modes.h"
#include "render/textures.h"

namespace korvane {
namespace {

void drawShadow(RenderDevice& device, const ScreenRect& frame) {
    constexpr Colour faint{0, 0, 0, 0.025f};
    const float x = frame.x + 0.0075f * float(device.width) + 1;
    const float y = frame.y + 0.0075f * float(device.height);
    const float w = frame.width - 2, h = frame.height + 4;
    setRenderMode(device, blendAlpha);
    setRenderMode(device, stageUntextured);
    for (const float k : {0.f, 1.f, 2.f, 3.f, 4.f}) {
        drawScreenQuadColored(device, {x + k, y + k, w - 2 * k, h - 2 * k}, faint);
        drawScreenQuadColored(device, {x - 1 + k, y + 1 + k, w + 2 - 2 * k, h - 2 - 2 * k}, faint);
    }
    setRenderMode(device, blendOff);
}

void drawFrame(RenderDevice& device, const ScreenRect& frame) {
    constexpr Vec3 black{0, 0, 0};
    constexpr float titleHeight = overlayTitleHeight;
    const float x = frame.x, y = frame.y, w = frame.width, h = frame.height;
    setTextureStage0(device, textureSlots::panelBackground);
    drawScreenQuad(device, {x - 1, y - 1, w + 2, h}, black);
    drawScreenQuad(device, {x, y - 2, w, h}, black);
    drawScreenQuad(device, {x, y + titleHeight - 1, w, h - titleHeight - 1, 0, 1, 1, 0});
    drawScreenQuad(device, {x, y, w, titleHeight});
    drawScreenQuad(device, {x + 1, y - 1, w - 2, titleHeight + 1});
}

} // namespace

void drawOverlayWindow(RenderDevice& device, const OverlayLayout& layout, std::string_view title) {
    setRenderMode(device, depthOff);
    setRenderMode(device, cullCounterClockwise);
    drawShadow(device, layout.frame);
    drawFrame(device, layout.frame);
    drawBitmapText(imageFont, layout.title.x, layout.title.y, title, 1, overlayTextColour);
    drawBitmapText(imageFont, int(layout.closeBox.x), layout.title.y, "<", 1, overlayTextColour);
    setRenderMode(device, depthOff);
}

} // namespace korvane
