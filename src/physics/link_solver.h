// Moves the bodies of a chain so that its joints hold: Lagrange multipliers, from a Cholesky
// factorisation within the band that the order of the links leaves.
#pragma once

#include <vector>

#include "physics/physic_body.h"

namespace korvane {

// Holds a point of one body to a point of another, or to a fixed point of the world.
struct PropLink {
    Prop* bodyA = nullptr;
    Prop* bodyB = nullptr; // none for an anchor
    Vec3 attachA, attachB; // in the frames of the bodies; for an anchor the second is in the world
    uint32_t slotA = 0, slotB = 0; // in `chainProps`
    bool holdsTwist = true; // also keeps the bodies from spinning about the line to the joint
};

// A motion of one body, or what one equation asks of it.
struct SpinAndMove {
    Vec3 spin, move;
};

// The working tables of a chain: a system of equations, three or four for each link.
struct LinkSystem {
    struct Body {
        Matrix4 rotation;
        InverseInertia inverseInertia;
        SpinAndMove motion;
    };
    struct Row {
        uint32_t ends = 0; // 1 for an anchor, else 2
        std::array<uint32_t, 2> slots{};
        std::array<SpinAndMove, 2> weights, response;
        float gap = 0;
        size_t firstColumn = 0; // the first row that shares a body with it
        size_t start = 0;       // where that column stands in `factor`
    };

    std::vector<Body> bodies;
    std::vector<Row> rows;
    std::vector<double> factor, multipliers;
};

struct LinkChain {
    std::vector<PropLink> links;
    std::vector<Prop*> chainProps; // each body once, as they first appear
    LinkSystem system;
    bool isPrepared = false; // `system` has the shape of these links
};

// One sub-step: advances the bodies, gives them the velocities that the joints allow under their
// forces, and closes the gaps. Links that contradict each other share what remains open. The bodies
// lose the `linkFriction` of so many usual sub-steps.
void stepLinkChain(LinkChain& chain, float dt, float frictionTime);

} // namespace korvane
