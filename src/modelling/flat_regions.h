// Parts a mesh into flat regions that look like one piece: connected, in one plane, with one
// material and one texture mapping.
#pragma once

#include "modelling/joined_mesh.h"

namespace korvane {

struct RegionRules {
    bool byShapeAlone = false; // regions may change texture and mapping
    bool byTag = false;        // and end where the tag of the faces changes
};

// How the texture lies on a region.
class RegionMapping {
public:
    RegionMapping(const Object& object, const Face& face);

    Vec2 uvAt(Vec3 position) const { return at(position, uv_); }
    Vec2 lightmapUvAt(Vec3 position) const { return at(position, lightmapUv_); }

private:
    Vec2 at(Vec3 position, const std::array<Vec2, 3>& corners) const;

    Vec3 origin_, towardsB_, towardsC_; // a product with the last two gives the share of a corner
    std::array<Vec2, 3> uv_, lightmapUv_;
};

struct FlatRegions {
    static constexpr uint32_t none = ~0u;

    struct Region {
        uint32_t seed;               // its largest face, whose plane and mapping it has
        std::vector<uint32_t> faces; // in index order
    };

    FlatRegions(const Object& object, const JoinedMesh& mesh, const RegionRules& rules);

    // In the order of their first faces. Faces without width go with a neighbour, or into no region
    // when they have none.
    std::vector<Region> regions;
    std::vector<bool> isSliver; // of each face
};

} // namespace korvane
