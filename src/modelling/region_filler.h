// The work behind rebuilding a mesh: finds its flat regions, leaves out the vertices that none of
// them needs, and fills each region anew.
#pragma once

#include "core/normals.h"
#include "modelling/directed_edges.h"
#include "modelling/flat_regions.h"
#include "modelling/straight_runs.h"

namespace korvane {

// A mesh whose flat regions were filled anew, each with vertices of its own.
struct FilledMesh {
    static constexpr uint32_t noSource = ~0u; // a corner that only the other side of a seam had

    Object object;                 // still needs normals
    std::vector<uint32_t> sources; // the vertex of the old mesh that each vertex stands for
};

// How a mesh that is a part of a larger one ends.
struct OpenBorders {
    std::vector<DirectedEdge> continued; // behind these edges it goes on as it is
    std::vector<bool> staysThere;        // of each point: others may have a corner there, too
};

class RegionFiller {
public:
    RegionFiller(const Object& source, WeldedMesh mesh, const RebuildOptions& options,
                 const OpenBorders& borders = {});

    // With a tag the regions of that tag only.
    FilledMesh result(uint32_t tag = allTags) const;

    // Whether some keep their faces because their outlines could not be filled.
    bool hasFailedRegions() const;

private:
    using Edge = DirectedEdge;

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
    void closeSeams(std::span<const Edge> continued);
    std::span<const Edge> outlineOf(uint32_t region) const {
        return std::span(edges_).subspan(outlines_[region].first, outlines_[region].count);
    }
    bool fill(uint32_t region); // false when it must keep its faces
    void appendRegion(uint32_t region, FilledMesh& filled, std::vector<uint32_t>& newIndex,
                      std::vector<uint32_t>& corners, std::vector<bool>& isOnTexture) const;

    const Object& source_;
    RebuildOptions options_;
    WeldedMesh mesh_;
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
