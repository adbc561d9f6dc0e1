#include "view/ground_grid.h"

#include <algorithm>

#include "editor/editor_state.h"
#include "render/primitives.h"
#include "render/render_modes.h"
#include "render/transforms.h"

namespace korvane {
namespace {

constexpr float halfSide = 256, cell = 16;

// The y axis points down.
float groundHeight(const Scene& scene) {
    float height = 0;
    if (editor.lightingDone == lightingIdle) // else another thread works on them
        for (const auto& object : scene.worldObjects)
            height = std::max(height, object->worldBox[3]);
    return height;
}

// Where cells get as low as a few pixels their lines fade, or the horizon would be black.
Colour lineColour(const RenderDevice& device, Vec3 at) {
    constexpr float darkest = 0.4f, fullHeight = 16;
    const Vec3 way = at - editor.cameraEye;
    const float cellHeight = device.focalLength * cell * std::abs(way.y) / dotVec3(way, way);
    const float light = 1 - (1 - darkest) * std::min(cellHeight / fullHeight, 1.0f);
    return {light, light, light};
}

} // namespace

void drawGroundGrid(const Scene& scene) {
    if (!editor.gridVisible) return;
    RenderDevice& device = *scene.renderDevice;
    setWorldMatrix(device, {});
    setRenderMode(device, stageUntextured);
    setRenderMode(device, cullNone);

    const float height = groundHeight(scene);
    setRenderMode(device, blendAdditive);
    setRenderMode(device, depthOff);
    drawColoredQuad3D(device,
                      {{{-halfSide, height, -halfSide},
                        {halfSide, height, -halfSide},
                        {halfSide, height, halfSide},
                        {-halfSide, height, halfSide}}},
                      {0.3f, 0.3f, 0.3f});

    setRenderMode(device, blendDarken);
    const auto drawPiece = [&](Vec3 from, Vec3 to) {
        constexpr float unseen = 0.97f;
        const Colour colour = lineColour(device, (from + to) / 2);
        if (colour.red < unseen) drawLine3D(device, from, to, colour);
    };
    for (float at = -halfSide; at <= halfSide; at += cell)
        for (float along = -halfSide; along < halfSide; along += cell) {
            drawPiece({at, height, along}, {at, height, along + cell});
            drawPiece({along, height, at}, {along + cell, height, at});
        }
    setRenderMode(device, blendOff);
    setRenderMode(device, depthOn);
    setRenderMode(device, cullCounterClockwise);
}

} // namespace korvane
