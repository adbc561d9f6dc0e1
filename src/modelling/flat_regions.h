// Parts a mesh into flat regions that look like one piece: connected, in one plane, with one
// material and one texture mapping.
#pragma once

#include "modelling/joined_mesh.h"
#include "modelling/rebuild.h"

namespace korvane {

struct FlatRegions {
    static constexpr uint32_t none = ~0u;

    struct Region {
        uint32_t seed;               // its largest face, whose plane and mapping it has
        std::vector<uint32_t> faces; // in index order
    };

    FlatRegions(const Object& object, const JoinedMesh& mesh, const RebuildOptions& rules);

    // In the order of their first faces. Faces without width go with a neighbour, or into no region
    // when they have none.
    std::vector<Region> regions;
    std::vector<bool> isSliver; // of each face
};

} // namespace korvane
