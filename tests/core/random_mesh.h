// Meshes as people make them and as files bring them: a bent sheet or a closed ball, seams of
// doubled vertices, some of them a hair apart, and faces that have collapsed.
#pragma once

#include <cmath>
#include <random>

#include "core/object.h"

namespace korvane {

inline Object randomMesh(uint32_t seed, uint32_t columns = 9, uint32_t rows = 7) {
    std::mt19937 random(seed);
    const auto chance = [&](uint32_t oneIn) { return random() % oneIn == 0; };
    const bool closed = chance(2);

    Object object;
    const auto place = [&](uint32_t column, uint32_t row) -> Vec3 {
        if (!closed) return {float(column), float(row), column > columns / 2 ? 1.5f * column : 0};
        const float turn = 6.2831853f * float(column % columns) / float(columns);
        const float slope = 3.1415927f * float(row) / float(rows);
        return {3 * std::sin(slope) * std::cos(turn), 3 * std::cos(slope),
                3 * std::sin(slope) * std::sin(turn)};
    };
    std::vector<uint32_t> known((columns + 1) * (rows + 1), ~0u);
    const auto vertexAt = [&](uint32_t column, uint32_t row) {
        uint32_t& index = known[row * (columns + 1) + (closed ? column % columns : column)];
        if (index != ~0u && !chance(6)) return index;
        Vertex vertex;
        vertex.localPosition = place(column, row);
        if (chance(3)) vertex.localPosition.x += 4e-6f * float(random() % 5);
        vertex.uv = {float(random() % 4), float(random() % 4)};
        index = object.vertexCount();
        object.vertices.push_back(vertex);
        return index;
    };
    for (uint32_t row = 0; row < rows; ++row) {
        for (uint32_t column = 0; column < columns; ++column) {
            const uint32_t a = vertexAt(column, row), b = vertexAt(column + 1, row);
            const uint32_t c = vertexAt(column + 1, row + 1), d = vertexAt(column, row + 1);
            for (std::array<uint32_t, 3> corners : {std::array{a, b, c}, std::array{a, c, d}}) {
                if (chance(25)) corners[random() % 3] = corners[random() % 3];
                Face face;
                face.indices = corners;
                face.tag = row / 2;
                face.texture = int16_t(column % 3);
                object.faces.push_back(face);
            }
        }
    }
    return object;
}

} // namespace korvane
