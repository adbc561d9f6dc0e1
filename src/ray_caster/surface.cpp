#include "ray_caster/surface.h"

#include <cmath>

#include "core/matrix_builders.h"
#include "core/point3.h"
#include "core/texture_directions.h"

namespace korvane {
namespace {

constexpr int plainWhite = -1;

// The rise over two texels that tilts a normal by 45 degrees.
constexpr float steepRise = 16, softSteepRise = 45;

const TextureSlot* findPicture(const std::array<TextureSlot, sceneTextureCount>& slots,
                               int number) {
    if (number < 0 || number >= sceneTextureCount) return nullptr;
    const TextureSlot& slot = slots[number];
    return slot.used && slot.width > 0 && slot.height > 0 && !slot.pixels.empty() ? &slot : nullptr;
}

struct TexelSpan {
    uint32_t first, next;
    float share; // of the next
};

TexelSpan texelsAt(float coordinate, uint32_t size) {
    constexpr float largestWhole = 1 << 30;
    float place = std::abs(coordinate) * float(size);
    if (!(place < largestWhole)) place = 0; // such a number has no digits left for the texel
    const uint32_t whole = uint32_t(place), wrapped = whole % size;
    const bool forwards = coordinate > 0;
    const uint32_t first = forwards ? wrapped : size - 1 - wrapped;
    const float part = place - float(whole);
    return {first, first + 1 == size ? 0 : first + 1, forwards ? part : 1 - part};
}

std::array<Vec2, 3> uvsOf(const PosedMesh& mesh, uint32_t face) {
    const auto uv = [&](int k) { return mesh.source->corner(mesh.source->faces[face], k).uv; };
    return {uv(0), uv(1), uv(2)};
}

// In double, where the smallest faces still have a direction.
Vec3 flatNormal(const TriangleCorners& corners) {
    const Point3 a = toPoint3(corners[0]);
    return toVec3(normalizePoint3(crossPoint3(toPoint3(corners[2]) - a, toPoint3(corners[1]) - a)));
}

int heightAt(const TextureSlot& map, uint32_t x, uint32_t y) {
    return map.pixels[size_t(y % map.height) * map.width + x % map.width];
}

int heightGradientX(const TextureSlot& map, uint32_t x, uint32_t y) {
    return heightAt(map, x + 1, y) - heightAt(map, x + map.width - 1, y);
}

int heightGradientY(const TextureSlot& map, uint32_t x, uint32_t y) {
    return heightAt(map, x, y + 1) - heightAt(map, x, y + map.height - 1);
}

const TextureSlot* findBumpMap(const Scene& scene, const HitSurface& surface) {
    return findPicture(scene.textureSlots, surface.texture)
               ? findPicture(scene.bumpMapSlots, surface.bump)
               : nullptr;
}

Vec3 tilted(const HitSurface& surface, int riseU, int riseV, float steep) {
    if (riseU == 0 && riseV == 0) return surface.normal;
    const PosedMesh& mesh = *surface.object.mesh;
    const auto face = uint32_t(&surface.face - mesh.source->faces.data());
    const TextureDirections ways = textureDirections(mesh.corners[face], uvsOf(mesh, face));
    return normalizeVec3(surface.normal * steep - ways.u * float(riseU) - ways.v * float(riseV));
}

} // namespace

HitSurface surfaceOfHit(const RayCastScene& scene, const SceneHit& hit) {
    const PosedObject& object = scene.objects[hit.object];
    const PosedMesh& mesh = *object.mesh;
    const Face& face = mesh.source->faces[hit.face];
    const TriangleCorners& corners = mesh.corners[hit.face];
    const CornerWeights weights =
        weightsInTriangle(corners, object.plant ? hit.point - object.plant->position : hit.point);

    Vec3 normal;
    if (const auto [a, b, c] = face.indices; !mesh.normals.empty())
        normal = normalizeVec3(
            mixCorners(weights, std::array{mesh.normals[a], mesh.normals[b], mesh.normals[c]}));
    if (!(dotVec3(normal, normal) > 0)) normal = flatNormal(corners);

    return {object,
            face,
            mixCorners(weights, uvsOf(mesh, hit.face)),
            object.isSeenFromBack ? -normal : normal,
            object.plant ? object.plant->texture : face.texture,
            object.plant ? object.plant->bump : face.texture};
}

TextureSample sampleTexture(const Scene& scene, int texture, Vec2 uv) {
    if (texture == plainWhite) return {{255, 255, 255}, 255};
    const TextureSlot* picture = findPicture(scene.textureSlots, texture);
    if (!picture) return {};
    const TexelSpan x = texelsAt(uv.x, picture->width), y = texelsAt(uv.y, picture->height);
    const auto mix = [](int a, int b, float share) { return int(float(a) + float(b - a) * share); };
    const auto channel = [&](int k) {
        const auto inRow = [&](size_t row) {
            const uint8_t* texels = &picture->pixels[row * picture->width * 4 + k];
            return mix(texels[x.first * 4], texels[x.next * 4], x.share);
        };
        return mix(inRow(y.first), inRow(y.next), y.share);
    };
    return {{channel(0), channel(1), channel(2)}, channel(3)};
}

int texelAlphaAtHit(const Scene& scene, const PosedObject& plantLevel, uint32_t face, Vec3 point) {
    if (plantLevel.plant->texture == plainWhite) return 255;
    const TextureSlot* picture = findPicture(scene.textureSlots, plantLevel.plant->texture);
    if (!picture) return 0;
    const PosedMesh& mesh = *plantLevel.mesh;
    const Vec2 uv = mixCorners(weightsInTriangle(mesh.corners[face], point), uvsOf(mesh, face));
    const size_t x = texelsAt(uv.x, picture->width).first,
                 y = texelsAt(uv.y, picture->height).first;
    return picture->pixels[(y * picture->width + x) * 4 + 3];
}

Vec3 bumpedNormal(const Scene& scene, const HitSurface& surface) {
    const TextureSlot* map = findBumpMap(scene, surface);
    if (!map) return surface.normal;
    const uint32_t x = texelsAt(surface.uv.x, map->width).first;
    const uint32_t y = texelsAt(surface.uv.y, map->height).first;
    return tilted(surface, heightGradientX(*map, x, y), heightGradientY(*map, x, y), steepRise);
}

Vec3 softlyBumpedNormal(const Scene& scene, const HitSurface& surface) {
    const TextureSlot* map = findBumpMap(scene, surface);
    if (!map) return surface.normal;
    const TexelSpan x = texelsAt(surface.uv.x, map->width), y = texelsAt(surface.uv.y, map->height);
    const auto meanOf = [&](auto gradient) {
        return (gradient(*map, x.first, y.first) + gradient(*map, x.next, y.first) +
                gradient(*map, x.first, y.next) + gradient(*map, x.next, y.next)) /
               4;
    };
    return tilted(surface, meanOf(heightGradientX), meanOf(heightGradientY), softSteepRise);
}

TracedColour sampleEnvironmentTexture(const RayCastScene& scene, const SceneHit& hit,
                                      const HitSurface& surface, Vec3 viewer) {
    if (!surface.object.mapsEnvironment || surface.face.texture2 == plainWhite) return {};
    const Vec3 middle = surface.object.placeInCell.value_or(hit.point);
    const Vec3 towards = normalizeVec3(2 * surface.normal - normalizeVec3(hit.point - viewer));
    const Vec3 seen = transformPointMatrix4(towards, buildViewMatrix4({}, viewer - middle, 0));
    const Vec2 uv = Vec2{0.5f, 0.5f} + Vec2{seen.x, seen.y} * 0.5f;
    return sampleTexture(*scene.scene, surface.face.texture2, uv).colour;
}

} // namespace korvane
