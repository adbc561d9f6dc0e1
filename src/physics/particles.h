// Fire, sparks, grass and clouds: sprites that scripts gather in emitters. The y axis points down,
// so what rises loses y.
//
//     auto& sparks = *(particleEmitters[0] = std::make_unique<ParticleEmitter>());
//     sparks.capacity = 200;
//     addFireParticle(sparks, place, {1, 0.6f, 0.2f}, textureSlots::halo); // a soft spot
//     updateParticles(sparks, 1);   // in each picture of a sixtieth of a second
//     image.withParticles = true;   // lighting/draw/particles.h
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "core/vector.h"

namespace korvane {

struct VertexBufferContainer;

enum class ParticleKind { falling = 0, fire = 1, fixed = 3, impostor = 4, cloud = 5 };

struct Particle {
    Vec3 colour{}, endColour{}, startColour{};
    Vec3 position{}, velocity{};
    std::array<float, 2> size{}; // as it is drawn now, and as it was given
    float life = 0;              // the time that is left
    int texture = 0;
    ParticleKind kind = ParticleKind::fixed;
};

// Grass and clouds stand on their point and never move.
inline bool isUpright(const Particle& particle) {
    return particle.kind == ParticleKind::impostor || particle.kind == ParticleKind::cloud;
}

struct ParticleEmitter {
    int drawGroup = 0; // 0 is drawn first; the others after it, and frozen ones of them glow
    size_t capacity = 0;
    std::vector<Particle> particles{};

    // The particles as they were when a script froze them. It is drawn in their place.
    std::shared_ptr<VertexBufferContainer> staticMesh{};
    bool hasImpostors = false;

    // For programs on the engine: the effect that draws it with half its colour.
    VertexBufferContainer* effectHalf = nullptr;
};

constexpr int maxParticleEmitters = 128;
constexpr size_t maxParticles = 1'000'000; // the capacities of all emitters together

// By the numbers that the script gives. None is left outside a play.
inline std::array<std::unique_ptr<ParticleEmitter>, maxParticleEmitters> particleEmitters;

// The first particle of an emitter chooses the look of all: after what falls and after grass each
// covers what lies behind it, else all glow with its texture.
//
// In a full emitter these take the place of the first particle with the least life. What falls is a
// quarter of `size` wide from its first update on, and shrinks; its `velocity` is that of a body.
void addFireParticle(ParticleEmitter& emitter, Vec3 position, Vec3 colour, int texture);
void addFixedParticle(ParticleEmitter& emitter, Vec3 position, Vec3 colour, float size,
                      int texture);
void addFallingParticle(ParticleEmitter& emitter, Vec3 position, Vec3 velocity, Vec3 colour,
                        float size, int texture);

// A full emitter takes none of these.
void addImpostorParticle(ParticleEmitter& emitter, Vec3 position, Vec3 colour, int texture);
void addCloudParticle(ParticleEmitter& emitter, Vec3 position, Vec3 colour, float size,
                      int texture);

// Moves, fades and shrinks fire and what falls, by `dt` sixtieths of a second. The last particle
// takes the place of one that ends.
void updateParticles(ParticleEmitter& emitter, float dt);

} // namespace korvane
