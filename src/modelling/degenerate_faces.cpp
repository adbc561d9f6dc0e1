#include "modelling/degenerate_faces.h"

#include <algorithm>

#include "core/mesh_arrays.h"
#include "core/partial_copies.h"
#include "core/precision.h"
#include "core/triangle.h"
#include "core/weld.h"
#include "modelling/purify.h"
#include "modelling/rebuild.h"

namespace korvane {
namespace {

Object tidied(const Object& source) {
    return optimizeObject(
        weldObjectVertices(precision.weldEpsilon, precision.distanceEpsilon, source));
}

bool hasNoArea(const Object& object, const Face& face) {
    const float epsilon = precision.weldEpsilon;
    const auto [a, b, c] = cornersOfFace(object, face, &Vertex::localPosition);
    if (std::min({lengthVec3(b - a), lengthVec3(c - a), lengthVec3(c - b)}) <= epsilon) return true;
    const Vec3 across = normalizeVec3(c - a);
    const bool isLine = dotVec3(normalizeVec3(b - a), across) > 1 - epsilon &&
                        dotVec3(normalizeVec3(c - b), across) > 1 - epsilon;
    return isLine || lengthVec3(face.normal) < 0.5f;
}

} // namespace

Object eliminateDegenerateFaces(const Object& source) {
    Object mesh = tidied(source);
    // Neighbours go by vertex number, which flat regions do not share. By position, every acute
    // edge would count as a fold.
    const FaceNeighbours neighbours = findFaceNeighbours(trianglesOf(mesh));
    for (uint32_t i = 0; i < mesh.faceCount(); ++i) {
        Face& face = mesh.faces[i];
        const auto isFoldedOnto = [&](int32_t other) {
            return other >= 0 && dotVec3(face.normal, mesh.faces[other].normal) < 0;
        };
        face.tag = hasNoArea(mesh, face) || std::ranges::any_of(neighbours[i], isFoldedOnto);
    }
    Object result = tidied(duplicateTaggedFaces(mesh, 0));
    clearSelectionAndMarks(result);
    return result;
}

} // namespace korvane
