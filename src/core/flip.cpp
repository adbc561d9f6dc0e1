#include "core/flip.h"

#include "core/solid.h"

namespace korvane {

Object duplicateObjectFlipped(const Object& source) {
    Object result = duplicateObject(source);
    flipObjectFaces(result, true);
    for (Face& face : result.faces) std::swap(face.cornerUv[1], face.cornerUv[2]);
    return result;
}

void flipObjectFaces(Object& object, bool negateNormals) {
    for (Face& face : object.faces) {
        std::swap(face.indices[1], face.indices[2]);
        std::swap(face.neighbours[0], face.neighbours[2]); // the edge b-c is still the second
    }
    changeSolid(
        object, [&](Object& solid) { flipObjectFaces(solid, negateNormals); }, true);
    if (!negateNormals) return;
    for (Face& face : object.faces) face.normal = -face.normal;
    for (Vertex& vertex : object.vertices) vertex.normal = -vertex.normal;
    for (MorphFrame& frame : object.morphFrames)
        for (MorphVertex& vertex : frame.vertices) vertex.normal = -vertex.normal;
}

std::shared_ptr<const Solid> flippedSolid(const std::shared_ptr<const Solid>& solid) {
    if (!solid) return nullptr;
    const auto make = [solid] {
        Object mesh = copyWholeObject(solid->mesh());
        flipObjectFaces(mesh, true);
        return mesh;
    };
    return std::make_shared<const Solid>(make, *solid, flippedSolid(solid->openings));
}

} // namespace korvane
