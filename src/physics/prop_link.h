// Joints between bodies. A chain is moved as a whole, so its links stand together.
#pragma once

#include <memory>
#include <vector>

#include "core/prop.h"

namespace korvane {

// Holds a point of one body to a point of another, or to a fixed point of the world.
struct PropLink {
    enum class Kind : uint32_t { pair = 1, anchor = 2 };

    Kind linkKind = Kind::pair;
    Prop* bodyA = nullptr;
    Prop* bodyB = nullptr;        // of a pair
    std::unique_ptr<Prop> anchor; // stands for the world in an anchor's equations
    Vec3 attachA, attachB;        // in the frames of the bodies, relative to their positions
    Vec3 anchorPoint;             // in the world
};

struct LinkChain {
    std::vector<PropLink> links;
    std::vector<Prop*> chainProps; // each body once, anchors included, as they first appear
};

} // namespace korvane
