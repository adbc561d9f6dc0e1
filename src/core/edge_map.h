// Which faces hold a directed edge, in index order. Built once for a mesh and shared; it must
// be built again after every change of indices.
#pragma once

#include <array>
#include <span>

#include "core/edge_list.h"

namespace korvane {

using Triangle = std::array<uint32_t, 3>; // the vertex indices of a face, in winding order

class EdgeMap {
public:
    explicit EdgeMap(std::span<const Triangle> triangles);

    // The faces that hold the edge from a to b in this direction, lowest first.
    std::span<const uint32_t> facesWith(uint32_t a, uint32_t b) const;

    // The lowest face other than `face` that holds one of its edges reversed, or -1. Edge 0
    // runs from the first to the second corner, edge 2 from the third to the first.
    int32_t faceAcross(uint32_t face, int edge) const;
    int32_t findFaceAcrossEdgeAB(uint32_t face) const { return faceAcross(face, 0); }
    int32_t findFaceAcrossEdgeBC(uint32_t face) const { return faceAcross(face, 1); }
    int32_t findFaceAcrossEdgeCA(uint32_t face) const { return faceAcross(face, 2); }

    // All undirected edges, and the number of one edge of a face among them.
    const std::vector<EdgeEntry>& edges() const { return edges_.edges(); }
    uint32_t edgeOf(uint32_t face, int edge) const { return sides_[3 * size_t(face) + edge] / 2; }

private:
    std::span<const uint32_t> facesOfSide(uint32_t side) const;

    // A side is one direction of an edge: 2 * edge number, + 1 for the reverse of its entry.
    EdgeList edges_;
    std::vector<uint32_t> sides_; // of each edge of each face
    std::vector<uint32_t> starts_, faces_;
};

// The face across each of the three edges of every face, as `EdgeMap::faceAcross` gives it.
using FaceNeighbours = std::vector<std::array<int32_t, 3>>;
FaceNeighbours findFaceNeighbours(std::span<const Triangle> triangles);

} // namespace korvane
