#include "physics/particles.h"

#include <algorithm>

#include "physics/units.h"

namespace korvane {
namespace {

constexpr float fireLife = 200, fallingLife = 50;
constexpr float endlessLife = 10000; // of what is never replaced

void addIfRoom(ParticleEmitter& emitter, const Particle& particle) {
    if (emitter.particles.size() < emitter.capacity) emitter.particles.push_back(particle);
}

void addOrReplace(ParticleEmitter& emitter, const Particle& particle) {
    if (emitter.particles.size() < emitter.capacity) return emitter.particles.push_back(particle);
    const auto oldest = std::ranges::min_element(emitter.particles, {}, &Particle::life);
    if (oldest != emitter.particles.end() && oldest->life < endlessLife) *oldest = particle;
}

Particle makeParticle(ParticleKind kind, Vec3 position, Vec3 colour, float size, float life,
                      int texture) {
    return {.colour = colour,
            .endColour = colour,
            .startColour = colour,
            .position = position,
            .size = {size, size},
            .life = life,
            .texture = texture,
            .kind = kind};
}

// False when it has ended.
bool advance(Particle& particle, float dt) {
    constexpr float buoyancy = -0.1f;
    const bool isFire = particle.kind == ParticleKind::fire;
    if (!isFire && particle.kind != ParticleKind::falling) return true;

    const float h = dt * usualStepLength;
    const float age = 1 - particle.life / (isFire ? fireLife : fallingLife);
    particle.velocity.y += (isFire ? buoyancy : usualGravity) * h;
    particle.position += particle.velocity * h;
    particle.colour = particle.startColour + (particle.endColour - particle.startColour) * age;
    particle.size[0] = (1 - age) * particle.size[1] * 0.25f;
    particle.life -= dt;
    return particle.life > 0;
}

} // namespace

void addFireParticle(ParticleEmitter& emitter, Vec3 position, Vec3 colour, int texture) {
    constexpr float size = 4;
    Particle flame = makeParticle(ParticleKind::fire, position, colour, size, fireLife, texture);
    flame.colour = {}; // unseen until an update has given it its width
    flame.endColour = {0.4f * colour.x, 0.1f * colour.y, 0.05f * colour.z};
    addOrReplace(emitter, flame);
}

void addFixedParticle(ParticleEmitter& emitter, Vec3 position, Vec3 colour, float size,
                      int texture) {
    addOrReplace(emitter,
                 makeParticle(ParticleKind::fixed, position, colour, size, fireLife, texture));
}

void addFallingParticle(ParticleEmitter& emitter, Vec3 position, Vec3 velocity, Vec3 colour,
                        float size, int texture) {
    Particle spark =
        makeParticle(ParticleKind::falling, position, colour, size, fallingLife, texture);
    spark.velocity = velocity;
    addOrReplace(emitter, spark);
}

void addImpostorParticle(ParticleEmitter& emitter, Vec3 position, Vec3 colour, int texture) {
    constexpr float size = 1.7f;
    addIfRoom(emitter,
              makeParticle(ParticleKind::impostor, position, colour, size, endlessLife, texture));
}

void addCloudParticle(ParticleEmitter& emitter, Vec3 position, Vec3 colour, float size,
                      int texture) {
    addIfRoom(emitter,
              makeParticle(ParticleKind::cloud, position, colour, size, endlessLife, texture));
}

void updateParticles(ParticleEmitter& emitter, float dt) {
    std::vector<Particle>& particles = emitter.particles;
    for (size_t i = 0; i < particles.size();) {
        if (advance(particles[i], dt)) {
            ++i;
        } else {
            particles[i] = particles.back();
            particles.pop_back();
        }
    }
}

} // namespace korvane
