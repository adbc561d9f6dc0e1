#include "lighting/vegetal_shadows.h"

#include <algorithm>
#include <map>
#include <optional>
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
    return plant.params.leafSize > 0 && plant.full && !plant.full->levels.empty();
}

Bytes extractAlphaChannel(const TextureSlot& texture) {
    Bytes alpha(texture.pixels.size() / 4);
    for (size_t i = 0; i < alpha.size(); ++i) alpha[i] = texture.pixels[4 * i + 3];
    return alpha;
}

// The whole plant as the sun sees it, or its leaves from above. Empty for one without extent.
Bytes rasterizeVegetalShadowMap(const Scene& scene, const Vegetal& plant) {
    const bool isWholePlant = scene.treeShadows;
    const std::vector<Object>& levels = plant.full->levels;
    const int depth = int(levels.size()) - 1, first = isWholePlant ? 0 : depth;
    const Matrix4 view = buildViewMatrix4({}, scene.dayLightDirection, 0);
    const auto seen = [&](const Vertex& vertex) {
        const Vec3 p = vertex.localPosition;
        return isWholePlant ? transformPointMatrix4(p, view) : Vec3{p.x, p.z, p.y};
    };
    std::optional<Box> box;
    for (int level = first; level <= depth; ++level) {
        for (const Vertex& vertex : levels[level].vertices) {
            if (!box) box = {seen(vertex), seen(vertex)};
            box->include(seen(vertex));
        }
    }
    if (!box || !(box->high.x > box->low.x && box->high.y > box->low.y)) return {};

    const int side = mapSideOf(plant);
    const auto texelOf = [&](const Vertex& vertex) {
        const Vec3 p = seen(vertex) - box->low, size = box->high - box->low;
        return Vec2{p.x / size.x, p.y / size.y} * float(side);
    };
    // The foot of the trunk comes to the middle of the lower edge.
    float shift = 0;
    if (const auto& trunk = levels[0].vertices; isWholePlant && !trunk.empty()) {
        const auto isHigher = [&](const Vertex& a, const Vertex& b) {
            return texelOf(a).y < texelOf(b).y;
        };
        shift =
            texelOf(*std::max_element(trunk.begin(), trunk.end(), isHigher)).x - float(side / 2);
    }

    SoftRenderTarget target(side, side);
    target.depthMode = SoftDepthMode::always;
    Bytes alpha;
    if (const int slot = leafTextureOf(plant); slot >= 0 && slot < sceneTextureCount) {
        const TextureSlot& texture = scene.textureSlots[slot];
        alpha = extractAlphaChannel(texture);
        target.brushWidth = int(texture.width);
        target.brushHeight = int(texture.height);
    }
    for (int level = first; level <= depth; ++level) {
        if (level == depth || level >= plant.params.leafLevel) target.brush = alpha;
        for (const Face& face : levels[level].faces) {
            std::array<SoftVertex, 3> corners;
            for (int k = 0; k < 3; ++k) {
                const Vertex& vertex = levels[level].corner(face, k);
                const Vec2 texel = texelOf(vertex);
                corners[k] = {texel.x - shift, texel.y, 1, vertex.uv.x, vertex.uv.y};
            }
            rasterizeTriangleLightmap(target, corners);
        }
    }

    // The columns of the whole plant's map follow one another upwards.
    Bytes map(target.texels.size());
    for (int row = 0; row < side; ++row)
        for (int column = 0; column < side; ++column)
            map[isWholePlant ? column * side + side - 1 - row : row * side + column] =
                uint8_t(target.texels[row * side + column].colour);
    return map;
}

void drawShadowMaps(Scene& scene) {
    std::map<std::tuple<const VegetalGeometry*, int, int>, Bytes> maps; // equal plants share one
    for (int i = 0; i < int(scene.vegetals.size()); ++i) {
        Vegetal& plant = scene.vegetals[i];
        plant.shadowMap.clear();
        if (hasLeaves(plant)) {
            const auto [known, isNew] =
                maps.try_emplace({plant.full.get(), leafTextureOf(plant), mapSideOf(plant)});
            if (isNew) known->second = rasterizeVegetalShadowMap(scene, plant);
            plant.shadowMap = known->second;
        }
        const int side = plant.shadowMapSize = plant.shadowMap.empty() ? 0 : mapSideOf(plant);
        if (side == 0 || !scene.renderDevice->d3dDevice) continue;
        Bytes pixels;
        for (const uint8_t coverage : plant.shadowMap)
            pixels.insert(pixels.end(), {255, 255, 255, coverage});
        createTextureFromPixels(*scene.renderDevice, alphaTexture, textureSlots::vegetalShadows + i,
                                side, side, {pixels, side, side});
    }
}

PlanarCaster casterOf(const Scene& scene, int number) {
    const VegetalShadowQuad quad = findVegetalShadowQuad(scene, scene.vegetals[number]);
    // Half a texel within the edge, beyond which the texture begins anew.
    const double edge = 0.5 / scene.vegetals[number].shadowMapSize, far = 1 - edge;
    CsgPolygon polygon;
    for (const auto& [u, v] : {std::pair{edge, edge}, {far, edge}, {far, far}, {edge, far}})
        polygon.push_back(
            {toPoint3(quad.corner) + toPoint3(quad.alongU) * u + toPoint3(quad.alongV) * v, u, v});
    return {quad.light, {std::move(polygon)}, textureSlots::vegetalShadows + number};
}

} // namespace

void computeVegetalShadows(Scene& scene) {
    for (int i = 0; i < maxSceneVegetals; ++i)
        releaseTextureSlot(scene.renderDevice->textureTable, textureSlots::vegetalShadows + i);
    for (const auto& object : scene.worldObjects) object->litBuffers.vegetalShadow = nullptr;
    if (scene.vegetals.empty()) return;
    drawShadowMaps(scene);

    const Vec3 colour = hasDayShadedTextures(scene) ? Vec3{1, 1, 1} : rgbOf(scene.ambientColor) * 2;
    parallelFor(scene.worldObjects.size(), [&](size_t number) {
        SceneObject& object = *scene.worldObjects[number];
        if (!object.part || object.attribute != kindExterior || object.name == "UNDERWATER") return;
        const Box around = worldBoxOf(object).grown(farthestShadow);
        std::vector<PlanarCaster> casters;
        for (int i = 0; i < int(scene.vegetals.size()); ++i)
            if (scene.vegetals[i].shadowMapSize > 0 &&
                isOverFootprint(scene.vegetals[i].position, around))
                casters.push_back(casterOf(scene, i));
        object.litBuffers.vegetalShadow =
            buildPlanarOverlay(*scene.renderDevice, object, casters, OverlayKind::shadow, colour);
    });
}

} // namespace korvane
