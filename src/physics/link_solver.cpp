#include "physics/link_solver.h"

#include <algorithm>
#include <limits>

namespace korvane {
namespace {

using Row = LinkSystem::Row;

// In double, or rounding would hide which rows depend on each other.
double product(const SpinAndMove& a, const SpinAndMove& b) {
    return dotPoint3(toPoint3(a.spin), toPoint3(b.spin)) +
           dotPoint3(toPoint3(a.move), toPoint3(b.move));
}

// A row meets only the rows of links at the same bodies, so along a rope the matrix is a narrow
// band. Each row is stored from its first such column to the diagonal.
void prepareSystem(LinkChain& chain) {
    LinkSystem& system = chain.system;
    system.rows.clear();
    std::vector<size_t> firstRowOf(chain.chainProps.size(), std::numeric_limits<size_t>::max());
    size_t size = 0;
    for (const PropLink& link : chain.links) {
        Row row;
        row.ends = link.bodyB ? 2 : 1;
        row.slots = {link.slotA, link.slotB};
        row.firstColumn = system.rows.size();
        for (uint32_t end = 0; end < row.ends; ++end) {
            size_t& first = firstRowOf[row.slots[end]];
            first = std::min(first, system.rows.size());
            row.firstColumn = std::min(row.firstColumn, first);
        }
        for (int k = 0; k < (link.holdsTwist ? 4 : 3); ++k) {
            row.start = size;
            size += system.rows.size() - row.firstColumn + 1;
            system.rows.push_back(row);
        }
    }
    system.factor.resize(size);
    system.multipliers.resize(system.rows.size());
    system.bodies.resize(chain.chainProps.size());
    chain.isPrepared = true;
}

// For the bodies as they stand now.
void fillRows(LinkChain& chain) {
    LinkSystem& system = chain.system;
    for (size_t slot = 0; slot < system.bodies.size(); ++slot) {
        LinkSystem::Body& body = system.bodies[slot];
        body.rotation = getPropRotationMatrix(*chain.chainProps[slot]);
        body.inverseInertia = worldInverseInertiaOf(*chain.chainProps[slot], body.rotation);
    }
    auto row = system.rows.begin();
    for (const PropLink& link : chain.links) {
        const auto arm = [&](Vec3 attach, uint32_t slot) {
            return transformDirectionMatrix4(attach, system.bodies[slot].rotation);
        };
        const Vec3 armA = arm(link.attachA, link.slotA);
        const Vec3 armB = link.bodyB ? arm(link.attachB, link.slotB) : Vec3();
        const Vec3 originB = link.bodyB ? link.bodyB->position : link.attachB;
        const Vec3 gap = (originB - link.bodyA->position) + (armB - armA);
        for (int k = 0; k < 3; ++k, ++row) {
            Vec3 axis;
            axis[k] = 1;
            row->weights = {{{crossVec3(armA, axis), axis}, {crossVec3(axis, armB), -axis}}};
            row->gap = gap[k];
        }
        if (link.holdsTwist) (row++)->weights = {{{armA, {}}, {armB, {}}}};
    }
    for (Row& each : system.rows) {
        for (uint32_t end = 0; end < each.ends; ++end) {
            const uint32_t slot = each.slots[end];
            each.response[end] = {system.bodies[slot].inverseInertia * each.weights[end].spin,
                                  each.weights[end].move / chain.chainProps[slot]->mass};
        }
    }
}

double coupling(const Row& a, const Row& b) {
    double sum = 0;
    for (uint32_t i = 0; i < a.ends; ++i)
        for (uint32_t j = 0; j < b.ends; ++j)
            if (a.slots[i] == b.slots[j]) sum += product(a.weights[i], b.response[j]);
    return sum;
}

double& entry(LinkSystem& system, size_t row, size_t column) {
    return system.factor[system.rows[row].start + column - system.rows[row].firstColumn];
}

// Cholesky's factor of the couplings, with the reciprocals on its diagonal. Each row gives way a
// little: in a net or a cloth many rows say nearly the same, and exact ones would tear it apart. A
// row that asks for nothing gets 0 there, which takes it out of the system.
void factorise(LinkSystem& system) {
    constexpr double softness = 1e-6;
    for (size_t i = 0; i < system.rows.size(); ++i) {
        const Row& row = system.rows[i];
        for (size_t j = row.firstColumn; j <= i; ++j) {
            double rest = coupling(row, system.rows[j]);
            if (j == i) rest *= 1 + softness;
            for (size_t k = std::max(row.firstColumn, system.rows[j].firstColumn); k < j; ++k)
                rest -= entry(system, i, k) * entry(system, j, k);
            if (j < i)
                entry(system, i, j) = rest * entry(system, j, j);
            else
                entry(system, i, i) = rest > 0 ? 1 / std::sqrt(rest) : 0;
        }
    }
}

// Adds to the bodies' motions the least, by mass, that changes each row by its `multipliers`.
void solve(LinkSystem& system) {
    factorise(system);
    std::vector<double>& x = system.multipliers;
    for (size_t i = 0; i < x.size(); ++i) {
        for (size_t k = system.rows[i].firstColumn; k < i; ++k) x[i] -= entry(system, i, k) * x[k];
        x[i] *= entry(system, i, i);
    }
    for (size_t i = x.size(); i-- > 0;) {
        const Row& row = system.rows[i];
        x[i] *= entry(system, i, i);
        for (size_t k = row.firstColumn; k < i; ++k) x[k] -= entry(system, i, k) * x[i];
        for (uint32_t end = 0; end < row.ends; ++end) {
            SpinAndMove& motion = system.bodies[row.slots[end]].motion;
            motion.spin += row.response[end].spin * float(x[i]);
            motion.move += row.response[end].move * float(x[i]);
        }
    }
}

void advance(LinkChain& chain, float dt, float frictionTime) {
    constexpr float leastDampedSpin = 0.001f;
    LinkSystem& system = chain.system;
    fillRows(chain);
    for (size_t slot = 0; slot < system.bodies.size(); ++slot) {
        const Prop& prop = *chain.chainProps[slot];
        LinkSystem::Body& body = system.bodies[slot];
        Vec3 spin = prop.angularVelocity;
        if (lengthVec3(spin) > leastDampedSpin)
            spin *= std::pow(1 - std::clamp(prop.linkFriction, 0.0f, 1.0f), frictionTime);
        body.motion = {spin + body.inverseInertia * prop.subStepTorque * dt,
                       prop.velocity + prop.subStepForce * (dt / prop.mass)};
    }
    for (size_t i = 0; i < system.rows.size(); ++i) {
        const Row& row = system.rows[i];
        system.multipliers[i] = 0;
        for (uint32_t end = 0; end < row.ends; ++end)
            system.multipliers[i] -=
                product(row.weights[end], system.bodies[row.slots[end]].motion);
    }
    solve(system);
    for (size_t slot = 0; slot < system.bodies.size(); ++slot) {
        Prop& prop = *chain.chainProps[slot];
        prop.position += prop.velocity * dt;
        prop.orientation = turnedBy(prop.orientation, prop.angularVelocity * dt);
        prop.angularVelocity = system.bodies[slot].motion.spin;
        prop.velocity = system.bodies[slot].motion.move;
    }
}

void closeGaps(LinkChain& chain) {
    LinkSystem& system = chain.system;
    fillRows(chain);
    for (LinkSystem::Body& body : system.bodies) body.motion = {};
    for (size_t i = 0; i < system.rows.size(); ++i) system.multipliers[i] = system.rows[i].gap;
    solve(system);

    // The equations hold for small turns only. A rope that cannot reach asks for any turn.
    constexpr float greatestTurn = 0.2f;
    float turn = greatestTurn;
    for (const LinkSystem::Body& body : system.bodies)
        turn = std::max(turn, lengthVec3(body.motion.spin));
    const float share = greatestTurn / turn;
    for (size_t slot = 0; slot < system.bodies.size(); ++slot) {
        Prop& prop = *chain.chainProps[slot];
        prop.position += system.bodies[slot].motion.move * share;
        prop.orientation = turnedBy(prop.orientation, system.bodies[slot].motion.spin * share);
    }
}

} // namespace

void stepLinkChain(LinkChain& chain, float dt, float frictionTime) {
    if (!chain.isPrepared) prepareSystem(chain);
    advance(chain, dt, frictionTime);
    closeGaps(chain);
}

} // namespace korvane
