#include "lighting/draw/added_objects.h"

#include <algorithm>

#include "core/box.h"
#include "core/face_hits.h"
#include "core/object_kinds.h"
#include "lighting/cell_boxes.h"
#include "lighting/day_light.h"
#include "lighting/draw/glass.h"
#include "lighting/render_data.h"
#include "render/container_effects.h"
#include "render/from_eye.h"
#include "render/lights.h"
#include "render/transforms.h"

namespace korvane {
namespace {

constexpr float specular = 0.2f;

// All objects share one effect, so every parameter is set for each.
void setBumpParameters(const SceneImage& image, const PlacedObject& placed, LightPair lights,
                       Vec3 ambient) {
    struct Names {
        const char *position, *colour, *attenuation;
    };
    constexpr Names names[]{{"Light", "Color", "Attenuation"},
                            {"Light2", "Color2", "Attenuation2"}};
    VertexBufferContainer& main = *placed.object->litBuffers.main;
    const Matrix4& mirror = image.device.baseMatrix;
    const FromEye fromEye(*image.device.d3dDevice);
    setContainerEffectMatrix(main, "VIEWPROJ", fromEye.viewProjection);
    setContainerEffectMatrix(main, "WORLD", fromEye.placement(placed.placement));
    setContainerEffectMatrix(main, "REFLEC", fromEye.motion(mirror));
    setContainerEffectVector3(main, "Ambient", ambient);
    setContainerEffectScalar(main, "Specular", specular);
    setContainerEffectVector3(main, "Camera",
                              fromEye.place(transformPointMatrix4(image.eye, mirror)));
    for (size_t k = 0; k < lights.size(); ++k) {
        // One that is missing is black, and lies on no vertex.
        const RenderLight light =
            lights[k] >= 0
                ? image.device.renderLights[lights[k]]
                : RenderLight{.position = placed.position - Vec3{0, 2 * placed.radius + 1, 0},
                              .colour = {},
                              .baseColour = {}};
        setContainerEffectVector3(main, names[k].position, fromEye.place(light.position));
        setContainerEffectVector3(main, names[k].colour, light.colour);
        setContainerEffectScalar(main, names[k].attenuation, strengthOf(light.attenuation));
    }
}

// Of the first three lights of a cell, those that reach its walls.
std::array<int32_t, layeredSlotCount> lampsOnWalls(const SceneObject& cell) {
    const unsigned reached = slotsOnFaces(cell);
    std::array<int32_t, layeredSlotCount> lamps;
    lamps.fill(noLight);
    auto next = lamps.begin();
    for (int slot = 0; slot < layeredSlotCount; ++slot)
        if (const int32_t lamp = cell.lightIndices[slot];
            lamp >= 0 && (reached == 0 || reached >> slot & 1))
            *next++ = lamp;
    return lamps;
}

} // namespace

LightPair lampsOf(const SceneObject& cell) {
    const auto lamps = lampsOnWalls(cell);
    return {lamps[0], lamps[1]};
}

Vec3 lightFromWalls(const SceneImage& image, Vec3 place, std::span<const int32_t> lamps) {
    constexpr float thrownBack = 0.25f;
    Vec3 sum;
    for (const int32_t lamp : lamps) {
        if (lamp < 0 || lamp >= image.device.lightCount) continue;
        const RenderLight& light = image.device.renderLights[lamp];
        const float distance = lengthVec3(light.position - place);
        if (distance < light.range)
            sum += light.colour *
                   (thrownBack * std::min(strengthOf(light.attenuation) / distance, 1.0f));
    }
    return sum;
}

Vec3 softLightOn(const SceneImage& image, const PlacedObject& placed) {
    const Vec3 ambient = rgbOf(image.scene.ambientColor) * 0.5f;
    if (placed.cell == noCell || isExterior(*image.cells[placed.cell].object)) return ambient;
    constexpr float most = 0.25f; // or pale bodies burn out beside strong lamps
    const Vec3 thrown =
        lightFromWalls(image, placed.position, lampsOnWalls(*image.cells[placed.cell].object));
    return ambient + thrown * (most / std::max({thrown.x, thrown.y, thrown.z, most}));
}

bool standsInSun(const SceneImage& image, int cell, const Object& figure,
                 const Matrix4& placement) {
    const SceneObject& room = *image.cells[cell].object;
    // Where there is no house, a doorway leads the ray to the next room, whose ceiling it ignores.
    if (std::ranges::count(room.lightIndices, dayLight) == 0) return false;
    const Box body = boundingBox(figure);
    const Vec3 toSun = normalizeVec3(image.scene.dayLightDirection) * -1000;
    return std::ranges::any_of(std::array{0.1f, 0.5f, 0.9f}, [&](float height) {
        Vec3 place = (body.low + body.high) / 2;
        place.y = std::lerp(body.low.y, body.high.y, height);
        place = transformPointMatrix4(place, placement);
        return isPointLit(image.scene, place) &&
               !findFirstFaceHit(room, place, place + toSun, place);
    });
}

void drawInLights(const SceneImage& image, const PlacedObject& placed, LightPair lights,
                  Vec3 ambient) {
    const SceneObject& object = *placed.object;
    VertexBufferContainer* const main = object.litBuffers.main.get();
    if (main && object.attribute == kindGlass) return drawGlass(image, placed);

    setCulling(image.device, image.drawingReflection);
    setWorldMatrix(image.device, placed.placement);
    if (main && main->flags & environmentMapped) {
        main->referencePosition = image.eye;
        main->environmentLights = lights;
    } else if (main) {
        setBumpParameters(image, placed, lights, ambient);
    }
    drawContainer(image.device, main ? main : object.viewBuffer.get());
}

int placeSunLight(const Scene& scene, Vec3 position, float distance, float attenuation) {
    constexpr float range = 100;
    setPointLight(*scene.renderDevice, spareLight,
                  position - normalizeVec3(scene.dayLightDirection) * distance,
                  rgbOf(scene.dayLightColor), attenuation, range);
    return spareLight;
}

void drawAddedObjectPhong(const SceneImage& image, const PlacedObject& placed, int light) {
    if (light < 0) image.device.partTexture2Base = textureSlots::tintedTextures;
    drawInLights(image, placed, {light, noLight}, rgbOf(image.scene.ambientColor));
    if (light < 0) image.device.partTexture2Base = 0;
}

void drawAddedObjectPhongCellLit(const SceneImage& image, const PlacedObject& placed,
                                 int excludedLight) {
    LightPair lights{noLight, noLight};
    if (placed.cell != noCell) lights = lampsOf(*image.cells[placed.cell].object);
    for (int& light : lights)
        if (light == excludedLight || light >= image.device.lightCount) light = noLight;
    drawInLights(image, placed, lights, softLightOn(image, placed));
}

void drawAddedObject(const SceneImage& image, const PlacedObject& placed, int excludedLight) {
    constexpr float sunDistance = 10;
    if (!placed.sunLit) return drawAddedObjectPhongCellLit(image, placed, excludedLight);
    if (excludedLight == dayLight)
        return drawInLights(image, placed, {noLight, noLight}, rgbOf(image.scene.ambientColor));
    drawAddedObjectPhong(image, placed, placeSunLight(image.scene, placed.position, sunDistance));
}

} // namespace korvane
