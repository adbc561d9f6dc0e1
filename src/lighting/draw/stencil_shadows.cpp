#include "lighting/draw/stencil_shadows.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "core/object_kinds.h"
#include "lighting/cell_boxes.h"
#include "lighting/draw/added_objects.h"
#include "lighting/draw/mirrors.h"
#include "lighting/render_data.h"
#include "render/frame.h"
#include "render/render_modes.h"
#include "render/render_targets.h"
#include "render/screen_projection.h"
#include "render/transforms.h"

namespace korvane {
namespace {

constexpr float sunDistance = 50, farthestSunShadow = 100;

bool hasLight(const ContainerPart& part, int slot) { return (part.layer >> slot & 1) != 0; }

// The entries of a face lie at one place of consecutive pages. Page 0 is the ambient light.
int pageWithoutLight(const ContainerPart& part, int slot) {
    if (part.lightmapTexture == 0 || !hasLight(part, slot)) return part.lightmapTexture;
    return part.layer == 1 << slot ? 0 : part.lightmapTexture - (1 << slot);
}

int lightOfShadows(const SceneObject& cell) { return cell.lightIndices[slotOfMovingShadows(cell)]; }

// The last of the first three lights of its cell that is nearer than the first.
int chooseShadowLight(const SceneImage& image, const PlacedObject& placed) {
    if (placed.sunLit || placed.cell == noCell) return dayLight;
    const SceneObject& cell = *image.cells[placed.cell].object;
    const auto distanceTo = [&](int light) {
        constexpr float nowhere = 1e7f;
        if (light < 0 || light >= image.device.lightCount) return nowhere;
        return lengthVec3(placed.position - image.device.renderLights[light].position);
    };
    const int first = lightOfShadows(cell);
    int best = first;
    for (const int light : std::span(cell.lightIndices).first(layeredSlotCount))
        if (distanceTo(light) < distanceTo(first)) best = light;
    return best < image.device.lightCount ? best : noLight;
}

Box boxAround(Vec3 centre, float radius) { return Box{centre, centre}.grown(radius); }

// The round cone behind a caster.
struct Shadow {
    Vec3 position, way; // way: from the light
    float radius, distance, length;

    explicit Shadow(const ShadowCaster& caster, float volumeLength = 0)
        : position(caster.position), way(normalizeVec3(position - caster.light)),
          radius(caster.radius), distance(lengthVec3(position - caster.light)),
          length(volumeLength) {}

    bool isWide() const { return distance <= 2 * radius; }

    // No corner of the volume lies outside.
    Box box() const {
        if (isWide()) return boxAround(position, radius + length);
        // Seen from the light, a corner lies less than this beside the middle.
        const float spread = 1.1f * radius / distance;
        const Box end = boxAround(position + way * length, radius + length * spread);
        Box box = boxAround(position, radius);
        box.include(end.low);
        box.include(end.high);
        return box;
    }

    bool reaches(const Box& box) const {
        const Vec3 offset = centreOf(box) - position;
        const float size = lengthVec3(box.high - box.low) / 2, ahead = dotVec3(offset, way);
        if (isWide()) return true;
        const float besides = lengthVec3(offset - way * ahead);
        return ahead > -size - radius && ahead < length + size &&
               besides < size + 1.2f * radius * (1 + std::max(ahead + size, 0.0f) / distance);
    }
};

// As far as something lies that it could fall on: `receivers`, no farther than `reach` from the
// light. A volume ends flat, and so in its middle sooner than at its edges.
float lengthOfVolume(const Shadow& shadow, const Box& receivers, float reach) {
    constexpr float flattest = 0.1f;
    const float sine = std::min(shadow.radius / std::max(shadow.distance, 1e-6f), 1.0f);
    const float cosine = std::max(std::sqrt(1 - sine * sine), flattest);
    const float size = 1.1f * shadow.radius; // so that it ends behind a floor, not in it
    float length = std::min(reach / cosine - shadow.distance + size, longestShadow);
    for (int axis = 0; axis < 3; ++axis) {
        const float way = std::abs(shadow.way[axis]);
        // Of all rays in the cone, the one that takes longest to leave the box on this side.
        const float slowest = way * cosine - std::sqrt(std::max(1 - way * way, 0.0f)) * sine;
        const float room = shadow.way[axis] > 0 ? receivers.high[axis] - shadow.position[axis]
                                                : shadow.position[axis] - receivers.low[axis];
        if (slowest > 0)
            length = std::min(length, ((shadow.distance + size) * (1 - cosine) +
                                       std::max(room + size, 0.0f) / slowest) /
                                          cosine);
    }
    return std::max(length, 0.0f);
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
    std::vector<int> cells; // in view
    std::vector<const PlacedObject*> objects;
    std::vector<Box> receivers; // both, also out of view
};

void drawShadowsOfLight(const SceneImage& image, int light, LightGroup& group) {
    RenderDevice& device = image.device;
    const Scene& scene = image.scene;
    if (group.objects.empty()) return;
    Box all = group.receivers[0];
    for (const Box& box : group.receivers) all.include(box.low), all.include(box.high);
    float reach = light == dayLight ? HUGE_VALF : scene.lightRadius;
    if (light != dayLight) // on added objects lamps shine farther
        for (const PlacedObject* placed : group.objects)
            reach =
                std::max(reach, placed->radius + lengthVec3(placed->position -
                                                            device.renderLights[light].position));

    std::vector<Shadow> shadows;
    std::vector<Box> volumes;
    for (const PlacedObject* caster : group.objects) {
        const SceneObject& object = *caster->object;
        if (!caster->castsShadow || !object.litBuffers.shadow) continue;
        if (light == dayLight && lengthVec3(caster->position - image.eye) >= farthestSunShadow)
            continue;
        const int source =
            light == dayLight ? placeSunLight(scene, caster->position, sunDistance) : light;
        Shadow shadow({caster->position, caster->radius, device.renderLights[source].position});
        shadow.length = lengthOfVolume(shadow, all, reach);
        const Box box = shadow.box();
        if (!isWorldObjectBoxVisible(image.frustum, box)) continue;
        drawShadowVolume(device, *object.litBuffers.shadow, caster->placement, source,
                         shadow.length);
        shadows.push_back(shadow);
        volumes.push_back(box);
    }
    if (shadows.empty()) return;

    const auto isReached = [&](const Box& box) {
        return std::ranges::any_of(shadows, [&](const Shadow& each) { return each.reaches(box); });
    };
    std::erase_if(group.cells,
                  [&](int cell) { return !isReached(worldBoxOf(*image.cells[cell].object)); });
    redrawCellsInShadow(image, group.cells);

    beginShadowedRedraw(device);
    setRenderMode(device, partsOpaque);
    for (const PlacedObject* placed : group.objects) {
        const bool tookLight = placed->sunLit || light != dayLight;
        if (tookLight && placed->object->attribute != kindGlass && image.isInView(*placed) &&
            isReached(boxAround(placed->position, placed->radius)))
            drawAddedObject(image, *placed, light);
    }
    setBaseState(image);
    clearStencilAround(device, volumes);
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
    for (const int number : cells) {
        const PlacedCell& cell = image.cells[number];
        if (!cell.isInView || !cell.object->litBuffers.render) continue;
        setRenderMode(device, hasMirror(*cell.object) ? partsAll : partsOpaque);
        // What is drawn here is not drawn again.
        if (VertexBufferContainer* const withRest = cell.object->litBuffers.inMovingShadow.get())
            drawWorldObject(image, cell, {}, withRest);
        const int slot = slotOfMovingShadows(*cell.object);
        device.partTextureSelectors[lightPage] = [slot](const ContainerPart& part) {
            return pageWithoutLight(part, slot);
        };
        device.partFilter = [slot](const ContainerPart& part) { return hasLight(part, slot); };
        drawWorldObject(image, cell);
        device.partFilter = nullptr;
        device.partTextureSelectors[lightPage] = nullptr;
    }
    setBaseState(image);
}

void drawShadowOnCells(const SceneImage& image, int light, const ShadowCaster& caster,
                       const std::function<void()>& drawVolume) {
    if (!image.device.hasStencil || image.drawingReflection) return;
    const Shadow shadow(caster, longestShadow);
    std::vector<int> receivers;
    for (int i = 0; i < int(image.cells.size()); ++i) {
        const PlacedCell& cell = image.cells[i];
        if (cell.isInView && lightOfShadows(*cell.object) == light &&
            shadow.reaches(worldBoxOf(*cell.object)))
            receivers.push_back(i);
    }
    if (receivers.empty()) return;
    drawVolume();
    redrawCellsInShadow(image, receivers);
    clearStencil(image.device);
}

void drawStencilShadows(const SceneImage& image) {
    if (!image.device.hasStencil) return;
    std::map<int, LightGroup> groups;
    if (image.cells.empty()) groups[dayLight];
    for (int i = 0; i < int(image.cells.size()); ++i) {
        const int light = lightOfShadows(*image.cells[i].object);
        if (light == noLight || !image.cells[i].isShown) continue;
        // With none of its cells in view, a light still throws shadows on added objects.
        LightGroup& group = groups[light];
        if (image.cells[i].isInView) group.cells.push_back(i);
        group.receivers.push_back(worldBoxOf(*image.cells[i].object));
    }
    for (const PlacedObject& placed : image.added)
        if (const auto group = groups.find(chooseShadowLight(image, placed));
            group != groups.end()) {
            group->second.objects.push_back(&placed);
            group->second.receivers.push_back(boxAround(placed.position, placed.radius));
        }
    for (auto& [light, group] : groups) drawShadowsOfLight(image, light, group);
}

} // namespace korvane
