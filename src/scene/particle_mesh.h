// Freezes the particles of an emitter into one mesh, which the graphics card turns to the camera.
#pragma once

#include "physics/particles.h"
#include "render/vertex_buffer_container.h"

namespace korvane {

// Sorts the particles by their textures, and replaces `staticMesh`. An empty emitter stays as it
// is.
void buildStaticParticleMesh(ParticleEmitter& emitter);

// What these meshes are drawn with. The first picture that needs it makes it.
inline VertexBufferContainer particleEffect;

// All emitters, with their effects.
void freeParticleEmitters();

// --- For programs on the engine. The modeller calls none of these. ---

// Draws them with half the colour of their particles. Each frozen emitter has it as `effectHalf`.
inline VertexBufferContainer particleEffectHalf;

// Makes both effects ahead of time. False when the graphics card cannot run them; the log tells
// why.
bool createParticleEffects(RenderDevice& device);

} // namespace korvane
