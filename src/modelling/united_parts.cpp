#include "modelling/united_parts.h"

#include "core/enclosure.h"
#include "core/face_walks.h"
#include "core/object_geometry.h"
#include "core/partial_copies.h"
#include "modelling/combination.h"
#include "modelling/joined_mesh.h"
#include "modelling/object_solids.h"

namespace korvane {
namespace {

std::vector<Object> partsOf(const Object& object) {
    const JoinedMesh mesh(object, float(roundingOf(object)));
    Object whole = copyWholeObject(object);
    whole.faces.clear();
    for (const uint32_t source : mesh.sources) whole.faces.push_back(object.faces[source]);
    setAllFaceTags(whole, 0);
    const FaceNeighbours neighbours = findFaceNeighbours(mesh.faces);
    std::vector<Object> parts;
    for (uint32_t seed = 0; seed < whole.faceCount(); ++seed) {
        if (whole.faces[seed].tag != 0) continue;
        const uint32_t tag = uint32_t(parts.size()) + 1;
        tagConnectedFaces(whole, neighbours, seed, tag);
        parts.push_back(duplicateTaggedFaces(whole, tag));
    }
    return parts;
}

} // namespace

std::optional<Object> withPartsUnited(const Object& object) {
    constexpr size_t mostFaces = 2000;
    if (object.solid || object.faces.size() > mostFaces || !isClosed(object)) return std::nullopt;
    std::vector<Object> parts = partsOf(object);
    if (parts.size() < 2) return std::nullopt;
    Plan plan;
    plan.a = plan.b = KeptPart::outside;
    plan.touch = SurfaceCrossing::Touch::grows;
    Object united = std::move(parts[0]);
    for (size_t i = 1; i < parts.size(); ++i) {
        const Object& part = parts[i];
        if (facesLookInwards(part) != facesLookInwards(united)) return std::nullopt;
        auto pieces = combine({united, united, united}, {part, part, part}, plan);
        if (!pieces) return std::nullopt;
        if (!pieces->a) pieces->a.swap(pieces->b);
        united = *std::move(pieces->a);
        if (pieces->b) appendMesh(*pieces->b, united);
    }
    return united;
}

} // namespace korvane
