#include "modelling/primitives.h"

#include "core/normals.h"
#include "modelling/new_mesh.h"
#include "platform/random.h"

namespace korvane {
namespace {

constexpr double fullTurn = 6.2831855f;
constexpr double halfTurn = fullTurn / 2;

struct Direction {
    float cos, sin;
};

Direction directionAt(double angle) { return {float(std::cos(angle)), float(std::sin(angle))}; }

// Point i of n on a circle, turned by a fraction of a step. Point n is point 0 again to the bit, so
// that the ring closes.
Direction ringPoint(uint32_t i, uint32_t n, double turnedBy = 0) {
    return directionAt(fullTurn * (i % n + turnedBy) / n);
}

// The texture as seen along the axis of a ring.
Vec2 discUv(Direction d) { return {d.cos / 2 + 0.5f, d.sin / 2 + 0.5f}; }

// At least a triangle; none for a shape that may be empty.
uint32_t ringSides(int64_t typed) { return typed <= 0 ? 0 : usableCount(typed, 3); }

// Four vertices on each side of a box.
Object startSixSides(float sx, float sy, float sz) {
    constexpr std::array<std::array<Vec3, 4>, 6> sides{{
        {{{1, -1, -1}, {-1, -1, -1}, {-1, -1, 1}, {1, -1, 1}}},
        {{{-1, 1, -1}, {1, 1, -1}, {1, 1, 1}, {-1, 1, 1}}},
        {{{1, -1, -1}, {1, -1, 1}, {1, 1, 1}, {1, 1, -1}}},
        {{{1, -1, 1}, {-1, -1, 1}, {-1, 1, 1}, {1, 1, 1}}},
        {{{-1, -1, 1}, {-1, -1, -1}, {-1, 1, -1}, {-1, 1, 1}}},
        {{{-1, -1, -1}, {1, -1, -1}, {1, 1, -1}, {-1, 1, -1}}},
    }};
    constexpr std::array<Vec2, 4> uvs{{{0, 0}, {1, 0}, {1, 1}, {0, 1}}};
    Object mesh = startMesh(24, 12);
    for (const auto& side : sides)
        for (int j = 0; j < 4; ++j)
            addVertex(mesh, {sx / 2 * side[j].x, sy / 2 * side[j].y, sz / 2 * side[j].z}, uvs[j]);
    return mesh;
}

// The ends of a cylinder; `top` and `bottom` are the first vertices of their rings. Each is filled
// from both ends of its ring towards the middle.
void addCylinderEnds(Object& mesh, uint32_t n, uint32_t top, uint32_t bottom) {
    const auto addToBoth = [&](std::initializer_list<std::array<uint32_t, 3>> triangles) {
        for (const auto& [p, q, r] : triangles) addTriangle(mesh, top + p, top + q, top + r);
        for (const auto& [p, q, r] : triangles)
            addTriangle(mesh, bottom + p, bottom + r, bottom + q);
    };
    const uint32_t half = n / 2;
    uint32_t a = 0, b = half, k = half - 1, d = 1;
    uint32_t e = 0, f = half + 1, g = half, h = n - 1;
    for (uint32_t steps = (half + 1) / 2 - 1; steps > 0; --steps) {
        addToBoth({{a, b, k}, {a, k, d}, {e, f, g}, {e, h, f}});
        for (uint32_t* next : {&a, &d, &g, &f}) *next = (*next + 1) % n;
        for (uint32_t* last : {&b, &k, &e, &h}) *last = (*last + n - 1) % n;
    }
    const bool isEven = half % 2 == 0;
    if (isEven) addToBoth({{a, b, d}, {e, h, g}});
    if (n % 2 == 1) addToBoth({{isEven ? h : e, f, g}});
}

Vec3 spherePoint(float radius, double latitude, Direction around) {
    const float ring = radius * float(std::sin(latitude));
    return {ring * around.cos, ring * around.sin, -radius * float(std::cos(latitude))};
}

void addPoles(Object& mesh, float radius, Vec2 lowUv, Vec2 highUv) {
    addVertex(mesh, {0, 0, -radius}, lowUv).colour = {0, 0, 0, 1};
    addVertex(mesh, {0, 0, radius}, highUv);
}

struct SphereForm {
    uint32_t n; // faces around a ring, which has one more vertex for the seam of the texture
    bool looksOut = false;
    bool staggered = false; // odd rings are turned by half a face
};

// `n` - 1 rings between the poles. The texture runs from pole to pole in u, and around in v.
Result<Object> startSphere(float radius, const SphereForm& form) {
    const size_t n = form.n;
    auto mesh = startMesh((n - 1) * (n + 1) + 2, (2 * n - 2) * n, {radius});
    if (!mesh) return mesh;
    addPoles(*mesh, radius, {-1.5f, 0}, {2.5f, 0});
    for (uint32_t k = 1; k < n; ++k) {
        const double latitude = halfTurn * k / n;
        const double turnedBy = form.staggered && k % 2 == 0 ? 0.5 : 0;
        const float u = float(0.5 - std::cos(latitude) / 2);
        for (uint32_t j = 0; j <= form.n; ++j)
            addVertex(*mesh, spherePoint(radius, latitude, ringPoint(j, form.n, turnedBy)),
                      {u, float((j + turnedBy) / n)})
                .colour = {u * u * u, u * u * u, u * u * u, 1};
    }
    return mesh;
}

void addSphereFaces(Object& mesh, const SphereForm& form) {
    const uint32_t n = form.n;
    const auto at = [&](uint32_t ring, uint32_t j) { return 2 + ring * (n + 1) + j; };
    const auto add = [&](uint32_t a, uint32_t b, uint32_t c) {
        form.looksOut ? addTriangle(mesh, a, c, b) : addTriangle(mesh, a, b, c);
    };
    const uint32_t last = n - 2;
    for (uint32_t ring = 0; ring < last; ++ring) {
        for (uint32_t j = 0; j < n; ++j) {
            const uint32_t a = at(ring, j), a2 = at(ring, j + 1);
            const uint32_t b = at(ring + 1, j), b2 = at(ring + 1, j + 1);
            if (form.staggered && ring % 2 == 1) {
                add(a, a2, b2);
                add(a, b2, b);
            } else {
                add(a2, b, a);
                add(a2, b2, b);
            }
        }
    }
    for (uint32_t j = 0; j < n; ++j) add(0, at(0, j + 1), at(0, j));
    for (uint32_t j = 0; j < n; ++j) add(1, at(last, j), at(last, j + 1));
}

Result<Object> buildSphere(float radius, const SphereForm& form) {
    auto mesh = startSphere(radius, form);
    if (!mesh) return mesh;
    addSphereFaces(*mesh, form);
    smoothObjectNormals(*mesh);
    return mesh;
}

// From one side to the other below the x axis, then moved along y.
Result<Object> buildHalfRing(float inner, float outer, float halfDepth, float moveY,
                             int64_t segments) {
    const uint32_t n = usableCount(segments, 2);
    auto mesh = startMesh(8 * size_t(n) + 16, 8 * size_t(n) + 4, {inner, outer, halfDepth, moveY});
    if (!mesh) return mesh;
    const auto addCorners = [&](uint32_t k, const std::array<Vec2, 4>& uvs) {
        const Direction d = directionAt(halfTurn * k / n - halfTurn);
        for (int corner = 0; corner < 4; ++corner) {
            const float radius = corner < 2 ? inner : outer;
            const float z = corner % 2 == 0 ? -halfDepth : halfDepth;
            addVertex(*mesh, {radius * d.cos, radius * d.sin + moveY, z}, uvs[corner]);
        }
    };
    for (uint32_t k = 0; k <= n; ++k) {
        const float u = float(k) / float(n);
        for (int copy = 0; copy < 2; ++copy)
            addCorners(k, {{{u, 0.5f}, {u, 0}, {u, 0.5f}, {u, 1}}});
    }
    for (const uint32_t end : {0u, n}) addCorners(end, {{{0, 0}, {1, 0}, {0, 1}, {1, 1}}});

    for (uint32_t k = 0; k < 8 * n; k += 8) {
        addQuad(*mesh, {k, k + 8, k + 9, k + 1});
        addQuad(*mesh, {k + 3, k + 11, k + 10, k + 2});
        addQuad(*mesh, {k + 5, k + 13, k + 15, k + 7});
        addQuad(*mesh, {k + 6, k + 14, k + 12, k + 4});
    }
    const uint32_t end = 8 * n + 8;
    addQuad(*mesh, {end, end + 1, end + 3, end + 2});
    addQuad(*mesh, {end + 6, end + 7, end + 5, end + 4});
    computeObjectNormals(*mesh);
    return mesh;
}

struct Ring {
    float radius, z, v;
};

// The last vertex of a ring repeats the first, for the seam of the texture.
void addRing(Object& mesh, uint32_t n, const Ring& ring) {
    for (uint32_t k = 0; k <= n; ++k) {
        const Direction d = ringPoint(k, n);
        addVertex(mesh, {ring.radius * d.cos, ring.radius * d.sin, ring.z},
                  {float(k) / float(n), ring.v});
    }
}

// Fills the space between rows of n + 1 vertices.
void addRowFaces(Object& mesh, uint32_t first, uint32_t n, uint32_t rows) {
    const uint32_t m = n + 1;
    for (uint32_t row = first; row < first + (rows - 1) * m; row += m)
        for (uint32_t k = row; k < row + n; ++k) addQuad(mesh, {k, k + 1, k + m + 1, k + m});
}

} // namespace

Object buildBoxMesh(float dx, float dy, float dz) {
    const float x = dx / 2, y = dy / 2, z = dz / 2;
    Object mesh = startMesh(8, 12);
    for (const float side : {z, -z}) {
        addVertex(mesh, {-x, y, side}, {0, 0});
        addVertex(mesh, {x, y, side}, {1, 0});
        addVertex(mesh, {x, -y, side}, {1, 1});
        addVertex(mesh, {-x, -y, side}, {0, 1});
    }
    for (const Quad& side : {Quad{0, 1, 2, 3}, Quad{3, 2, 6, 7}, Quad{0, 3, 7, 4}, Quad{1, 0, 4, 5},
                             Quad{2, 1, 5, 6}, Quad{4, 7, 6, 5}})
        addQuad(mesh, side);
    computeObjectNormals(mesh);
    return mesh;
}

Object buildScriptBoxMesh(float sx, float sy, float sz) {
    Object mesh = startSixSides(sx, sy, sz);
    for (uint32_t q = 0; q < 24; q += 4) addQuad(mesh, {q, q + 1, q + 2, q + 3});
    computeObjectNormals(mesh);
    return mesh;
}

Object buildTexturedBoxMesh(float sx, float sy, float sz) {
    Object mesh = startSixSides(sx, sy, sz);
    for (uint32_t q = 0; q < 24; q += 4)
        addQuad(mesh, {q + 3, q, q + 1, q + 2}, addQuadFacesReversed);
    computeObjectNormals(mesh);
    return mesh;
}

Result<Object> buildGridMesh(float sizeX, float sizeZ, int64_t cells) {
    const uint32_t n = usableCount(cells, 1), m = n + 1;
    auto mesh = startMesh(size_t(m) * m, 2 * size_t(n) * n, {sizeX, sizeZ});
    if (!mesh) return mesh;
    for (uint32_t j = 0; j <= n; ++j) {
        for (uint32_t i = 0; i <= n; ++i) {
            const float u = float(i) / float(n), v = float(j) / float(n);
            addVertex(*mesh, {u * sizeX - sizeX / 2, 0, v * sizeZ - sizeZ / 2}, {u, v});
        }
    }
    addRowFaces(*mesh, 0, n, m);
    computeObjectNormals(*mesh);
    return mesh;
}

Object buildGroundQuadMesh(float size) {
    Object mesh = startMesh(4, 2);
    addVertex(mesh, {-size, 0, -size}, {-10, -10});
    addVertex(mesh, {size, 0, -size}, {10, -10});
    addVertex(mesh, {size, 0, size}, {10, 10});
    addVertex(mesh, {-size, 0, size}, {-10, 10});
    addQuad(mesh, {3, 2, 1, 0});
    computeObjectNormals(mesh);
    return mesh;
}

Result<Object> buildConeMesh(float height, float radius, int64_t sides) {
    const uint32_t n = ringSides(sides);
    auto mesh = startMesh(2 * n + 1, 2 * n, {height, radius});
    if (!mesh || n == 0) return mesh;
    addVertex(*mesh, {0, -height / 2, 0}, {0.5f, 0.5f});
    for (uint32_t i = 0; i < 2 * n; ++i) {
        const Direction d = ringPoint(i, n);
        addVertex(*mesh, {radius * d.cos, height / 2, radius * d.sin}, discUv(d));
    }
    for (uint32_t i = 0; i < n; ++i) addTriangle(*mesh, 0, (i + 1) % n + 1, i + 1);
    for (uint32_t i = n + 1; i + 1 < 2 * n; ++i) addTriangle(*mesh, 2 * n, i, i + 1);
    computeObjectNormals(*mesh);
    return mesh;
}

Result<Object> buildCylinderMesh(float height, float radius, int64_t sides) {
    const uint32_t n = ringSides(sides);
    auto mesh = startMesh(6 * size_t(n), 4 * size_t(n), {height, radius});
    if (!mesh || n == 0) return mesh;
    const float low = -height / 2, high = height / 2;
    const auto add = [&](Direction d, float y, Vec2 uv) {
        addVertex(*mesh, {radius * d.cos, y, radius * d.sin}, uv);
    };
    for (uint32_t i = 0; i < n; ++i) {
        const Direction d = ringPoint(i, n), next = ringPoint(i + 1, n);
        add(d, high, {0, 0});
        add(next, high, {1, 0});
        add(next, low, {1, 1});
        add(d, low, {0, 1});
    }
    for (const float y : {high, low})
        for (uint32_t i = 0; i < n; ++i) add(ringPoint(i, n), y, discUv(ringPoint(i, n)));

    for (uint32_t i = 0; i < 4 * n; i += 4) addQuad(*mesh, {i, i + 1, i + 2, i + 3});
    addCylinderEnds(*mesh, n, 4 * n, 5 * n);
    computeObjectNormals(*mesh);
    return mesh;
}

// The sides close with two vertices of their own, for the seam of the texture.
Object buildPrismMesh(float radius, float length) {
    Object mesh = startMesh(14, 8);
    const auto add = [&](uint32_t j, float end, Vec2 uv) {
        const Direction d = ringPoint(j, 3);
        addVertex(mesh, {radius * d.cos, end * length / 2, radius * d.sin}, uv);
    };
    for (uint32_t j = 0; j < 3; ++j) add(j, -1, discUv(ringPoint(j, 3)));
    for (uint32_t j = 0; j < 3; ++j) add(j, -1, {float(j) / 3, 0});
    for (uint32_t j = 0; j < 3; ++j) add(j, 1, {float(j) / 3, 1});
    for (uint32_t j = 0; j < 3; ++j) add(j, 1, discUv(ringPoint(j, 3)));
    add(0, -1, {1, 0});
    add(0, 1, {1, 1});
    addTriangle(mesh, 0, 1, 2);
    addTriangle(mesh, 9, 11, 10);
    for (const Quad& side : {Quad{6, 3, 4, 7}, Quad{7, 4, 5, 8}, Quad{8, 5, 12, 13}})
        addQuad(mesh, side, addQuadFacesReversed);
    computeObjectNormals(mesh);
    return mesh;
}

Result<Object> buildCylinderZMesh(float height, float radius, int64_t sides) {
    const uint32_t n = usableCount(sides, 3), m = n + 1;
    auto mesh = startMesh(4 * size_t(n) + 6, 4 * size_t(n), {height, radius});
    if (!mesh) return mesh;
    for (const float z : {height / 2, -height / 2}) addVertex(*mesh, {0, 0, z}, {0.5f, 0.5f});
    const auto addEnd = [&](float z) {
        for (uint32_t k = 0; k <= n; ++k) {
            const Direction d = ringPoint(k, n);
            addVertex(*mesh, {radius * d.cos, radius * d.sin, z}, discUv(d));
        }
    };
    addEnd(height / 2);
    addRing(*mesh, n, {radius, height / 2, 0});
    addRing(*mesh, n, {radius, -height / 2, 1});
    addEnd(-height / 2);

    for (uint32_t k = 0; k < n; ++k) addTriangle(*mesh, 0, 2 + (k + 1) % n, 2 + k);
    const uint32_t low = 2 + 3 * m;
    for (uint32_t k = 0; k < n; ++k) addTriangle(*mesh, 1, low + k, low + (k + 1) % n);
    addRowFaces(*mesh, 2 + m, n, 2);
    computeObjectNormals(*mesh);
    return mesh;
}

Result<Object> buildArrowMesh(float length, float radius, int64_t sides) {
    struct Step {
        float radius, height, grey;
    };
    constexpr std::array<Step, 4> steps{{{1, 0, 1}, {1, 0, 1}, {1, 0.8f, 1}, {2, 0.8f, 0.75f}}};

    const uint32_t n = usableCount(sides, 3);
    auto mesh = startMesh(4 * size_t(n) + 1, 8 * size_t(n) - 2, {length, radius});
    if (!mesh) return mesh;
    addVertex(*mesh, {0, 0, length});
    for (const auto& [widening, height, grey] : steps) {
        for (uint32_t k = 0; k < n; ++k) {
            const Direction d = ringPoint(k, n);
            const float r = widening * radius;
            addVertex(*mesh, {r * d.cos, r * d.sin, height * length}, discUv(d)).colour = {
                grey, grey, grey, 1};
        }
    }
    const auto at = [&](uint32_t ring, uint32_t k) { return 1 + ring * n + k % n; };
    for (uint32_t k = 0; k < n; ++k) addTriangle(*mesh, at(3, k), 0, at(3, k + 1));
    for (uint32_t p = 0; p < 3; ++p)
        for (uint32_t k = 0; k < n; ++k)
            addQuad(*mesh, {at(p, k), at(p + 1, k), at(p + 1, k + 1), at(p, k + 1)},
                    addQuadFacesVertexUv);
    for (uint32_t j = 2; j < n; ++j) addTriangle(*mesh, 1, j, j + 1);
    computeObjectNormals(*mesh);
    return mesh;
}

// The last vertices of both directions repeat the first, for the seams of the texture.
Result<Object> buildTorusMesh(float majorRadius, float tubeRadius, int64_t segments) {
    const uint32_t n = usableCount(segments, 3), m = n + 1;
    auto mesh = startMesh(size_t(m) * m, 2 * size_t(n) * n, {majorRadius, tubeRadius});
    if (!mesh) return mesh;
    for (uint32_t i = 0; i <= n; ++i) {
        const Direction around = ringPoint(i, n);
        for (uint32_t j = 0; j <= n; ++j) {
            const Direction tube = ringPoint(j, n);
            const float r = tubeRadius * tube.cos + majorRadius;
            addVertex(*mesh, {r * around.cos, tubeRadius * tube.sin, r * around.sin},
                      {float(i) / float(n), float(j) / float(n)});
        }
    }
    addRowFaces(*mesh, 0, n, m);
    smoothObjectNormals(*mesh);
    return mesh;
}

Result<Object> buildSphereZMesh(float radius, int64_t n) {
    return buildSphere(radius, {.n = usableCount(n, 3), .looksOut = true});
}

Result<Object> buildUvSphereMesh(float radius, int64_t n) {
    return buildSphere(radius, {.n = usableCount(n, 3)});
}

Result<Object> buildTriangleSphereMesh(float radius, int64_t n) {
    return buildSphere(radius, {.n = usableCount(n, 3), .staggered = true});
}

// The first and the last ring lie at the poles, so that the texture keeps its full width there.
Result<Object> buildSkySphereMesh(float radius, int64_t segments, bool mirrorU) {
    const uint32_t n = usableCount(segments, 3), half = n / 2;
    auto mesh = startMesh((n - 1) * size_t(n + 1) + 2, (2 * size_t(n) - 2) * n, {radius});
    if (!mesh) return mesh;
    addPoles(*mesh, radius, {}, {});
    for (uint32_t k = 0; k + 1 < n; ++k) {
        const double latitude = halfTurn * k / (n - 2);
        const float v = float(std::asin(-std::cos(latitude)) / halfTurn + 0.5);
        for (uint32_t j = 0; j <= n; ++j) {
            const double turnedBy = j % n % 2 == 1 ? 0.25 : 0;
            const float u = !mirrorU   ? float(j) / float(n)
                            : j < half ? float(j) / float(half)
                                       : 1 - float(j - half) / float(half);
            addVertex(*mesh, spherePoint(radius, latitude, ringPoint(j, n, turnedBy)), {u, v});
        }
    }
    addSphereFaces(*mesh, {.n = n});
    smoothObjectNormals(*mesh);
    return mesh;
}

Result<Object> buildArcMesh(float radius, float thickness, int64_t segments) {
    return buildHalfRing(radius, radius + thickness, thickness, (2 * radius + thickness) / 2,
                         segments);
}

Result<Object> buildHalfPipeMesh(float innerRadius, float outerRadius, float halfLength,
                                 int64_t segments) {
    return buildHalfRing(innerRadius, outerRadius, halfLength, (2 * innerRadius + halfLength) / 2,
                         segments);
}

Result<Object> buildTaperedTubeMesh(float length, float radiusTop, float radiusBottom,
                                    int64_t sides) {
    const uint32_t n = usableCount(sides, 3);
    auto mesh = startMesh(2 * size_t(n) + 2, 2 * size_t(n), {length, radiusTop, radiusBottom});
    if (!mesh) return mesh;
    addRing(*mesh, n, {radiusTop, length / 2, 0});
    addRing(*mesh, n, {radiusBottom, -length / 2, 1});
    addRowFaces(*mesh, 0, n, 2);
    smoothObjectNormals(*mesh);
    return mesh;
}

Result<Object> buildTrunkSegmentMesh(float length, float radius1, float radius2, int64_t sides) {
    const uint32_t n = usableCount(sides, 3);
    auto mesh = startMesh(4 * size_t(n) + 4, 6 * size_t(n), {length, radius1, radius2});
    if (!mesh) return mesh;
    addRing(*mesh, n, {radius1, length / 2, 0});
    addRing(*mesh, n, {0.7f * radius1 + 0.3f * radius2, length / 2 - 0.6f * length, 0.6f});
    addRing(*mesh, n, {(radius1 + radius2) / 2, length / 2 - 0.8f * length, 0.8f});
    const uint32_t foot = mesh->vertexCount();
    addRing(*mesh, n, {1.5f * radius2, -length / 2, 1});
    if (n == 3) {
        RandomNumbers random; // its own, so that equal plants are equal
        for (uint32_t k = 0; k < 3; ++k) {
            const float flare = (float(random.next() % 15) / 15 + 2) / 2;
            const Direction d = ringPoint(k, 3);
            mesh->vertices[foot + k].localPosition = {flare * radius2 * d.cos,
                                                      flare * radius2 * d.sin, -length / 2};
        }
        mesh->vertices[foot + 3].localPosition = mesh->vertices[foot].localPosition;
    }
    addRowFaces(*mesh, 0, n, 4);
    smoothObjectNormals(*mesh);
    return mesh;
}

} // namespace korvane
