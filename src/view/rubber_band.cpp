#include "view/rubber_band.h"

#include "editing/tools/lasso.h"
#include "editing/tools/rectangle_selection.h"
#include "editor/current_object.h"
#include "editor/editor_state.h"
#include "render/primitives.h"
#include "render/render_modes.h"

namespace korvane {
namespace {

void markVerticesInside(RenderDevice& device, const Object& object, const ViewRectangle& band) {
    constexpr float size = 5;
    const ScreenProjection toScreen = projectionOf(object);
    setRenderMode(device, depthOff);
    setRenderMode(device, quadBatchOpen);
    for (const Vertex& vertex : object.vertices)
        if (const auto at = toScreen(vertex.localPosition); band.holds(at))
            drawScreenQuadUV(device, 0, {at->x - size / 2, at->y - size / 2, size, size}, {});
    flushQuadBatch(device);
    setRenderMode(device, quadBatchClosed);
    setRenderMode(device, depthOn);
}

} // namespace

void drawScreenRectangle(RenderDevice& device, PixelPoint a, PixelPoint b) {
    const auto [left, top, right, bottom] = ViewRectangle(a, b);
    setRenderMode(device, depthOff);
    setRenderMode(device, stageUntextured);
    setRenderMode(device, blendAlpha);
    drawScreenQuadColored(device, {left, top, right - left, bottom - top},
                          {0.5f, 0.5f, 0.5f, 0.5f});
    setRenderMode(device, blendOff);
    const Vec2 corners[] = {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
    for (int k = 0; k < 4; ++k) drawScreenLine(device, corners[k], corners[(k + 1) % 4], {});
    setRenderMode(device, depthOn);
}

void drawLasso(RenderDevice& device) {
    const std::vector<PixelPoint>& points = lasso.shapePointList;
    if (points.size() < 2) return;
    const auto at = [&](size_t i) { return Vec2{float(points[i].x), float(points[i].y)}; };
    setRenderMode(device, depthOff);
    setRenderMode(device, stageUntextured);
    for (size_t i = 1; i < points.size(); ++i)
        drawScreenLine(device, at(i - 1), at(i), {0, 0, 0.7f});
    setRenderMode(device, depthOn);
}

void drawRubberBand(RenderDevice& device) {
    if (editor.rubberBand == RubberBand::none) return;
    const PixelPoint pointer{editor.viewMouseX, editor.viewMouseY};
    drawScreenRectangle(device, editor.rubberBandStart, pointer);
    if (editor.rubberBand == RubberBand::vertices && currentObject())
        markVerticesInside(device, *currentObject(), {editor.rubberBandStart, pointer});
}

} // namespace korvane
