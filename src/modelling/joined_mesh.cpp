#include "modelling/joined_mesh.h"

#include "core/mesh_arrays.h"
#include "core/weld_map.h"

namespace korvane {

JoinedMesh::JoinedMesh(const Object& object, float tolerance) : pointOf(object.vertices.size()) {
    const WeldMap weld = findWeld(positionsOf(object), tolerance, WeldRule::firstKept);
    for (uint32_t i = 0; i < weld.size(); ++i) {
        pointOf[i] = weld[i] == i ? uint32_t(vertexAt.size()) : pointOf[weld[i]];
        if (weld[i] == i) vertexAt.push_back(i);
    }
    faces.reserve(object.faces.size());
    sources.reserve(object.faces.size());
    for (uint32_t i = 0; i < object.faceCount(); ++i) {
        auto [a, b, c] = object.faces[i].indices;
        a = pointOf[a], b = pointOf[b], c = pointOf[c];
        if (a == b || b == c || c == a) continue;
        faces.push_back({a, b, c});
        sources.push_back(i);
    }
}

} // namespace korvane
