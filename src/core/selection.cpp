#include "core/selection.h"

#include <algorithm>

#include "core/matrix_builders.h"
#include "core/normals.h"
#include "core/object_geometry.h"

namespace korvane {
namespace {

// The directions across and along a normal.
struct Basis {
    explicit Basis(Vec3 normal)
        : axes{computeBasisAxis(normal, 0), computeBasisAxis(normal, 1), normalizeVec3(normal)} {}

    std::array<Vec3, 3> axes;
};

Vec3 carryOver(Vec3 step, const Basis& from, const Basis& to) {
    Vec3 carried;
    for (int k = 0; k < 3; ++k) carried += to.axes[k] * dotVec3(step, from.axes[k]);
    return carried;
}

// For each selected vertex the one by whose normals it moves in the frames: the first at its place
// that has one. So no frame tears where the texture has a seam.
std::vector<uint32_t> guidesOfSelected(const Object& object) {
    const std::vector<uint32_t> placeOf = buildCoincidentVertexTable(object).placeOf;
    constexpr uint32_t none = ~0u;
    std::vector<uint32_t> first(placeOf.size(), none), guides(placeOf.size());
    for (uint32_t i = 0; i < guides.size(); ++i)
        if (const Vertex& vertex = object.vertices[i];
            vertex.selectMark && vertex.normal != Vec3{} && first[placeOf[i]] == none)
            first[placeOf[i]] = i;
    for (uint32_t i = 0; i < guides.size(); ++i)
        guides[i] = first[placeOf[i]] == none ? i : first[placeOf[i]];
    return guides;
}

using Middle = std::array<double, 3>;

struct Selected {
    std::vector<Vec3> positions;
    Middle middle{};
};

Selected selectedVertices(const Object& object) {
    Selected selected;
    for (const Vertex& vertex : object.vertices) {
        if (!vertex.selectMark) continue;
        selected.positions.push_back(vertex.localPosition);
        for (int axis = 0; axis < 3; ++axis) selected.middle[axis] += vertex.localPosition[axis];
    }
    if (!selected.positions.empty())
        for (double& coordinate : selected.middle) coordinate /= double(selected.positions.size());
    return selected;
}

// `reshape` gives a vertex its new offset from the middle of the selection.
template <class Reshape>
void reshapeSelection(Object& object, Reshape reshape) {
    std::vector<uint32_t> selected;
    for (uint32_t i = 0; i < object.vertexCount(); ++i)
        if (object.vertices[i].selectMark) selected.push_back(i);
    if (selected.empty()) return;

    const auto reshapeAll = [&](auto positionOf) {
        Middle sum{};
        for (const uint32_t i : selected)
            for (int axis = 0; axis < 3; ++axis) sum[axis] += positionOf(i)[axis];
        Vec3 middle;
        for (int axis = 0; axis < 3; ++axis)
            middle[axis] = float(sum[axis] / double(selected.size()));
        for (const uint32_t i : selected) positionOf(i) = middle + reshape(positionOf(i) - middle);
    };
    reshapeAll([&](uint32_t i) -> Vec3& { return object.vertices[i].localPosition; });
    for (MorphFrame& frame : object.morphFrames)
        reshapeAll([&](uint32_t i) -> Vec3& { return frame.vertices[i].position; });
}

} // namespace

void moveSelectedVertices(Object& object, Vec3 by) {
    const Vec3 step = by * 0.25f;
    const std::vector<uint32_t> guides =
        object.morphFrames.empty() ? std::vector<uint32_t>() : guidesOfSelected(object);
    for (uint32_t i = 0; i < guides.size(); ++i) {
        if (!object.vertices[i].selectMark) continue;
        const Vec3 normal = object.vertices[guides[i]].normal;
        const Basis base(normal);
        for (MorphFrame& frame : object.morphFrames) {
            const Vec3 ownNormal = frame.vertices[guides[i]].normal;
            const bool hasFaces = normal != Vec3{} && ownNormal != Vec3{};
            frame.vertices[i].position += hasFaces ? carryOver(step, base, Basis(ownNormal)) : step;
        }
    }
    for (Vertex& vertex : object.vertices)
        if (vertex.selectMark) vertex.localPosition += step;
}

void scaleSelectedVertices(Vec3 direction, float amount, Object& object) {
    const float radius = computeBoundingRadius(object);
    object.boundingRadius = radius;
    if (!(radius > 0 && radius + amount > 0)) return;
    const float scale = (radius + amount) / radius;
    reshapeSelection(object, [&](Vec3 offset) {
        const Vec3 along = direction * dotVec3(direction, offset);
        return along + (offset - along) * scale;
    });
}

void turnSelectedVertices(Object& object, Vec3 degrees) {
    Matrix4 turn;
    rotateMatrix4EulerDegrees(turn, degrees);
    reshapeSelection(object, [&](Vec3 offset) { return transformDirectionMatrix4(offset, turn); });
}

std::array<Vec3, 3> computeSelectionPrincipalAxes(const Object& object) {
    const Selected selected = selectedVertices(object);
    if (selected.positions.empty()) return {};
    double spread[3][3] = {};
    for (const Vec3 p : selected.positions)
        for (int i = 0; i < 3; ++i)
            for (int j = 0; j < 3; ++j)
                spread[i][j] += (p[i] - selected.middle[i]) * (p[j] - selected.middle[j]);
    // Scaled, so that the size of the selection plays no part.
    const double trace = spread[0][0] + spread[1][1] + spread[2][2];
    Matrix4 scaled;
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j) scaled(i, j) = trace > 0 ? float(spread[i][j] / trace) : 0;
    const Matrix4 axes = jacobiEigenvectorsMatrix3(scaled);
    std::array<Vec3, 3> rows;
    for (int i = 0; i < 3; ++i) rows[i] = normalizeVec3({axes(i, 0), axes(i, 1), axes(i, 2)});
    return rows;
}

bool isAnyFaceSelected(const Object& object) {
    return std::ranges::any_of(object.faces, isSelected);
}

uint32_t selectTaggedFaces(Object& object) {
    uint32_t selected = 0;
    for (Face& face : object.faces) {
        face.tag = face.group;
        selected += isSelected(face);
    }
    return selected;
}

} // namespace korvane
