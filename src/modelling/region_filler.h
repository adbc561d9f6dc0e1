// The work behind rebuilding a mesh: finds its flat regions, leaves out the vertices that none of
// them needs, and fills each region anew.
#pragma once

#include "core/normals.h"
#include "modelling/constrained_delaunay.h"
#include "modelling/flat_regions.h"
#include "modelling/straight_runs.h"

namespace korvane {

class RegionFiller {
public:
    RegionFiller(const Object& source, JoinedMesh mesh, const RebuildOptions& options);

    // The new mesh, or with a tag the regions of that tag only. It still needs normals.
    Object result(uint32_t tag = allTags) const;

    // Whether some keep their faces because their outlines could not be filled.
    bool hasFailedRegions() const;

private:
    using Edge = ConstrainedDelaunay::Edge;

    struct Outline {
        uint32_t first = 0, count = 0; // among the edges
    };

    struct Filling {
        uint32_t first = 0, count = 0; // among the triangles
        uint32_t vertexCount = 0;      // about
        bool isOld = false;            // the region keeps its faces
        bool failed = false;
    };

    void findOutlines();
    void closeSeams();
    std::span<const Edge> outlineOf(uint32_t region) const {
        return std::span(edges_).subspan(outlines_[region].first, outlines_[region].count);
    }
    bool fill(uint32_t region); // false when it must keep its faces
    void appendRegion(uint32_t region, Object& result, std::vector<uint32_t>& newIndex,
                      std::vector<uint32_t>& corners, std::vector<bool>& isOnTexture) const;

    const Object& source_;
    RebuildOptions options_;
    JoinedMesh mesh_;
    FlatRegions regions_;
    std::vector<Point3> places_; // of the points of the joined mesh
    std::vector<Outline> outlines_;
    std::vector<Edge> edges_;
    StraightRuns runs_;
    std::vector<Filling> fillings_;
    std::vector<Triangle> triangles_;
    ConstrainedDelaunay delaunay_;
};

} // namespace korvane
