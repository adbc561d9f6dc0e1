// Parts a mesh into flat regions that look like one piece: connected, in one plane, with one
// material and one texture mapping.
#pragma once

#include <span>

#include "modelling/rebuild.h"
#include "modelling/welded_mesh.h"

namespace korvane {

class FlatRegions {
public:
    FlatRegions(const Object& object, const WeldedMesh& mesh, const RebuildOptions& options);

    // In the order of their first faces. Faces without width go with a neighbour, or into no region
    // when they have none and borders need not be kept.
    uint32_t count() const { return uint32_t(regions_.size()); }
    std::span<const uint32_t> facesOf(uint32_t region) const {
        return std::span(faces_).subspan(regions_[region].first, regions_[region].count);
    }

    // The largest face, whose plane and texture mapping the region has.
    uint32_t seedOf(uint32_t region) const { return regions_[region].seed; }

    bool isSliver(uint32_t face) const { return isSliver_[face]; }

    // The edges across which there is no face, as their faces hold them.
    const std::vector<EdgeEntry>& openEdges() const { return openEdges_; }

private:
    struct Region {
        uint32_t seed, first, count;
    };

    std::vector<Region> regions_;
    std::vector<uint32_t> faces_; // of one region after the other, in index order
    std::vector<bool> isSliver_;
    std::vector<EdgeEntry> openEdges_;
};

} // namespace korvane
