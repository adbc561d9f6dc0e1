#include "render/lights.h"

#include "core/light.h"
#include "render/colour.h"
#include "render/primitives.h"

namespace korvane {
namespace {

constexpr int queriedLights = 64;

bool isLight(int light) { return light >= 0 && light <= spareLight; }

// Without a 3D device, which only drawing needs, a light is no more than its record.
void sendLight(RenderDevice& device, int light) {
    if (!device.d3dDevice) return;
    flushQuadBatch(device);
    const RenderLight& l = device.renderLights[light];
    device.d3dDevice->setLight(light, {.directional = l.directional,
                                       .place = {l.position.x, l.position.y, l.position.z},
                                       .diffuse = {l.baseColour.x, l.baseColour.y, l.baseColour.z},
                                       .specular = {1, 1, 1},
                                       .range = l.range,
                                       .attenuation = l.attenuation});
}

void switchLight(RenderDevice& device, int light, bool on) {
    device.renderLights[light].enabled = on;
    if (!device.d3dDevice) return;
    flushQuadBatch(device);
    device.d3dDevice->lightEnable(light, on);
}

} // namespace

void setAmbientLight(RenderDevice& device, Vec3 colour) {
    device.ambientColour = colour;
    if (!device.d3dDevice) return;
    flushQuadBatch(device);
    device.d3dDevice->setRenderState(RS_AMBIENT, packColour(colour.x, colour.y, colour.z, 0));
}

void setPointLight(RenderDevice& device, int light, Vec3 position, Vec3 colour, float attenuation,
                   float range) {
    if (!isLight(light)) return;
    RenderLight& l = device.renderLights[light];
    l.lightUsed = true;
    l.directional = false;
    l.position = position;
    l.colour = l.baseColour = colour;
    l.attenuation = attenuation;
    l.range = range;
    sendLight(device, light);
}

void setDirectionalLight(RenderDevice& device, int light, Vec3 direction, Vec3 colour) {
    if (!isLight(light)) return;
    RenderLight& l = device.renderLights[light];
    l.lightUsed = true;
    l.directional = true;
    l.position = normalizeVec3(direction);
    l.baseColour = colour;
    l.attenuation = 0;
    sendLight(device, light);
}

void enableLight(RenderDevice& device, int light) {
    if (isLight(light)) switchLight(device, light, true);
}

void applyLight(RenderDevice& device, int light) {
    if (!isLight(light)) return;
    sendLight(device, light);
    switchLight(device, light, false);
}

void restoreLights(RenderDevice& device) {
    for (int light = 0; light < maxRenderLights; ++light) {
        if (!device.renderLights[light].lightUsed) continue;
        sendLight(device, light);
        switchLight(device, light, device.renderLights[light].enabled);
    }
}

int findNearestLight(const RenderDevice& device, Vec3 point) {
    return findNearestLightExcept(device, -1, point);
}

int findNearestLightExcept(const RenderDevice& device, int excluded, Vec3 point) {
    int nearest = -1;
    float nearestDistance = 0;
    for (int light = 0; light < queriedLights; ++light) {
        const RenderLight& l = device.renderLights[light];
        if (light == excluded || !l.enabled) continue;
        const float distance = lengthVec3(l.position - point);
        if (nearest >= 0 && !(distance < nearestDistance)) continue;
        nearest = light;
        nearestDistance = distance;
    }
    return nearest;
}

Vec3 computeLightFalloff(const RenderDevice& device, int light, Vec3 point, Vec3 normal) {
    if (!isLight(light)) return {};
    const RenderLight& l = device.renderLights[light];
    return computeLightFalloff({l.position, l.colour, l.attenuation, l.range}, point, normal);
}

} // namespace korvane
