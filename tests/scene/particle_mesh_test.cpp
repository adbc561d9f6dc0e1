#include "scene/particle_mesh.h"

#include "core/matrix_builders.h"
#include "render/container_effects.h"
#include "render/draw_container.h"
#include "render/frame.h"
#include "render/render_modes.h"
#include "render/transforms.h"
#include "scene_test.h"

namespace korvane {
namespace {

// The half goes into colour and opacity.
TEST_F(SceneTest, FrozenParticlesAreDrawnInFullAndInHalf) {
    RenderDevice& device = theRenderDevice;
    device.focalLength = 48;
    ASSERT_TRUE(createParticleEffects(device));
    ParticleEmitter emitter;
    emitter.capacity = 1;
    addFixedParticle(emitter, {0, 0, 5}, {1, 0.5f, 0.25f}, 4, 0);
    buildStaticParticleMesh(emitter);
    ASSERT_EQ(emitter.effectHalf, &particleEffectHalf);

    const auto draw = [&](VertexBufferContainer& effect) {
        beginRenderFrame(device);
        clearFrame(device);
        setPerspectiveProjection(device);
        setViewMatrix(device, buildViewMatrix4({}, {0, 0, 1}, 0));
        setWorldMatrix(device, {});
        setContainerEffectVector3(effect, "tangent", {1, 0, 0});
        setContainerEffectVector3(effect, "binormal", {0, 1, 0});
        setContainerEffectScalar(effect, "scale", 1);
        setContainerEffectWorld(effect, "WORLD");
        setContainerEffectViewProj(effect, "VIEWPROJ");
        setRenderMode(device, cullNone);
        device.effectSourceOverride = &effect;
        device.currentContainer = emitter.staticMesh.get();
        drawCurrentContainer(device);
        device.effectSourceOverride = nullptr;
        endRenderFrame(device);
        return device.d3dDevice->readTarget()[24 * 64 + 32];
    };
    const uint32_t full = draw(particleEffect), half = draw(*emitter.effectHalf);
    for (const int shift : {16, 8}) {
        EXPECT_GT(full >> shift & 255, 30u);
        EXPECT_NEAR(half >> shift & 255, (full >> shift & 255) / 4.0, 2);
    }
}

} // namespace
} // namespace korvane
