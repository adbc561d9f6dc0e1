#include "script_api/scattering.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "core/box.h"
#include "core/object_geometry.h"
#include "lighting/cell_boxes.h"
#include "lighting/day_light.h"
#include "platform/random.h"
#include "script_api/face_probe.h"

namespace korvane {
namespace {

struct Cover {
    const Object& object;
    Box box;
    FaceProbe probe;
};

// What may stand on the ground.
std::vector<Cover> findCovers(const Scene& scene, const Object& ground, const Box& groundBox) {
    std::vector<Cover> covers;
    for (const auto& object : scene.worldObjects)
        if (const Box box = presentBoxOf(*object);
            object.get() != &ground && !object->faces.empty() && box.touches(groundBox.grown(2)))
            covers.push_back({*object, box, FaceProbe(*object)});
    return covers;
}

bool isPointCoveredByOtherObject(const std::vector<Cover>& covers, Vec3 point, int groundTexture) {
    constexpr Vec3 reach{0, 2, 0};
    return std::ranges::any_of(covers, [&](const Cover& cover) {
        if (!isOverFootprint(point, cover.box)) return false;
        const auto hit = cover.probe.firstHit(point - reach, point + reach);
        return hit && hit->point.y < point.y &&
               cover.object.faces[hit->face].texture != groundTexture;
    });
}

Vec3 randomPointOn(const TriangleCorners& corners) {
    const auto draw = [] { return float(nextRandom() % 80 + 10) / 100; };
    const float s = draw(), t = draw(), w = draw();
    const auto& [a, b, c] = corners;
    return w * (s * b + (1 - s) * a) + (1 - w) * (t * c + (1 - t) * a);
}

std::optional<Vec3> findFreePoint(const TriangleCorners& corners, const std::vector<Cover>& covers,
                                  int groundTexture) {
    constexpr int mostRedraws = 5;
    Vec3 point = randomPointOn(corners);
    for (int redraws = 0; redraws < mostRedraws; ++redraws) {
        if (!isPointCoveredByOtherObject(covers, point, groundTexture)) return point;
        point = randomPointOn(corners);
    }
    return std::nullopt;
}

} // namespace

ParticleEmitter growGrass(Scene& scene, const SceneObject& ground, int groundTexture,
                          int bladeTexture, size_t room) {
    constexpr double bladesOfArea = 200.0 / 4096; // on each face, whatever its own size
    constexpr float shade = 0.15f;
    const size_t matching = std::ranges::count(ground.faces, groundTexture, &Face::texture);
    const Box box = presentBoxOf(ground);
    const double wanted = double(box.high.x - box.low.x) * (box.high.z - box.low.z) * bladesOfArea;
    if (matching == 0 || !(wanted >= 1)) return {};
    const size_t perFace = size_t(std::min(wanted, double(room / matching)));

    ParticleEmitter emitter{.capacity = perFace * matching};
    emitter.particles.reserve(emitter.capacity);
    const std::vector<Cover> covers = findCovers(scene, ground, box);
    const Matrix4 placement = currentPlacement(ground).positions;
    const Vec3 dayLight{scene.dayLightColor[0], scene.dayLightColor[1], scene.dayLightColor[2]};
    for (const Face& face : ground.faces) {
        if (face.texture != groundTexture) continue;
        const auto corner = [&](int k) {
            return transformPointMatrix4(ground.corner(face, k).localPosition, placement);
        };
        const TriangleCorners corners{corner(0), corner(1), corner(2)};
        for (size_t i = 0; i < perFace; ++i) {
            const auto point = findFreePoint(corners, covers, groundTexture);
            if (!point) break;
            const bool isLit = !scene.lightingComputed || isPointLit(scene, *point);
            addImpostorParticle(emitter, *point, isLit ? dayLight : dayLight * shade, bladeTexture);
        }
    }
    return emitter;
}

ParticleEmitter spreadClouds(const PixelImage& map, int texture, float dimension, float height,
                             size_t room) {
    constexpr size_t clouds = 4096;
    constexpr int mostDraws = 4'000'000, darkest = 231;
    constexpr float size = 35;
    ParticleEmitter emitter{.drawGroup = 1, .capacity = std::min(clouds, room)};
    if (!map.hasPixels()) return emitter;
    const auto draw = [] { return float(nextRandom() % 10000) / 10000; };
    for (int i = 0; i < mostDraws && emitter.particles.size() < emitter.capacity; ++i) {
        const float u = draw(), v = draw();
        const size_t pixel =
            size_t(double(v) * map.height) * map.width + size_t(double(u) * map.width);
        const int value = map.pixels[pixel * map.bytesPerPixel()];
        if (value >= darkest)
            addCloudParticle(emitter,
                             {8 * dimension * (1 - 2 * u), height, 8 * dimension * (1 - 2 * v)},
                             Vec3{1, 1, 1} * (float(value) / 256), size, texture);
    }
    return emitter;
}

} // namespace korvane
