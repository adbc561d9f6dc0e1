// Effects that many objects of a scene are drawn with. They are made once, on the main thread, and
// outlive every scene; objects borrow them.
#pragma once

#include <array>

#include "effects/builtin_scripts.h"
#include "render/render_device.h"

namespace korvane {

// By the number of their script. Only those that somebody asked for have an effect.
using SharedEffects = std::array<VertexBufferContainer, builtinEffectScriptCount>;

// The container to draw with, or to borrow from. An effect that could not be made is tried again.
VertexBufferContainer& findSharedEffect(SharedEffects& effects, RenderDevice& device,
                                        BuiltinEffectScript script);

// These two are offered to programs built on the engine; the modeller lets each effect be made when
// it is first drawn, and go with the scene. The first makes those of a lit scene ahead of time.
void createSceneSharedEffects(SharedEffects& effects, RenderDevice& device);

// Before the device goes. Objects that still borrow an effect keep it.
void releaseSceneSharedEffects(SharedEffects& effects);

void borrowSharedEffect(VertexBufferContainer& container, const VertexBufferContainer& shared);

} // namespace korvane
