#include "core/edge_map.h"

namespace korvane {

EdgeMap::EdgeMap(std::span<const Triangle> triangles) : m_edges(triangles.size() * 3 / 2) {
    m_sides.reserve(3 * triangles.size());
    for (const Triangle& corners : triangles) {
        for (int edge = 0; edge < 3; ++edge) {
            const uint32_t a = corners[edge], b = corners[(edge + 1) % 3];
            const uint32_t number = m_edges.add(a, b);
            m_sides.push_back(2 * number + (m_edges.edges()[number].a != a));
        }
    }

    m_starts.assign(2 * m_edges.edges().size() + 1, 0);
    for (const uint32_t side : m_sides) ++m_starts[side + 1];
    for (size_t side = 1; side < m_starts.size(); ++side) m_starts[side] += m_starts[side - 1];
    m_faces.resize(m_sides.size());
    std::vector<uint32_t> next(m_starts.begin(), m_starts.end() - 1);
    for (size_t i = 0; i < m_sides.size(); ++i) m_faces[next[m_sides[i]]++] = uint32_t(i / 3);
}

std::span<const uint32_t> EdgeMap::facesOfSide(uint32_t side) const {
    return std::span(m_faces).subspan(m_starts[side], m_starts[side + 1] - m_starts[side]);
}

std::span<const uint32_t> EdgeMap::facesWith(uint32_t a, uint32_t b) const {
    const int32_t number = m_edges.find(a, b);
    if (number < 0) return {};
    return facesOfSide(2 * uint32_t(number) + (edges()[number].a != a));
}

int32_t EdgeMap::faceAcross(uint32_t face, int edge) const {
    const uint32_t side = m_sides[3 * size_t(face) + edge];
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
        for (int edge = 0; edge < 3; ++edge) neighbours[face][edge] = map.faceAcross(face, edge);
    return neighbours;
}

} // namespace korvane
