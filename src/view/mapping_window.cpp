#include "view/mapping_window.h"

#include <algorithm>
#include <vector>

#include "core/selection.h"
#include "editing/tools/mapping_editor.h"
#include "editor/current_object.h"
#include "render/frame.h"
#include "render/render_modes.h"
#include "render/textures.h"
#include "view/overlay_window.h"

namespace korvane {
namespace {

constexpr Colour black{0, 0, 0}, blue{0, 0, 1}, grey{0.7f, 0.7f, 0.7f}, yellow{1, 1, 0};

int shownTexture(const Object& object) {
    int texture = 0;
    for (const Face& face : object.faces)
        if (isSelected(face) && face.texture >= 0 && face.texture < sceneTextureCount &&
            theScene.textureSlots[face.texture].used)
            texture = face.texture;
    return texture;
}

void drawTexture(RenderDevice& device, const ScreenRect& square, int texture) {
    setTextureStage0(device, texture);
    drawScreenQuadColored(device, square, black);
    drawScreenQuadColored(device,
                          {square.x, square.y + 1, square.width - 1, square.height - 2,
                           editor.uvRangeMin[0], editor.uvRangeMin[1], editor.uvRangeMax[0],
                           editor.uvRangeMax[1]},
                          grey);
    setRenderMode(device, stageUntextured);
}

// Where the texture begins anew.
void drawRepeats(RenderDevice& device, const MappingProjection& view) {
    constexpr float last = 32;
    std::vector<Vec2> ends;
    for (float at = -last; at <= last; ++at)
        for (const Vec2 uv : {Vec2{at, -last}, {at, last}, {-last, at}, {last, at}})
            ends.push_back(view.toScreen(uv));
    drawScreenLines(device, ends, black);
}

void drawFaces(RenderDevice& device, const MappingProjection& view, const Object& object) {
    std::vector<Vec2> ends;
    for (const Face& face : object.faces)
        if (isSelected(face))
            for (const int k : {0, 1, 1, 2, 2, 0})
                ends.push_back(view.toScreen(object.corner(face, k).uv));
    drawScreenLines(device, ends, {});
}

// A line leaves out its last pixel.
void drawSelectedPoints(RenderDevice& device, const MappingProjection& view, const Object& object) {
    std::vector<Vec2> ends;
    for (const Vertex& vertex : object.vertices)
        if (vertex.selectMark)
            for (const Vec2 arm : {Vec2{-1, 0}, {2, 0}, {0, -1}, {0, 2}})
                ends.push_back(view.toScreen(vertex.uv) + arm);
    drawScreenLines(device, ends, blue);
}

void drawBox(RenderDevice& device, const std::array<Vec2, 4>& corners) {
    constexpr float handleSize = 4;
    for (int k = 0; k < 4; ++k) drawScreenLine(device, corners[k], corners[(k + 1) % 4], grey);
    for (const auto [x, y] : {corners[0], corners[2]})
        drawScreenQuadColored(
            device, {x - handleSize / 2, y - handleSize / 2, handleSize, handleSize}, yellow);
}

void cutTo(RenderDevice& device, const ScreenRect& rect, float margin) {
    setViewportRect(device, std::max(int(rect.x - margin), 0), std::max(int(rect.y - margin), 0),
                    std::min(int(rect.x + rect.width + margin), device.width),
                    std::min(int(rect.y + rect.height + margin), device.height));
}

} // namespace

void drawMappingWindow(RenderDevice& device) {
    const SceneObject* object = currentObject();
    if (!editor.mappingViewShown || !object) return;
    const ScreenRect square = mappingSquare();
    const MappingProjection view;
    drawOverlayWindow(device, mappingWindowLayout(), "Mapping Edition");
    drawTexture(device, square, shownTexture(*object));

    cutTo(device, square, 0);
    drawRepeats(device, view);
    drawFaces(device, view, *object);

    // Points on the edge of the square, as most are after a projection, keep their handles.
    cutTo(device, square, 5);
    drawSelectedPoints(device, view, *object);
    if (const auto box = shownMappingBox()) drawBox(device, *box);
    setViewportFull(device);
    setRenderMode(device, depthOn);
}

} // namespace korvane
