// Effects of a container's own, and their parameters.
//
// Parameters go by name, where case counts. One that the effect does not have is passed over, and
// so is a container without effect: callers set what an effect may need.
#pragma once

#include <string_view>

#include "render/render_device.h"

namespace korvane {

// Gives the container an effect of its own, from a source of the effect language. One that it has
// already for that device stays; replaceContainerEffect takes its place. After a refusal the next
// call tries again. borrowSharedEffect gives other containers the same effect.
Result<void> loadContainerEffect(RenderDevice& device, VertexBufferContainer& container,
                                 std::string_view source);

void setContainerEffectMatrix(VertexBufferContainer& container, std::string_view name,
                              const Matrix4& matrix);
// "PALETTE" and 3 set "PALETTE3".
void setContainerEffectMatrixIndexed(VertexBufferContainer& container, std::string_view name,
                                     int index, const Matrix4& matrix);
// From the transforms that are set on the device.
void setContainerEffectWorld(VertexBufferContainer& container, std::string_view name);
void setContainerEffectViewProj(VertexBufferContainer& container, std::string_view name);
void setContainerEffectWorldViewProj(VertexBufferContainer& container, std::string_view name);

// With 0 as the fourth value; the second sets the first three alike.
void setContainerEffectVector3(VertexBufferContainer& container, std::string_view name, Vec3 value);
void setContainerEffectScalar(VertexBufferContainer& container, std::string_view name, float value);

// A slot, or -k for off-screen target k - 1. It is sampled as it wants to be, unless the effect
// says otherwise. An empty slot is white.
void setContainerEffectTexture(VertexBufferContainer& container, std::string_view name,
                               int texture);

// --- For programs on the engine. The modeller calls none of these. ---

// A new look for this container alone. The old one stays after a refusal.
Result<void> replaceContainerEffect(RenderDevice& device, VertexBufferContainer& container,
                                    std::string_view source);

// A page of the lightmap atlas.
void setContainerEffectLightmap(VertexBufferContainer& container, std::string_view name, int page);

void runPartDrawHooks(const PartDrawHooks& hooks, VertexBufferContainer& container,
                      const ContainerPart& part);

} // namespace korvane
