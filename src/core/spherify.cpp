#include "core/spherify.h"

#include "core/object_geometry.h"

namespace korvane {

Object spherifyObject(const Object& source) {
    const float radius = computeBoundingRadius(source);
    const auto moveOut = [&](Vec3& position) {
        const float length = lengthVec3(position);
        if (length > 0) position *= radius / length;
    };
    Object result = duplicateObject(source);
    for (Vertex& vertex : result.vertices) moveOut(vertex.localPosition);
    for (MorphFrame& frame : result.morphFrames)
        for (MorphVertex& vertex : frame.vertices) moveOut(vertex.position);
    return result;
}

} // namespace korvane
