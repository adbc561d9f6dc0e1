#include "core/edge_map.h"

namespace korvane {

EdgeMap::EdgeMap(std::span<const Triangle> triangles) : edges_(triangles.size() * 3 / 2) {
    sides_.reserve(3 * triangles.size());
    for (const Triangle& corners : triangles) {
        for (int edge = 0; edge < 3; ++edge) {
            const uint32_t a = corners[edge], b = corners[(edge + 1) % 3];
            const uint32_t number = edges_.add(a, b);
            sides_.push_back(2 * number + (edges_.edges()[number].a != a));
        }
    }

    starts_.assign(2 * edges_.edges().size() + 1, 0);
    for (const uint32_t side : sides_) ++starts_[side + 1];
    for (size_t side = 1; side < starts_.size(); ++side) starts_[side] += starts_[side - 1];
    faces_.resize(sides_.size());
    std::vector<uint32_t> next(starts_.begin(), starts_.end() - 1);
    for (size_t i = 0; i < sides_.size(); ++i) faces_[next[sides_[i]]++] = uint32_t(i / 3);
}

std::span<const uint32_t> EdgeMap::facesOfSide(uint32_t side) const {
    return std::span(faces_).subspan(starts_[side], starts_[side + 1] - starts_[side]);
}

std::span<const uint32_t> EdgeMap::facesWith(uint32_t a, uint32_t b) const {
    const int32_t number = edges_.findEdgeInList(a, b);
    if (number < 0) return {};
    return facesOfSide(2 * uint32_t(number) + (edges()[number].a != a));
}

int32_t EdgeMap::faceAcross(uint32_t face, int edge) const {
    const uint32_t side = sides_[3 * size_t(face) + edge];
    const EdgeEntry& entry = edges()[side / 2];
    // An edge between one vertex and itself is its own reverse.
    for (const uint32_t other : facesOfSide(entry.a == entry.b ? side : side ^ 1))
        if (other != face) return int32_t(other);
    return -1;
}

FaceNeighbours findFaceNeighbours(std::span<const Triangle> triangles) {
    const EdgeMap map(triangles);
    FaceNeighbours neighbours(triangles.size());
    for (uint32_t face = 0; face < neighbours.size(); ++face)
        neighbours[face] = {map.findFaceAcrossEdgeAB(face), map.findFaceAcrossEdgeBC(face),
                            map.findFaceAcrossEdgeCA(face)};
    return neighbours;
}

} // namespace korvane
