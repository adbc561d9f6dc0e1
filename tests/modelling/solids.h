// Solids and the measures of what booleans make of them.
#pragma once

#include "../core/closed_shapes.h"
#include "core/flip.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/weld.h"
#include "modelling/booleans.h"

namespace korvane {

// Looks inwards, as the commands create shapes.
inline Object boxBetween(Vec3 low, Vec3 high) {
    Object box = cubeMesh();
    for (Vertex& vertex : box.vertices)
        for (int axis = 0; axis < 3; ++axis)
            vertex.localPosition[axis] = vertex.localPosition[axis] < 0 ? low[axis] : high[axis];
    flipObjectFaces(box, true);
    computeObjectNormals(box);
    return box;
}

// Both pieces as one mesh, in world space.
inline Object wholeOf(const BooleanPieces& pieces) {
    Object whole;
    for (const auto* piece : {&pieces.a, &pieces.b}) {
        if (!*piece) continue;
        Object part = duplicateObject(**piece);
        bakeObjectTransform(part);
        const uint32_t first = whole.vertexCount();
        whole.vertices.insert(whole.vertices.end(), part.vertices.begin(), part.vertices.end());
        for (Face face : part.faces) {
            for (uint32_t& index : face.indices) index += first;
            whole.faces.push_back(face);
        }
    }
    return whole;
}

// By position; `factor` times the usual tolerance.
inline Measures joinedMeasures(const Object& object, float factor = 3) {
    return measuresOf(mergeVerticesByPosition(object, factor));
}

} // namespace korvane
