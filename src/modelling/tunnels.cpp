#include "modelling/tunnels.h"

#include "core/normals.h"
#include "modelling/new_mesh.h"

namespace korvane {
namespace {

// The outline of the ends has `points` points: the two corners of the floor and an arch between
// them. `addEnds` fills both; the side of the last point begins at its first vertex.
template <class AddEnds>
Result<Object> buildTunnel(float width, float height, float depth, uint32_t points, uint32_t faces,
                           AddEnds addEnds) {
    auto mesh = startMesh(6 * size_t(points), faces, {width, height, depth});
    if (!mesh) return mesh;

    // An arch that would reach below the floor is flattened to fit above low walls.
    const float halfWidth = width / 2, halfHeight = height / 2;
    const bool isLow = height < halfWidth;
    const float wall = isLow ? 0.05f * height : (height - halfWidth) * 0.9f;
    const float archHeight = isLow ? 0.95f * height : halfWidth;

    std::vector<Vec2> outline{{halfWidth, halfHeight}};
    for (uint32_t k = 1; k + 1 < points; ++k) {
        const double angle = 3.14159265358979 * (k - 1) / (points - 3);
        outline.push_back({halfWidth * float(std::cos(angle)),
                           halfHeight - wall - archHeight * float(std::sin(angle))});
    }
    outline.push_back({-halfWidth, halfHeight});

    for (const float z : {-depth / 2, depth / 2}) {
        for (const Vec2 p : outline) {
            const float u = width > 0 ? (halfWidth + p.x) / width : 0;
            const float v = height > 0 ? (wall / 2 + halfWidth + p.y) / height : 0;
            addVertex(*mesh, {p.x, p.y, z}, {u, v});
        }
    }
    addEnds(*mesh);
    for (uint32_t k = 0; k < points; ++k) {
        const Vec2 p = outline[k], q = outline[(k + 1) % points];
        const uint32_t v = mesh->vertexCount();
        addVertex(*mesh, {p.x, p.y, -depth / 2});
        addVertex(*mesh, {q.x, q.y, -depth / 2});
        addVertex(*mesh, {q.x, q.y, depth / 2});
        addVertex(*mesh, {p.x, p.y, depth / 2});
        addQuad(*mesh, {v + 3, v + 2, v + 1, v}, addQuadFacesVertexUv);
    }
    computeObjectNormals(*mesh);
    return mesh;
}

} // namespace

Result<Object> buildTunnelStyle1Mesh(float width, float height, float depth, int64_t count) {
    const uint32_t n = usableCount(count, 1), points = 2 * n + 2;
    return buildTunnel(width, height, depth, points, 8 * n + 4, [&](Object& mesh) {
        for (uint32_t k = 0; k < n; ++k) {
            const uint32_t mirrored = 2 * n + 1 - k;
            addQuad(mesh, {k, k + 1, mirrored - 1, mirrored});
            addQuad(mesh, {points + mirrored, points + mirrored - 1, points + k + 1, points + k});
        }
    });
}

Result<Object> buildTunnelStyle2Mesh(float width, float height, float depth, int64_t count) {
    const uint32_t n = usableCount(count, 3), points = n + 1;
    return buildTunnel(width, height, depth, points, 4 * n, [&](Object& mesh) {
        for (uint32_t j = 1; j < n; ++j) {
            addTriangle(mesh, 0, j, j + 1);
            addTriangle(mesh, points, points + j + 1, points + j);
        }
    });
}

} // namespace korvane
