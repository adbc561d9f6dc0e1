#include "view/ground_grid.h"

#include <algorithm>

#include "render/primitives.h"
#include "render/render_modes.h"
#include "render/transforms.h"
#include "scene/editor_state.h"

namespace korvane {
namespace {

constexpr float halfSide = 256, cell = 16;

// The y axis points down.
float groundHeight(const Scene& scene) {
    float height = 0;
    if (editor.lightingDone == 0) // else another thread works on them
        for (const auto& object : scene.worldObjects)
            height = std::max(height, object->worldBox[3]);
    return height;
}

} // namespace

void drawGroundGrid(const Scene& scene) {
    if (!editor.gridVisible) return;
    RenderDevice& device = *scene.renderDevice;
    setWorldMatrix(device, {});
    setRenderMode(device, textureStage0Mode, 0);
    setRenderMode(device, cullingMode, 0);

    const float height = groundHeight(scene);
    setRenderMode(device, blendingMode, 18);
    setRenderMode(device, depthMode, 0);
    drawColoredQuad3D(device,
                      {{{-halfSide, height, -halfSide},
                        {halfSide, height, -halfSide},
                        {halfSide, height, halfSide},
                        {-halfSide, height, halfSide}}},
                      {0.3f, 0.3f, 0.3f});

    setRenderMode(device, blendingMode, 0);
    setRenderMode(device, depthMode, 1);
    for (float at = -halfSide; at <= halfSide; at += cell) {
        drawLine3D(device, {at, height, halfSide}, {at, height, -halfSide}, {0, 0, 0});
        drawLine3D(device, {halfSide, height, at}, {-halfSide, height, at}, {0, 0, 0});
    }
    setRenderMode(device, cullingMode, 5);
}

} // namespace korvane
