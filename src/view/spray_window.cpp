#include "view/spray_window.h"

#include "editor/spray_colour.h"
#include "render/render_modes.h"
#include "render/textures.h"
#include "view/overlay_window.h"

namespace korvane {
namespace {

constexpr Colour white{}, black{0, 0, 0};

Colour toColour(Vec3 colour) { return {colour.x, colour.y, colour.z}; }

Vec2 placeIn(const ScreenRect& rect, Vec2 fractions) {
    return {rect.x + fractions.x * rect.width, rect.y + fractions.y * rect.height};
}

void drawOutline(RenderDevice& device, const ScreenRect& rect) {
    constexpr Vec2 corners[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    for (int k = 0; k < 4; ++k)
        drawScreenLine(device, placeIn(rect, corners[k]), placeIn(rect, corners[(k + 1) % 4]),
                       white);
}

void drawField(RenderDevice& device) {
    constexpr float arm = 5;
    const ScreenRect field = sprayField();
    for (const auto& [a, b, c] : sprayColourField())
        drawScreenTriangle(device,
                           {placeIn(field, a.at), placeIn(field, b.at), placeIn(field, c.at)},
                           {toColour(a.colour), toColour(b.colour), toColour(c.colour)});
    const Vec2 pick = placeIn(field, sprayChoice.sprayPickPoint);
    for (const Vec2 way : {Vec2{arm, 0}, {0, arm}})
        drawScreenLine(device, pick - way, pick + way, white);
    drawOutline(device, field);
}

void drawShadeBar(RenderDevice& device, const ScreenRect& bar) {
    const auto fill = [&](float from, Colour left, float to, Colour right) {
        const Vec2 a = placeIn(bar, {from, 0}), c = placeIn(bar, {to, 1});
        drawScreenTriangle(device, {a, {c.x, a.y}, c}, {left, right, right});
        drawScreenTriangle(device, {a, c, {a.x, c.y}}, {left, right, left});
    };
    if (editor.paintTargetBump) {
        fill(0, black, 1, white);
    } else {
        fill(0, black, sprayFieldMiddle, toColour(sprayBaseColour()));
        fill(sprayFieldMiddle, toColour(sprayBaseColour()), 1, white);
    }
    drawOutline(device, bar);
    const float shade = sprayChoice.sprayShadeOffset;
    drawScreenLine(device, placeIn(bar, {shade, 0}), placeIn(bar, {shade, 1}), white);
}

void drawBrush(RenderDevice& device, const ScreenRect& bar) {
    const float size = float(editor.brushRadius), strength = editor.brushStrength;
    setTextureStage0(device, textureSlots::halo);
    setRenderMode(device, blendAlpha);
    drawScreenQuadColored(device, {1.1f * (bar.x + bar.width), bar.y, size, size},
                          {strength, strength, strength});
    setRenderMode(device, blendOff);
}

} // namespace

void drawSprayWindow(RenderDevice& device) {
    if (!editor.texturePaintingMode) return;
    drawOverlayWindow(device, sprayWindowLayout(), "Spray Colors");
    setRenderMode(device, stageUntextured);
    if (!editor.paintTargetBump) drawField(device);
    drawShadeBar(device, sprayShadeBar());
    drawBrush(device, sprayShadeBar());
    setRenderMode(device, depthOn);
}

} // namespace korvane
