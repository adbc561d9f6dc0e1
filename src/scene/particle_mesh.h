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

// All emitters, with their effect.
void freeParticleEmitters();

} // namespace korvane
