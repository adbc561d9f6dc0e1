#include "modelling/height_field.h"

#include <algorithm>

#include "core/normals.h"
#include "modelling/new_mesh.h"

namespace korvane {
namespace {

// The columns or rows of one vertex. A picture smaller than the grid gives several the same one.
struct TexelRun {
    TexelRun(size_t block, size_t blocks, size_t texels)
        : begin(block * texels / blocks), end(std::max(begin + 1, (block + 1) * texels / blocks)) {}

    size_t begin, end;
};

float meanDarkness(std::span<const uint8_t> texels, size_t width, TexelRun columns, TexelRun rows) {
    uint64_t sum = 0;
    for (size_t row = rows.begin; row < rows.end; ++row)
        for (size_t column = columns.begin; column < columns.end; ++column)
            sum += 255 - texels[row * width + column];
    return float(double(sum) / double((rows.end - rows.begin) * (columns.end - columns.begin)));
}

} // namespace

Object buildHeightField(std::span<const uint8_t> texels, uint32_t width,
                        const HeightFieldShape& shape) {
    const uint32_t n = shape.side, cells = n - 1;
    Object mesh = startMesh(size_t(n) * n, 2 * size_t(cells) * cells);
    for (uint32_t z = 0; z < n; ++z) {
        for (uint32_t x = 0; x < n; ++x) {
            float level = meanDarkness(texels, width, {x, n, width}, {z, n, texels.size() / width});
            if (level < float(shape.cutLevel)) level = 0;
            // From above one sees z grow towards the top of a picture, from below towards its end.
            const float place = shape.facesUp ? float(cells - z) : float(z);
            addVertex(mesh, {float(x), level * shape.yPerLevel, place},
                      Vec2{float(x), float(z)} / float(cells));
        }
    }
    for (uint32_t z = 0; z < cells; ++z)
        for (uint32_t a = z * n; a < z * n + cells; ++a)
            addQuad(mesh, {a, a + 1, a + n + 1, a + n});
    computeObjectNormals(mesh);
    centreObjectOnCentroid(mesh);
    return mesh;
}

} // namespace korvane
