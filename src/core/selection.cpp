#include "core/selection.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "core/matrix_builders.h"
#include "core/object_geometry.h"

namespace korvane {
namespace {

using Middle = std::array<double, 3>;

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

// The selected vertices, and the others of their faces. A move of the selection leaves the shape of
// both as it is, so what is measured by it stays the same when the selection moves back.
std::array<std::vector<uint32_t>, 2> selectedAndNeighbours(const Object& object) {
    std::vector<bool> isNeighbour(object.vertexCount());
    for (const Face& face : object.faces)
        if (std::ranges::any_of(face.indices,
                                [&](uint32_t i) { return object.vertices[i].selectMark != 0; }))
            for (const uint32_t i : face.indices) isNeighbour[i] = true;
    std::array<std::vector<uint32_t>, 2> groups;
    for (uint32_t i = 0; i < object.vertexCount(); ++i)
        if (object.vertices[i].selectMark)
            groups[0].push_back(i);
        else if (isNeighbour[i])
            groups[1].push_back(i);
    return groups;
}

// The rotation that brings offsets closest to others, of whose products `sums` are the sums. Where
// several do, as for offsets along one line, it is the smallest.
Matrix4 closestTurn(const double (&sums)[3][3]) {
    double size = 0;
    for (const auto& row : sums)
        for (const double sum : row) size = std::max(size, std::abs(sum));
    Matrix4 turn;
    if (!(size > 0)) return turn;

    // Horn's absolute orientation by unit quaternions: the turn is the eigenvector of the largest
    // eigenvalue of this matrix. It is found by power iteration, squaring each time. What is added
    // to the diagonal leaves no eigenvalue below 0.
    const auto s = [&](int i, int j) { return float(sums[i][j] / size); };
    constexpr float shift = 6;
    const float xy = s(0, 1) + s(1, 0), yz = s(1, 2) + s(2, 1), zx = s(2, 0) + s(0, 2);
    const float x = s(1, 2) - s(2, 1), y = s(2, 0) - s(0, 2), z = s(0, 1) - s(1, 0);
    Matrix4 power{{shift + s(0, 0) + s(1, 1) + s(2, 2), x, y, z,   //
                   x, shift + s(0, 0) - s(1, 1) - s(2, 2), xy, zx, //
                   y, xy, shift - s(0, 0) + s(1, 1) - s(2, 2), yz, //
                   z, zx, yz, shift - s(0, 0) - s(1, 1) + s(2, 2)}};
    for (int doubling = 0; doubling < 12; ++doubling) {
        power = power * power;
        const float trace = power(0, 0) + power(1, 1) + power(2, 2) + power(3, 3);
        for (int i = 0; i < 4; ++i)
            for (int j = 0; j < 4; ++j) power(i, j) /= trace;
    }
    int row = 0;
    if (power(0, 0) < 0.01f) // about half a turn
        for (int i = 1; i < 4; ++i)
            if (power(i, i) > power(row, row)) row = i;
    const Quaternion q{power(row, 0), power(row, 1), power(row, 2), power(row, 3)};
    applyQuaternionToMatrix4(turn, (1 / lengthQuaternion(q)) * q);
    return turn;
}

// How the groups lie in the frame, against the shape that is shown.
Matrix4 turnOfFrame(const Object& object, const MorphFrame& frame,
                    std::span<const std::vector<uint32_t>> groups) {
    double sums[3][3] = {};
    for (const std::vector<uint32_t>& group : groups) {
        Middle shown{}, own{};
        for (const uint32_t i : group)
            for (int axis = 0; axis < 3; ++axis) {
                shown[axis] += object.vertices[i].localPosition[axis] / double(group.size());
                own[axis] += frame.vertices[i].position[axis] / double(group.size());
            }
        for (const uint32_t i : group)
            for (int j = 0; j < 3; ++j)
                for (int k = 0; k < 3; ++k)
                    sums[j][k] += (object.vertices[i].localPosition[j] - shown[j]) *
                                  (frame.vertices[i].position[k] - own[k]);
    }
    return closestTurn(sums);
}

} // namespace

void moveSelectedVertices(Object& object, Vec3 by) {
    const Vec3 step = by * 0.25f;
    if (!object.morphFrames.empty()) {
        const auto groups = selectedAndNeighbours(object);
        for (MorphFrame& frame : object.morphFrames) {
            const Matrix4 turn = turnOfFrame(object, frame, groups);
            for (const uint32_t i : groups[0])
                frame.vertices[i].position += transformDirectionMatrix4(step, turn);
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
    std::vector<Vec3> selected;
    for (const Vertex& vertex : object.vertices)
        if (vertex.selectMark) selected.push_back(vertex.localPosition);
    if (selected.empty()) return {};
    const Matrix4 axes = principalAxes(selected);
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
