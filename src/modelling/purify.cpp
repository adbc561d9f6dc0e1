#include "modelling/purify.h"

#include "core/object_geometry.h"
#include "core/precision.h"
#include "core/weld.h"
#include "modelling/rebuild.h"

namespace korvane {
namespace {

void scaleObject(Object& object, float factor) {
    Placement placement;
    scaleMatrix4(placement.positions, {factor, factor, factor});
    applyMatrixToObject(object, placement);
}

} // namespace

// At 1 / factor of its size, every fixed tolerance of the steps is `factor` times as large.
Result<Object> purifyObject(const Object& object, float factor) {
    if (!(factor > 0)) return refused("The size factor must be above 0.");
    if (const auto still = checkNotAnimated(object); !still) return still.refusal();
    Object copy = duplicateObject(object);
    scaleObject(copy, 1 / factor);
    Object result =
        optimizeObject(weldObjectVertices(precision.weldEpsilon, precision.distanceEpsilon, copy));
    if (result.faces.empty()) return duplicateObject(object);
    scaleObject(result, factor);
    result.solid = object.solid; // not rounded twice
    return result;
}

Result<void> checkNotAnimated(const Object& object) {
    if (object.morphFrames.empty()) return {};
    return refused("The object is animated: its frames can not follow a new triangulation.");
}

void clearFaceTags(Object& object) {
    for (Face& face : object.faces) {
        face.tag = 0;
        face.group = 0;
    }
}

void clearSelectionAndMarks(Object& object) {
    clearFaceTags(object);
    for (Vertex& vertex : object.vertices) vertex.mark = vertex.selectMark = 0;
}

void clearFaceMarks(Object& object) {
    clearFaceTags(object);
    for (Face& face : object.faces) face.selectMark = 0;
}

} // namespace korvane
