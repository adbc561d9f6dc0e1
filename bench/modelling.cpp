// Mesh modelling beside the libraries that a game tool would pick instead.
#include "compare.h"

#include <gts.h>

#include <algorithm>

#include "../tests/modelling/metaball_field.h"
#include "modelling/metaballs.h"
#include "modelling/vegetal.h"
#include "platform/random.h"

using namespace korvane;
using namespace korvane::bench;

namespace {

constexpr float heapSide = 16;

MetaballSet heapOfBalls(int count, float cellSize) {
    RandomNumbers random;
    const auto place = [&] { return (float(random.next()) / 32768 - 0.5f) * heapSide; };
    MetaballSet set;
    set.cellSize = cellSize;
    for (int i = 0; i < count; ++i) {
        const float x = place(), y = place(), z = place();
        set.balls.push_back({{x, y, z}, 1, i % 10 == 9});
    }
    return set;
}

// The same method over the same cells.
guint facesByGts(const MetaballSet& set) {
    const double from = -heapSide, cell = set.cellSize;
    const guint side = guint(2 * heapSide / set.cellSize) + 1;
    const GtsCartesianGrid grid{side, side, side, from, cell, from, cell, from, cell};
    GtsSurface* surface = gts_surface_new(gts_surface_class(), gts_face_class(), gts_edge_class(),
                                          gts_vertex_class());
    const auto fillPlane = [](gdouble** plane, GtsCartesianGrid g, guint, gpointer data) {
        const auto& balls = *static_cast<const MetaballSet*>(data);
        for (guint i = 0; i < g.nx; ++i)
            for (guint j = 0; j < g.ny; ++j)
                plane[i][j] =
                    fieldAt(balls, {float(g.x + g.dx * i), float(g.y + g.dy * j), float(g.z)});
    };
    gts_isosurface_tetra(surface, grid, fillPlane, const_cast<MetaballSet*>(&set), set.isoLevel);
    const guint faces = gts_surface_face_number(surface);
    gts_object_destroy(GTS_OBJECT(surface));
    return faces;
}

void compareMetaballs(float cellSize) {
    MetaballSet set = heapOfBalls(50, cellSize);
    const bool works = polygonizeMetaballs(set).ok();
    compare(
        "50 metaballs, " + std::to_string(set.output.faces.size()) + " faces", "GTS",
        [&] { keep(polygonizeMetaballs(set).ok()); }, [&] { keep(facesByGts(set)); },
        works ? "GTS: " + std::to_string(facesByGts(set)) + " faces" : "refused");
}

void measureTree(int depth) {
    Vegetal tree;
    tree.params.depth = tree.params.leafLevel = depth;
    tree.params.leafSize = 0.3f;
    const bool works = buildVegetal(tree, false).ok();
    size_t faces = 0;
    if (works)
        for (const Object& level : tree.full->levels) faces += level.faces.size();
    measure("a tree of " + std::to_string(faces) + " faces, and its sparse form",
            [&] { keep(buildVegetal(tree, false).ok()); });
}

const Group modelling("modelling", [] {
    for (const float cellSize : {0.8f, 0.25f}) compareMetaballs(cellSize);
    for (const int depth : {5, 7}) measureTree(depth);
});

} // namespace
