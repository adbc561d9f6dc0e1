#include "physics/broad_phase.h"

#include <algorithm>

namespace korvane {
namespace {

Box reachOf(const EnvPhysic& env, const PhysicBody& body, float time) {
    constexpr float spareShare = 0.05f; // of the radius, for the jolts in a pile
    const Prop& prop = *body.prop;
    const float turn = std::min(lengthVec3(prop.angularVelocity) * time, 1.0f);
    const float motionMargin =
        (spareShare + turn) * prop.radius + std::abs(env.gravity) * time * time;
    const Vec3 way = (prop.velocity + prop.force / prop.mass) * time;
    Box reach = body.bounds;
    reach.include(body.bounds.low + way);
    reach.include(body.bounds.high + way);
    return reach.grown(motionMargin);
}

void addPair(EnvPhysic& env, uint32_t a, uint32_t b) {
    if (!env.bodies[a].prop->linked || !env.bodies[b].prop->linked)
        env.work.nearPairs.push_back({std::min(a, b), std::max(a, b)});
}

} // namespace

void findNearPairs(EnvPhysic& env) {
    std::vector<BodyReach>& sweep = env.work.sweep;
    sweep.clear();
    for (PhysicBody& body : env.bodies) {
        body.reach = reachOf(env, body, env.stepLength);
        sweep.push_back({body.reach, uint32_t(sweep.size())});
    }
    std::ranges::sort(sweep, {}, [](const BodyReach& each) { return each.reach.low.x; });
    env.work.nearPairs.clear();
    for (auto a = sweep.begin(); a != sweep.end(); ++a)
        for (auto b = a + 1; b != sweep.end() && b->reach.low.x <= a->reach.high.x; ++b)
            if (a->reach.touches(b->reach)) addPair(env, a->body, b->body);

    // The order of the contacts must not depend on the sweep.
    std::ranges::sort(env.work.nearPairs, {},
                      [](NearPair pair) { return edgeKey(pair.a, pair.b); });
    for (uint32_t i = 0; i < sweep.size(); ++i) sweep[i] = {env.bodies[i].reach, i};
}

void extendNearPairs(EnvPhysic& env, uint32_t number, float timeLeft) {
    PhysicBody& body = env.bodies[number];
    if (body.reach.holds(body.bounds)) return;
    const Box old = body.reach, further = reachOf(env, body, timeLeft);
    body.reach.include(further.low);
    body.reach.include(further.high);
    for (const BodyReach& other : env.work.sweep)
        if (other.reach.touches(body.reach) && !other.reach.touches(old))
            addPair(env, number, other.body);
    env.work.sweep[number].reach = body.reach;
}

} // namespace korvane
