#include "modelling/face_editing.h"

#include <algorithm>
#include <functional>
#include <numeric>
#include <optional>

#include "core/boundary.h"
#include "core/mesh_limits.h"
#include "core/normals.h"
#include "core/point3.h"
#include "core/selection.h"
#include "core/vertex_copy.h"
#include "core/weld_map.h"
#include "modelling/purify.h"

namespace korvane {
namespace {

// Appends a copy of each selected vertex and selects these instead. Gives the copy of each vertex.
std::vector<uint32_t> selectCopies(Object& mesh) {
    std::vector<uint32_t> copyOf(mesh.vertices.size());
    for (uint32_t i = 0; i < copyOf.size(); ++i) {
        mesh.vertices[i].mark = 0;
        if (!mesh.vertices[i].selectMark) continue;
        copyOf[i] = appendVertexCopy(mesh, i);
        mesh.vertices[i].selectMark = 0;
    }
    return copyOf;
}

Result<Object> withinLimits(Object mesh) {
    if (const auto fits = checkMeshSize(mesh.vertices.size(), mesh.faces.size()); !fits)
        return fits.refusal();
    return mesh;
}

} // namespace

Result<Object> extrudeSelectedFaces(const Object& source) {
    Object mesh = duplicateObject(source);
    const auto firstLifted =
        std::stable_partition(mesh.faces.begin(), mesh.faces.end(), std::not_fn(isSelected));
    const std::span<Face> lifted(firstLifted, mesh.faces.end());

    std::vector<Triangle> region;
    for (const Face& face : lifted) region.push_back(face.indices);
    const EdgeMap edges(region);
    const EdgeSet outline = findBoundary(region);

    // Where something stays below, a copy goes up. All others go up themselves.
    for (Vertex& vertex : mesh.vertices) vertex.selectMark = 0;
    for (const EdgeEntry& edge : outline.open)
        mesh.vertices[edge.a].selectMark = mesh.vertices[edge.b].selectMark = 1;
    for (const Face& face : std::span(mesh.faces.begin(), firstLifted))
        for (const uint32_t index : face.indices) mesh.vertices[index].selectMark = 1;
    std::vector<bool> isLifted(mesh.vertices.size());
    for (const Triangle& triangle : region)
        for (const uint32_t index : triangle) isLifted[index] = true;
    for (size_t i = 0; i < isLifted.size(); ++i) mesh.vertices[i].selectMark &= isLifted[i];
    std::vector<uint32_t> copyOf = selectCopies(mesh);
    for (Face& face : lifted)
        for (uint32_t& index : face.indices) {
            if (copyOf[index] == 0) copyOf[index] = index;
            index = copyOf[index];
            mesh.vertices[index].selectMark = 1;
        }

    std::vector<Face> walls;
    for (const EdgeEntry& edge : outline.open) {
        const Face& beside = lifted[edges.facesWith(edge.a, edge.b).front()];
        Face wall{
            .colour = beside.colour, .texture = lifted.back().texture, .texture2 = beside.texture2};
        wall.indices = {edge.a, edge.b, copyOf[edge.b]};
        walls.push_back(wall);
        wall.indices = {edge.a, copyOf[edge.b], copyOf[edge.a]};
        walls.push_back(wall);
    }
    mesh.faces.insert(mesh.faces.end(), walls.begin(), walls.end());
    clearFaceTags(mesh);
    computeAllNormals(mesh);
    return withinLimits(std::move(mesh));
}

Result<Object> duplicateSelectedVertices(const Object& source) {
    Object mesh = duplicateObject(source);
    selectCopies(mesh);
    return withinLimits(std::move(mesh));
}

void gatherSelectedVertices(Object& mesh) {
    std::vector<uint32_t> selected;
    for (uint32_t i = 0; i < mesh.vertexCount(); ++i)
        if (mesh.vertices[i].selectMark) selected.push_back(i);
    const auto gather = [&](auto& vertices, auto position) {
        Point3 sum;
        for (const uint32_t i : selected) sum = sum + toPoint3(vertices[i].*position);
        const Vec3 middle = toVec3(sum * (1 / double(selected.size())));
        for (const uint32_t i : selected) vertices[i].*position = middle;
    };
    gather(mesh.vertices, &Vertex::localPosition);
    for (MorphFrame& frame : mesh.morphFrames) gather(frame.vertices, &MorphVertex::position);
}

Object mergeSelectedVertices(const Object& source) {
    WeldMap weld(source.vertices.size());
    std::iota(weld.begin(), weld.end(), 0u);
    std::optional<uint32_t> first;
    for (uint32_t i = 0; i < source.vertexCount(); ++i) {
        if (!source.vertices[i].selectMark) continue;
        if (!first) first = i;
        weld[i] = *first;
    }
    Object result = mergeVertices(source, weld, CollapsedFaces::withTwoEqualCorners);
    computeAllNormals(result);
    return result;
}

} // namespace korvane
