#include "core/vertex_copy.h"

namespace korvane {

uint32_t appendVertexCopy(Object& object, uint32_t vertex) {
    const auto extend = [&](auto& values) {
        if (vertex >= values.size()) return; // the deformation has not been set up
        const auto value = values[vertex];
        values.push_back(value);
    };
    extend(object.vertices);
    for (MorphFrame& frame : object.morphFrames) extend(frame.vertices);
    extend(object.deformVectorsA);
    extend(object.deformVectorsB);
    return object.vertexCount() - 1;
}

} // namespace korvane
