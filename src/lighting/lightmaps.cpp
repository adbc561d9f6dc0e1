#include "lighting/lightmaps.h"

#include <algorithm>

#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "lighting/light_slots.h"
#include "lighting/lit_parts.h"

namespace korvane {
namespace {

constexpr float fadeStart = 0.7f;     // of the light radius
constexpr float maxIntensity = 1e6f;  // of a light without attenuation, or one on the texel
constexpr double sampleLift = 1e-3;   // off the face, so that a wall behind it does not count
constexpr float sampleSpread = 0.25f; // texels
constexpr float filterRayLength = 100;
constexpr float shadowedDirectionWeight = 5;

Vec3 tinted(Vec3 a, Vec3 b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }

// What is no number becomes 0.
uint8_t byteOf(float value) { return uint8_t(std::min(std::max(0.0f, value), 255.0f)); }

bool isUnderwater(const Object& object) {
    return object.name.find("UNDERWATER") != std::string::npos;
}

Vec3 baseColourOf(const Scene& scene, const Object& object) {
    return isUnderwater(object) ? Vec3{} : rgbOf(scene.ambientColor);
}

float intensityOf(const RenderLight& light, float distance, float radius) {
    if (distance > light.range || distance >= radius) return 0;
    const float intensity = 1 / std::max(light.attenuation * distance, 1 / maxIntensity);
    const float faded = (distance - fadeStart * radius) / ((1 - fadeStart) * radius);
    return faded > 0 ? intensity * (1 - std::sqrt(faded)) : intensity;
}

Vec3 texelOf(const TextureSlot& texture, Vec2 uv) {
    const auto wrapped = [](float place, uint32_t size) {
        const float texel = std::fmod(std::trunc(place * float(size)), float(size));
        return texel > 0 ? size_t(texel) : texel < 0 ? size_t(texel + float(size)) : 0;
    };
    const size_t at = wrapped(uv.y, texture.height) * texture.width + wrapped(uv.x, texture.width);
    if (4 * at >= texture.pixels.size()) return {1, 1, 1};
    const uint8_t* texel = &texture.pixels[4 * at];
    return {texel[0] / 255.0f, texel[1] / 255.0f, texel[2] / 255.0f};
}

} // namespace

class LightmapPainter::CellPainter {
public:
    CellPainter(const LightmapPainter& painter, const Object& object, LightmapCell& cell)
        : painter_(painter), scene_(painter.scene_), object_(object), cell_(cell),
          base_(baseColourOf(scene_, object)),
          dayColour_(rgbOf(isUnderwater(object) ? scene_.ambientFactors : scene_.dayLightColor)),
          step_(1.0f / float(std::max(cell.side - 1, 1))) {
        const LightmapPatchFrame& frame = cell.frame;
        const Placement placement = composePlacement(object);
        origin_ = transformPoint3(toPoint3(frame.origin), placement.positions);
        du_ = transformPoint3(toPoint3(frame.uEnd), placement.positions) - origin_;
        dv_ = transformPoint3(toPoint3(frame.vEnd), placement.positions) - origin_;
        normal_ = transformDirectionMatrix4(frame.normal, placement.normals);
        if (object.attribute != kindInterior) normal_ = -normal_;
        const bool isMirrored =
            frame.uvToFirst.x * frame.uvToLast.y - frame.uvToFirst.y * frame.uvToLast.x <= 0;
        tangent_ = toVec3(normalizePoint3(du_) * (isMirrored ? -1 : 1));
        bitangent_ = toVec3(normalizePoint3(dv_));
    }

    void paint() {
        cell_.texels.resize(size_t(entriesPerCell) * cell_.side * cell_.side * 4);
        for (int y = 0; y < cell_.side; ++y)
            for (int x = 0; x < cell_.side; ++x) paintTexel(x, y);
    }

private:
    struct Light {
        Vec3 colour, direction;
    };

    Point3 pointAt(Vec2 place) const { return origin_ + du_ * place.x + dv_ * place.y; }

    Vec3 inTangentSpace(Vec3 d) const {
        return {dotVec3(d, tangent_), dotVec3(d, bitangent_), dotVec3(d, normal_)};
    }

    // 0 to 1. The shadows of the layered slots are otherwise cut into the mesh.
    float litShare(int slot, Vec2 place) const {
        if (!scene_.shadowsInLightmap && slot < layeredSlotCount) return 1;
        const ShadowBspSet& set = painter_.shadows_.of(object_.lightIndices[slot]);
        // Never on the border of the cell, where the next wall stands.
        const float spread = sampleSpread * step_;
        const auto within = [&](float at) { return std::clamp(at, spread, 1 - spread); };
        const Point3 lift = toPoint3(normal_) * sampleLift;
        int lit = 0;
        for (const float v : {within(place.y - spread), within(place.y + spread)})
            for (const float u : {within(place.x - spread), within(place.x + spread)})
                lit += isPointLitByShadowBsp(set, pointAt({u, v}) + lift);
        return float(lit) / 4;
    }

    Light pointLightAt(int slot, Vec2 place) const {
        const RenderLight& light = scene_.renderDevice->renderLights[object_.lightIndices[slot]];
        const Vec3 toLight = toVec3(toPoint3(light.position) - pointAt(place));
        if (!(dotVec3(toLight, normal_) > 0)) return {};
        const float distance = lengthVec3(toLight), share = litShare(slot, place);
        const Vec3 direction = inTangentSpace(toLight / distance);
        const float weight =
            scene_.shadowsInLightmap ? shadowedDirectionWeight / std::sqrt(distance) : 1;
        return {light.colour *
                    (share * intensityOf(light, distance, scene_.lightRadius) * direction.z),
                direction * (share * weight)};
    }

    Light dayLightAt(int slot, Vec2 place) const {
        const Vec3 direction = inTangentSpace(-scene_.dayLightDirection);
        if (!(direction.z > 0)) return {};
        const float share = litShare(slot, place);
        Vec3 colour = dayColour_ * (share * direction.z);
        if (share > 0 && !painter_.panes_.empty()) {
            const Vec3 point = toVec3(pointAt(place) + toPoint3(normal_) * sampleLift);
            colour = tinted(colour, painter_.filterDaylightThroughBumpFaces(point));
        }
        return {colour, normalizeVec3(direction) * share};
    }

    void paintTexel(int x, int y) {
        const Vec2 place{float(x) * step_, float(y) * step_};
        std::array<Vec3, allLayers + 1> layers{base_};
        std::array<Vec3, layeredSlotCount> layered;
        Vec3 direction{0, 0, 1};
        for (int slot = 0; slot < lightSlotCount; ++slot) {
            const int32_t number = object_.lightIndices[slot];
            if (number == noLight) continue;
            const Light light =
                number == dayLight ? dayLightAt(slot, place) : pointLightAt(slot, place);
            (slot < layeredSlotCount ? layered[slot] : layers[0]) += light.colour;
            direction += light.direction;
        }
        for (int slot = 0; slot < layeredSlotCount; ++slot)
            for (int without = 0; without < 1 << slot; ++without)
                layers[without | 1 << slot] = layers[without] + layered[slot];

        const auto write = [&](uint32_t entry, Vec3 value, uint8_t alpha) {
            uint8_t* texel = &cell_.texels[4 * ((size_t(entry) * cell_.side + y) * cell_.side + x)];
            for (int k = 0; k < 3; ++k) texel[k] = byteOf(value[k]);
            texel[3] = alpha;
        };
        for (uint32_t layer = 1; layer <= allLayers; ++layer)
            write(entryOfLayer(layer), layers[layer] * 255, 255);
        write(directionEntry,
              Vec3{128, 128, 128} + tinted(normalizeVec3(direction), {-127, -127, 127}), 128);
    }

    const LightmapPainter& painter_;
    const Scene& scene_;
    const Object& object_;
    LightmapCell& cell_;
    Vec3 base_, dayColour_;
    float step_; // from one texel to the next, where the cell goes from 0 to 1
    Point3 origin_, du_, dv_;
    Vec3 normal_, tangent_, bitangent_;
};

LightmapPainter::LightmapPainter(const Scene& scene, const SceneShadows& shadows)
    : scene_(scene), shadows_(shadows) {
    if (!scene.shadowsInLightmap) return;
    std::vector<TriangleCorners> triangles;
    for (const auto& object : scene.worldObjects) {
        for (const Face& face : object->faces) {
            if (!findEmittanceTexture(scene, face)) continue;
            panes_.push_back({object.get(), &face});
            triangles.push_back(cornersOfFace(*object, face));
        }
    }
    paneTree_ = RayTree(triangles);
}

Vec3 LightmapPainter::filterDaylightThroughBumpFaces(Vec3 point) const {
    std::vector<RayHit> hits;
    paneTree_.isBlocked(point, point - scene_.dayLightDirection * filterRayLength, RaySides::both,
                        [&](const RayHit& hit) { return hits.push_back(hit), false; });
    std::sort(hits.begin(), hits.end(), [](const RayHit& a, const RayHit& b) {
        return std::pair(a.parameter, a.triangle) < std::pair(b.parameter, b.triangle);
    });
    Vec3 colour{1, 1, 1};
    float last = -1;
    for (const RayHit& hit : hits) {
        // A ray through an edge meets both of its faces.
        if (hit.parameter - std::exchange(last, hit.parameter) < 1e-6f) continue;
        const auto [object, face] = panes_[hit.triangle];
        const std::array uvs{object->corner(*face, 0).uv, object->corner(*face, 1).uv,
                             object->corner(*face, 2).uv};
        const Vec2 uv =
            mixCorners(weightsInTriangle(cornersOfFace(*object, *face), hit.point), uvs);
        colour = tinted(colour, texelOf(*findEmittanceTexture(scene_, *face), uv));
    }
    return colour;
}

void LightmapPainter::computeWorldObjectLightmap(const Object& object, LightmapCell& cell) const {
    CellPainter(*this, object, cell).paint();
}

} // namespace korvane
