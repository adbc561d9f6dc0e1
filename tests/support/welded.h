// Shapes come with seams; to be judged as solids, their vertices must be shared.
#pragma once

#include "core/mesh_arrays.h"
#include "core/normals.h"
#include "core/precision.h"
#include "core/weld_map.h"

namespace korvane {

// One vertex for all that are within `weldEpsilon` × `factor`, whatever their texture coordinates.
inline Object mergeVerticesByPosition(const Object& source, float factor = 1) {
    Object result = mergeVertices(
        source, findWeld(positionsOf(source), precision.weldEpsilon * factor, WeldRule::firstKept),
        CollapsedFaces::withTwoEqualCorners);
    for (Face& face : result.faces) face.cornerUv = {};
    computeFrameNormals(result);
    return result;
}

} // namespace korvane
