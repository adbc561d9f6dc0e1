#include "modelling/stairs.h"

#include "core/normals.h"
#include "modelling/new_mesh.h"

namespace korvane {

Result<Object> buildStairsMesh(float length, float stepThickness, float width, float height,
                               int64_t steps, float turnRadius, float degreesPerStep) {
    const uint32_t last = usableCount(steps, 1) - 1;
    auto mesh = startMesh(22 * size_t(last + 1) + 2, 12 * size_t(last + 1),
                          {length, stepThickness, width, height, turnRadius, degreesPerStep});
    if (!mesh) return mesh;

    const float rise = last > 0 ? height / float(last) : 0;
    const float headroom = std::max(stepThickness, 1.1f * std::abs(rise));
    const auto low = [&](uint32_t step) { return float(step) * rise - headroom / 2; };
    const auto high = [&](uint32_t step) { return float(step) * rise + headroom / 2; };

    // Where the edge before step k, or behind the last one, meets a side of the flight.
    const auto place = [&](uint32_t k, float side, float y) -> Vec3 {
        if (turnRadius <= 0) return {length * float(k) / float(last + 1), y, side};
        const double angle = k * double(degreesPerStep) * 3.1415927f / 180;
        const float radius = turnRadius + side;
        return {radius * float(std::sin(angle)), y, radius * float(std::cos(angle))};
    };
    const auto outer = [&](uint32_t k, float y) { return place(k, width / 2, y); };
    const auto inner = [&](uint32_t k, float y) { return place(k, -width / 2, y); };

    // Returns the number of the first.
    const auto add = [&](std::initializer_list<Vec3> corners) {
        const uint32_t first = mesh->vertexCount();
        for (const Vec3 corner : corners) addVertex(*mesh, corner);
        return first;
    };
    const auto addPanel = [&](const Quad& corners) {
        addQuad(*mesh, corners, addQuadFacesVertexUv);
    };

    uint32_t v = add({outer(0, low(0)), outer(0, high(0)), inner(0, low(0)), inner(0, high(0))});
    addPanel({v + 1, v + 3, v + 2, v});
    v = add({inner(0, low(0)), inner(0, high(0)), inner(1, high(0)), inner(1, low(1))});
    addPanel({v, v + 1, v + 2, v + 3});
    v = add({outer(0, low(0)), outer(0, high(0)), outer(1, high(0)), outer(1, low(1))});
    addPanel({v + 3, v + 2, v + 1, v});
    v = add({outer(0, low(0)), inner(0, low(0)), inner(1, low(1)), outer(1, low(1))});
    addPanel({v, v + 1, v + 2, v + 3});
    v = add({outer(0, high(0)), outer(1, high(0)), inner(1, high(0)), inner(0, high(0))});
    addPanel({v, v + 1, v + 2, v + 3});

    // The side of a step has a corner where the tread before it ends; the texture runs on above it.
    const float uAbove = headroom > 0 ? headroom / (headroom - rise) : 1;
    for (uint32_t s = 1; s <= last; ++s) {
        v = add({outer(s, low(s)), inner(s, low(s)), inner(s + 1, low(s + 1)),
                 outer(s + 1, low(s + 1))});
        addPanel({v, v + 1, v + 2, v + 3});
        v = add(
            {outer(s, high(s)), outer(s + 1, high(s)), inner(s + 1, high(s)), inner(s, high(s))});
        addPanel({v, v + 1, v + 2, v + 3});

        v = add({inner(s, low(s)), inner(s, high(s - 1)), inner(s, high(s)), inner(s + 1, high(s)),
                 inner(s + 1, low(s + 1))});
        addPanel({v, v + 1, v + 3, v + 4});
        addTriangle(*mesh, v + 1, v + 2, v + 3);
        mesh->vertices[v + 2].uv = {uAbove, 0};
        v = add({outer(s, low(s)), outer(s, high(s - 1)), outer(s, high(s)), outer(s + 1, high(s)),
                 outer(s + 1, low(s + 1))});
        addPanel({v + 4, v + 3, v + 1, v});
        addTriangle(*mesh, v + 3, v + 2, v + 1);
        mesh->vertices[v + 2].uv = {uAbove, 1};

        v = add(
            {inner(s, high(s - 1)), inner(s, high(s)), outer(s, high(s)), outer(s, high(s - 1))});
        addPanel({v + 3, v + 2, v + 1, v});
    }

    v = add({outer(last + 1, low(last + 1)), outer(last + 1, high(last)),
             inner(last + 1, high(last)), inner(last + 1, low(last + 1))});
    addPanel({v + 3, v + 2, v + 1, v});
    computeObjectNormals(*mesh);
    return mesh;
}

} // namespace korvane
