#include "lighting/draw/stencil_shadows.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "core/object_kinds.h"
#include "lighting/cell_boxes.h"
#include "lighting/draw/added_objects.h"
#include "lighting/draw/mirrors.h"
#include "render/frame.h"
#include "render/render_modes.h"
#include "render/render_targets.h"
#include "render/screen_projection.h"
#include "render/transforms.h"

namespace korvane {
namespace {

constexpr float shadowExtrusion = 4;
constexpr float sunDistance = 50, farthestSunShadow = 100;

bool hasFirstLight(const ContainerPart& part) { return part.layer % 2 == 1; }

// The entries of a face lie at one place of consecutive pages. Page 0 is the ambient light.
int remapLitLayerTexture(const ContainerPart& part) {
    if (part.lightmapTexture == 0 || !hasFirstLight(part)) return part.lightmapTexture;
    return part.layer == 1 ? 0 : part.lightmapTexture - 1;
}

// The last of the first three lights of its cell that is nearer than the first.
int chooseShadowLight(const SceneImage& image, const PlacedObject& placed) {
    if (placed.sunLit || placed.cell == noCell) return dayLight;
    const auto& slots = image.cells[placed.cell].object->lightIndices;
    const auto distanceTo = [&](int light) {
        constexpr float nowhere = 1e7f;
        if (light < 0 || light >= image.device.lightCount) return nowhere;
        return lengthVec3(placed.position - image.device.renderLights[light].position);
    };
    int best = slots[0];
    for (int k = 1; k < layeredSlotCount; ++k)
        if (distanceTo(slots[k]) < distanceTo(slots[0])) best = slots[k];
    return best < image.device.lightCount ? best : noLight;
}

Box boxAround(Vec3 centre, float radius) { return Box{centre, centre}.grown(radius); }

// No corner of its volume lies outside.
Box shadowBox(const PlacedObject& caster, Vec3 light) {
    const Vec3 way = caster.position - light;
    const float distance = lengthVec3(way);
    if (distance <= 2 * caster.radius)
        return boxAround(caster.position, caster.radius + shadowExtrusion);
    // Seen from the light, a corner lies less than this beside the middle.
    const float spread = 1.1f * caster.radius / distance;
    const Box end = boxAround(caster.position + way * (shadowExtrusion / distance),
                              caster.radius + shadowExtrusion * spread);
    Box box = boxAround(caster.position, caster.radius);
    box.include(end.low);
    box.include(end.high);
    return box;
}

// With many lights, clearing the whole stencil after each takes longer than all else.
void clearStencilAround(RenderDevice& device, std::span<const Box> boxes) {
    const ScreenProjection toScreen(device);
    const ScreenRect whole = wholeTarget(device);
    Vec2 low{whole.width, whole.height}, high;
    for (const Box& box : boxes) {
        for (int corner = 0; corner < 8; ++corner) {
            const auto at =
                toScreen({(corner & 1 ? box.high : box.low).x, (corner & 2 ? box.high : box.low).y,
                          (corner & 4 ? box.high : box.low).z});
            if (!at || at->distance < 2 * device.nearPlane) return clearStencil(device);
            low = {std::min(low.x, std::max(at->x, 0.0f)), std::min(low.y, std::max(at->y, 0.0f))};
            high = {std::max(high.x, std::min(at->x, whole.width)),
                    std::max(high.y, std::min(at->y, whole.height))};
        }
    }
    constexpr int rim = 3; // pixels
    const DeviceViewport viewport = device.d3dDevice->viewport();
    setViewportRect(device, std::max(int(low.x) - rim, 0), std::max(int(low.y) - rim, 0),
                    int(high.x) + rim, int(high.y) + rim);
    clearStencil(device);
    applyViewport(device, viewport);
}

void beginShadowedRedraw(RenderDevice& device) {
    setRenderMode(device, passStencilTested);
    setRenderMode(device, stencilWhereNotZero);
    setRenderMode(device, slopeDepthBias(2));
}

struct LightGroup {
    std::vector<int> cells;
    std::vector<const PlacedObject*> objects;
};

void drawShadowsOfLight(const SceneImage& image, int light, LightGroup& group) {
    RenderDevice& device = image.device;
    std::vector<Box> shadows;
    for (const PlacedObject* caster : group.objects) {
        const SceneObject& object = *caster->object;
        if (!caster->castsShadow || !object.litBuffers.shadow) continue;
        if (light == dayLight && lengthVec3(caster->position - image.eye) >= farthestSunShadow)
            continue;
        const int source =
            light == dayLight ? placeSunLight(image.scene, caster->position, sunDistance) : light;
        const Box box = shadowBox(*caster, device.renderLights[source].position);
        if (!isWorldObjectBoxVisible(image.frustum, box)) continue;
        drawShadowVolume(device, *object.litBuffers.shadow, caster->placement, source,
                         shadowExtrusion);
        shadows.push_back(box);
    }
    if (shadows.empty()) return;

    const auto isReached = [&](const Box& box) {
        return std::ranges::any_of(shadows, [&](const Box& each) { return each.touches(box); });
    };
    std::erase_if(group.cells,
                  [&](int cell) { return !isReached(worldBoxOf(*image.cells[cell].object)); });
    redrawCellsInShadow(image, group.cells);

    beginShadowedRedraw(device);
    for (const PlacedObject* placed : group.objects) {
        const bool tookLight = placed->sunLit || light != dayLight;
        if (tookLight && placed->object->attribute != kindGlass && image.isInView(*placed) &&
            isReached(boxAround(placed->position, placed->radius)))
            drawAddedObject(image, *placed, light);
    }
    setBaseState(image);
    clearStencilAround(device, shadows);
}

} // namespace

void drawShadowVolume(RenderDevice& device, VertexBufferContainer& volume, const Matrix4& placement,
                      int light, float length) {
    if (!device.hasStencil) return;
    setRenderMode(device, volumesBefore);
    setRenderMode(device, volumesKeepBehindEye);
    volume.lightIndex = light;
    volume.shadowLength = length;
    setWorldMatrix(device, placement);
    drawContainer(device, &volume);
}

void redrawCellsInShadow(const SceneImage& image, std::span<const int> cells) {
    RenderDevice& device = image.device;
    if (!device.hasStencil) return;
    beginShadowedRedraw(device);
    setRenderMode(device, slopeDepthBias(0)); // the same vertices lie at the same depth
    device.partTextureSelectors[lightPage] = remapLitLayerTexture;
    device.partFilter = hasFirstLight;
    for (const int number : cells) {
        const PlacedCell& cell = image.cells[number];
        if (!cell.isInView || !cell.object->litBuffers.render) continue;
        setRenderMode(device, hasMirror(*cell.object) ? partsAll : partsOpaque);
        drawWorldObject(image, cell);
    }
    device.partFilter = nullptr;
    device.partTextureSelectors[lightPage] = nullptr;
    setBaseState(image);
}

void drawStencilShadows(const SceneImage& image) {
    if (!image.device.hasStencil) return;
    std::map<int, LightGroup> groups;
    if (image.cells.empty()) groups[dayLight];
    for (int i = 0; i < int(image.cells.size()); ++i) {
        const int light = image.cells[i].object->lightIndices[0];
        if (light == noLight || !image.cells[i].isShown) continue;
        // With none of its cells in view, a light still throws shadows on added objects.
        LightGroup& group = groups[light];
        if (image.cells[i].isInView) group.cells.push_back(i);
    }
    for (const PlacedObject& placed : image.added)
        if (const auto group = groups.find(chooseShadowLight(image, placed)); group != groups.end())
            group->second.objects.push_back(&placed);
    for (auto& [light, group] : groups) drawShadowsOfLight(image, light, group);
}

} // namespace korvane
