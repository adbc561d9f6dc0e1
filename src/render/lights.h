// The lights of a render device. Numbers outside 0 to `spareLight` are passed over.
#pragma once

#include "render/render_device.h"

namespace korvane {

void setAmbientLight(RenderDevice& device, Vec3 colour);

// With attenuation and range as in core/light.h. Before enableLight a new one does not shine where
// `lightingOn` draws; a lit scene needs no such call, and takes its lamps from Scene::lights.
void setPointLight(RenderDevice& device, int light, Vec3 position, Vec3 colour, float attenuation,
                   float range);

// Shines along `direction` everywhere. Give it a number from 64 on: the queries below take the
// lights before that for places.
void setDirectionalLight(RenderDevice& device, int light, Vec3 direction, Vec3 colour);

void enableLight(RenderDevice& device, int light);

// Gives the 3D device the light again, and leaves it switched off.
void applyLight(RenderDevice& device, int light);

// After the 3D device came back.
void restoreLights(RenderDevice& device);

// Among the first 64 lights that are enabled; -1 when there is none.
int findNearestLight(const RenderDevice& device, Vec3 point);
int findNearestLightExcept(const RenderDevice& device, int excluded, Vec3 point);

// --- For programs on the engine. The modeller calls none of these. ---

// The colour that a light casts on a surface.
Vec3 computeLightFalloff(const RenderDevice& device, int light, Vec3 point, Vec3 normal);

} // namespace korvane
