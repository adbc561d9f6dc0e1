#include "physics/particles.h"

#include <gtest/gtest.h>

namespace korvane {
namespace {

TEST(Particles, FireRisesFadesAndEndsAfterItsLife) {
    ParticleEmitter emitter{.capacity = 4};
    addFireParticle(emitter, {}, {1, 1, 1}, 0);
    addFixedParticle(emitter, {1, 2, 3}, {1, 0, 0}, 5, 0);
    addFireParticle(emitter, {0, -500, 0}, {}, 0); // on a tower
    addFireParticle(emitter, {0, 500, 0}, {}, 0);  // and in a mine
    for (int step = 0; step < 199; ++step) updateParticles(emitter, 1);
    ASSERT_EQ(emitter.particles.size(), 4u);
    const Particle& flame = emitter.particles[0];
    EXPECT_NEAR(flame.position.y, -0.1 * 0.035 * 0.035 * 199 * 200 / 2, 1e-3);
    EXPECT_NEAR(lengthVec3(flame.colour - Vec3{0.4f, 0.1f, 0.05f}), 0, 0.02);
    EXPECT_NEAR(flame.size[0], 0.01, 1e-4);

    updateParticles(emitter, 1);
    ASSERT_EQ(emitter.particles.size(), 1u);
    EXPECT_EQ(emitter.particles[0].position, (Vec3{1, 2, 3}));
    EXPECT_EQ(emitter.particles[0].size[0], 5);
}

TEST(Particles, TheOneThatTakesAFreedPlaceIsMovedInTheSameUpdate) {
    ParticleEmitter emitter{.capacity = 2};
    addFireParticle(emitter, {}, {}, 0);
    emitter.particles[0].life = 1;
    addFallingParticle(emitter, {}, {10, 0, 0}, {}, 1, 0);
    updateParticles(emitter, 1);
    ASSERT_EQ(emitter.particles.size(), 1u);
    EXPECT_FLOAT_EQ(emitter.particles[0].position.x, 0.35f);
    EXPECT_GT(emitter.particles[0].position.y, 0);
}

TEST(Particles, AFullEmitterGivesUpItsOldestButNeverGrass) {
    ParticleEmitter emitter{.capacity = 3};
    addImpostorParticle(emitter, {}, {}, 1);
    addFireParticle(emitter, {}, {}, 2);
    updateParticles(emitter, 1);
    addFireParticle(emitter, {}, {}, 3);
    addFireParticle(emitter, {}, {}, 4);
    addCloudParticle(emitter, {}, {}, 1, 5);
    std::vector<int> textures;
    for (const Particle& particle : emitter.particles) textures.push_back(particle.texture);
    EXPECT_EQ(textures, (std::vector{1, 4, 3}));
}

} // namespace
} // namespace korvane
