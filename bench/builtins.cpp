// What the built-ins of a scene's script cost in each frame.
#include "compare.h"

#include "physics/particles.h"

namespace korvane::bench {
namespace {

void measureParticles() {
    constexpr size_t count = 100'000;
    ParticleEmitter emitter{.capacity = count};
    // Each has its own age, so that some end and are made anew in every frame.
    const auto fill = [&] {
        for (size_t i = emitter.particles.size(); i < count; ++i) {
            addFireParticle(emitter, {float(i % 300), 0, float(i / 300)}, {1, 0.6f, 0.2f}, 0);
            emitter.particles.back().life = float(1 + i % 200);
        }
    };
    measure(
        "a frame of 100,000 moving particles",
        [&] {
            fill();
            updateParticles(emitter, 1);
            keep(emitter.particles.front());
        },
        "before they are drawn; the aim is 5 ms");
}

const Group builtins("builtins", [] { measureParticles(); });

} // namespace
} // namespace korvane::bench
