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
    if (object.frameCount() > 0)
        return refused("The object is animated: its frames can not follow a new triangulation.");
    Object copy = duplicateObject(object);
    scaleObject(copy, 1 / factor);
    Object result =
        optimizeObject(weldObjectVertices(precision.weldEpsilon, precision.distanceEpsilon, copy));
    if (result.faces.empty()) return duplicateObject(object);
    scaleObject(result, factor);
    return result;
}

void clearFaceTags(Object& object) {
    for (Face& face : object.faces) {
        face.tag = 0;
        face.group = 0;
    }
}

} // namespace korvane
