#include "lighting/vegetal_shadows.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <span>
#include <tuple>

#include "core/matrix_builders.h"
#include "core/object_kinds.h"
#include "lighting/cell_boxes.h"
#include "lighting/day_light.h"
#include "lighting/light_slots.h"
#include "lighting/planar_shadows.h"
#include "platform/parallel.h"
#include "render/software_rasterizer.h"
#include "render/textures.h"
#include "scene/vegetals.h"

namespace korvane {
namespace {

constexpr float smallPlant = 3;
constexpr float farthestShadow = 60; // beside the box of the receiver

int mapSideOf(const Vegetal& plant) { return plant.params.size <= smallPlant ? 32 : 64; }

int leafTextureOf(const Vegetal& plant) {
    const auto& textures = plant.params.textures;
    return textures[std::min(plant.full->levels.size(), textures.size()) - 1];
}

bool hasLeaves(const Vegetal& plant) {
    return plant.params.leafSize > 0 && plant.full && !plant.full->levels.empty() &&
           !plant.full->levels.back().faces.empty();
}

Bytes extractAlphaChannel(const TextureSlot& texture) {
    Bytes alpha(texture.pixels.size() / 4);
    for (size_t i = 0; i < alpha.size(); ++i) alpha[i] = texture.pixels[4 * i + 3];
    return alpha;
}

// The map shows the plant or its last level. Branches that have become objects throw shadows of
// their own.
int firstLevelInMap(const Scene& scene, const Vegetal& plant) {
    return scene.treeShadows ? firstOwnLevel(plant) : int(plant.full->levels.size()) - 1;
}

// As the sun sees them.
Bytes rasterizeVegetalShadowMap(const Scene& scene, const Vegetal& plant) {
    const std::vector<Object>& levels = plant.full->levels;
    const int depth = int(levels.size()) - 1, side = mapSideOf(plant);
    const Matrix4 toMap = toVegetalShadowMap(scene, plant);
    SoftRenderTarget target(side, side);
    target.depthMode = SoftDepthMode::always;
    Bytes alpha;
    if (const int slot = leafTextureOf(plant); slot >= 0 && slot < sceneTextureCount) {
        const TextureSlot& texture = scene.textureSlots[slot];
        alpha = extractAlphaChannel(texture);
        target.brushWidth = int(texture.width);
        target.brushHeight = int(texture.height);
    }
    for (int level = firstLevelInMap(scene, plant); level <= depth; ++level) {
        if (level >= firstLeafLevel(plant)) target.brush = alpha;
        for (const Face& face : levels[level].faces) {
            std::array<SoftVertex, 3> corners;
            for (int k = 0; k < 3; ++k) {
                const Vertex& vertex = levels[level].corner(face, k);
                const Vec3 p = transformPointMatrix4(vertex.localPosition, toMap) * float(side);
                corners[k] = {p.x, p.y, 1, vertex.uv.x, vertex.uv.y};
            }
            rasterizeTriangleLightmap(target, corners);
        }
    }
    Bytes map(target.texels.size());
    std::ranges::transform(target.texels, map.begin(),
                           [](const auto& texel) { return uint8_t(texel.colour); });
    return map;
}

void drawShadowMaps(Scene& scene) {
    // Equal plants share one.
    std::map<std::tuple<const VegetalGeometry*, int, int, bool>, Bytes> maps;
    for (int i = 0; i < int(scene.vegetals.size()); ++i) {
        Vegetal& plant = scene.vegetals[i];
        plant.shadowMap.clear();
        plant.shadowMapSize = 0;
        if (!hasLeaves(plant)) continue;
        const int side = plant.shadowMapSize = mapSideOf(plant);
        const auto [known, isNew] =
            maps.try_emplace({plant.full.get(), leafTextureOf(plant), side, plant.leavesOnly});
        if (isNew) known->second = rasterizeVegetalShadowMap(scene, plant);
        plant.shadowMap = known->second;
        if (!scene.renderDevice->d3dDevice) continue;
        Bytes pixels;
        for (const uint8_t coverage : plant.shadowMap)
            pixels.insert(pixels.end(), {255, 255, 255, coverage});
        createTextureFromPixels(*scene.renderDevice, alphaTexture, textureSlots::vegetalShadows + i,
                                side, side, {pixels, side, side});
    }
}

// In bands of its height, each as near to the sun as the plant is there: what stands before a plant
// is not in its shadow.
PlanarCaster casterOf(const Scene& scene, int number) {
    constexpr int bands = 8;
    constexpr float farAway = 10000; // from there the light arrives parallel
    const Vegetal& plant = scene.vegetals[number];
    PlanarCaster caster{plant.position - normalizeVec3(scene.dayLightDirection) * farAway,
                        {},
                        textureSlots::vegetalShadows + number};
    if (plant.shadowMapSize == 0) return caster;

    const Matrix4 toMap = toVegetalShadowMap(scene, plant);
    std::array<float, bands> depths;
    depths.fill(HUGE_VALF);
    for (const Object& level : std::span(plant.full->levels).subspan(firstLevelInMap(scene, plant)))
        for (const Face& face : level.faces) {
            std::array<Vec3, 3> p;
            for (int k = 0; k < 3; ++k)
                p[k] = transformPointMatrix4(level.corner(face, k).localPosition, toMap);
            const auto bandOf = [](float y) { return std::clamp(int(y * bands), 0, bands - 1); };
            const int last = bandOf(std::max({p[0].y, p[1].y, p[2].y}));
            for (int band = bandOf(std::min({p[0].y, p[1].y, p[2].y})); band <= last; ++band)
                depths[band] = std::min({depths[band], p[0].z, p[1].z, p[2].z});
        }

    // Half a texel within the edge, beyond which the texture begins anew.
    const double edge = 0.5 / plant.shadowMapSize, far = 1 - edge;
    const Matrix4 fromMap = inverseMatrix4(toMap).value_or(Matrix4{});
    for (int band = 0; band < bands; ++band) {
        if (depths[band] == HUGE_VALF) continue;
        const double top = std::max(edge, double(band) / bands);
        const double low = std::min(far, double(band + 1) / bands);
        CsgPolygon& polygon = caster.polygons.emplace_back();
        for (const auto& [u, v] : {std::pair{edge, top}, {far, top}, {far, low}, {edge, low}}) {
            const Vec3 p = transformPointMatrix4({float(u), float(v), depths[band]}, fromMap);
            polygon.push_back({toPoint3(plant.position + p), u, v});
        }
    }
    return caster;
}

} // namespace

void computeVegetalShadows(Scene& scene) {
    for (int i = 0; i < maxSceneVegetals; ++i)
        releaseTextureSlot(scene.renderDevice->textureTable, textureSlots::vegetalShadows + i);
    for (const auto& object : scene.worldObjects) object->litBuffers.vegetalShadow = nullptr;
    if (scene.vegetals.empty()) return;
    drawShadowMaps(scene);
    if (rgbOf(scene.dayLightColor) == Vec3{}) return; // at night they would only dim the lamps

    const Vec3 colour = hasDayShadedTextures(scene) ? Vec3{1, 1, 1} : rgbOf(scene.ambientColor) * 2;
    std::vector<PlanarCaster> all(scene.vegetals.size());
    parallelFor(all.size(), [&](size_t i) { all[i] = casterOf(scene, int(i)); });
    parallelFor(scene.worldObjects.size(), [&](size_t number) {
        SceneObject& object = *scene.worldObjects[number];
        if (!object.part || object.attribute != kindExterior || object.name == "UNDERWATER") return;
        const Box around = worldBoxOf(object).grown(farthestShadow);
        std::vector<PlanarCaster> casters;
        for (size_t i = 0; i < all.size(); ++i)
            if (!all[i].polygons.empty() && isOverFootprint(scene.vegetals[i].position, around))
                casters.push_back(all[i]);
        object.litBuffers.vegetalShadow =
            buildPlanarOverlay(object, casters, OverlayKind::shadow, colour);
    });
}

} // namespace korvane
