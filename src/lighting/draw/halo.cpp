#include "lighting/draw/halo.h"

#include "render/primitives.h"
#include "render/screen_projection.h"
#include "render/textures.h"

namespace korvane {

std::optional<Halo> drawHalo(RenderDevice& device, Vec3 place, float radius, float nearer) {
    const ScreenProjection toScreen(device);
    const Matrix4& view = device.viewMatrix;
    const Vec3 ahead{view(0, 2), view(1, 2), view(2, 2)};
    const auto at = toScreen(place), front = toScreen(place - ahead * nearer);
    if (!at || !front) return {};
    const float size = radius / at->distance;
    const int before = device.stage0Texture;
    setTextureStage0(device, textureSlots::halo);
    drawScreenQuadUV(device, front->depth, {at->x - size, at->y - size, 2 * size, 2 * size}, {});
    setTextureStage0(device, before);
    return Halo{{at->x, at->y}, size};
}

} // namespace korvane
