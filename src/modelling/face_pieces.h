// Makes one mesh without cracks of faces that were cut each on its own.
#pragma once

#include <span>

#include "modelling/polygon_clipping.h"

namespace korvane {

struct FacePiece {
    uint32_t face = 0, tag = 0;
    CsgPolygon polygon; // u and v are the shares of the second and third corner of the face
};

// The pieces come face after face. Corners that nearly meet are joined, and a corner that lies on
// the edge of another piece becomes a corner of that too. The result has no normals.
Object joinFacePieces(const Object& source, std::span<const FacePiece> pieces);

} // namespace korvane
