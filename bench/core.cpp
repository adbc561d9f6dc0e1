// Mesh tools against themselves: twice the faces should take about twice as long.
#include "compare.h"

#include <cmath>
#include <cstdio>

#include "core/close_vertices.h"
#include "core/face_splits.h"
#include "core/lightmap_patches.h"
#include "core/mesh_arrays.h"
#include "core/normals.h"
#include "core/tessellation.h"
#include "core/weld.h"
#include "modelling/face_kd_tree.h"
#include "modelling/texture_mapping.h"

using namespace korvane;
using namespace korvane::bench;

namespace {

// A landscape of `faces` triangles, flat in its valleys.
Object landscape(uint32_t faces) {
    const uint32_t side = uint32_t(std::lround(std::sqrt(faces / 2.0)));
    Object object;
    for (uint32_t row = 0; row <= side; ++row) {
        for (uint32_t column = 0; column <= side; ++column) {
            const float x = 0.1f * float(column), z = 0.1f * float(row);
            Vertex vertex;
            vertex.localPosition = {x, std::fmax(0.0f, std::sin(x) + std::cos(0.7f * z)), z};
            object.vertices.push_back(vertex);
        }
    }
    for (uint32_t row = 0; row < side; ++row) {
        for (uint32_t column = 0; column < side; ++column) {
            const uint32_t a = row * (side + 1) + column, b = a + side + 1;
            for (const Triangle& corners : {Triangle{a, a + 1, b}, Triangle{a + 1, b + 1, b}}) {
                Face face;
                face.indices = corners;
                object.faces.push_back(face);
            }
        }
    }
    return object;
}

// One row for each size, and how the time grows from the middle to the largest. Work that makes
// several faces of one starts with fewer.
template <class Work>
void measureSizes(const std::string& what, Work work, uint32_t facesMade = 1) {
    double last = 0;
    for (const uint32_t faces : {10000u, 100000u, 200000u}) {
        Object object = landscape(faces / facesMade);
        const double seconds =
            measure(what + ", " + std::to_string(faces) + " faces", [&] { work(object); });
        if (faces == 200000) std::printf("  %44s %10.2f x\n", "twice the faces", seconds / last);
        last = seconds;
    }
}

const Group core("core", [] {
    measureSizes("normals", [](Object& object) { computeObjectNormals(object); });
    measureSizes("smoothed normals", [](Object& object) { smoothObjectNormals(object); });
    measureSizes("adjacency",
                 [](Object& object) { keep(findFaceNeighbours(trianglesOf(object))); });
    VertexFacePool pool;
    measureSizes("planar groups", [&](Object& object) {
        computeObjectNormals(object);
        pool.clear();
        keep(splitObjectIntoPlanarGroups(object, pool).ok());
    });
    measureSizes("weld by distance",
                 [](Object& object) { keep(weldObjectByDistance(object, 0.001f)); });
    measureSizes("weld with texture",
                 [](Object& object) { keep(weldObjectVerticesDefault(object)); });
    measureSizes("merge close vertices", [](Object& object) {
        Object copy = duplicateObject(object);
        keep(mergeCloseVertices(copy, 0.12f));
    });
    measureSizes(
        "tessellation into", [](Object& object) { keep(tesselateObject(object).ok()); }, 4);
    measureSizes("lightmap patches", [](Object& object) {
        Object copy = duplicateObject(object);
        keep(mapLightmapPatches(copy));
    });
    measureSizes("texture by planes", [](Object& object) {
        Object copy = duplicateObject(object);
        applyPlanarMapping(copy);
    });
    measureSizes("tree of face groups", [](Object& object) {
        computeObjectNormals(object);
        keep(buildFaceKdTreeWithEdges(object, 6));
    });
});

} // namespace
