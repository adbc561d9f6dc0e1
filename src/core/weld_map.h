// Which vertices become one when near ones are merged. The welds of the system differ in which
// of the earlier vertices within the distance decides.
#pragma once

#include <numeric>

#include "core/object.h"
#include "core/point_grid.h"

namespace korvane {

enum class WeldRule {
    followLast, // the highest, merged or not: vertices may follow one another over some distance
    firstKept,  // the lowest that stands for itself
    lastKept,   // the highest that stands for itself
};

// For each vertex the one that stands for it, itself when it stays.
using WeldMap = std::vector<uint32_t>;

WeldMap findWeld(std::span<const Vec3> positions, float distance, WeldRule rule);

// By the rule firstKept, of vertices for which `alike(i, j)` is true: at most those whose texture
// coordinates lie within `uvDistance`. The grid has both, for whole crowds of vertices may share a
// place and differ in the texture.
template <class Alike>
WeldMap findTexturedWeld(const Object& source, float distance, float uvDistance, Alike alike) {
    const auto placeOf = [&](size_t i) -> CellTable<5>::Place {
        const Vertex& vertex = source.vertices[i];
        const auto [x, y, z] = vertex.localPosition;
        return {x, y, z, vertex.uv.x, vertex.uv.y};
    };
    const CellTable<5> cells(source.vertices.size(),
                             {distance, distance, distance, uvDistance, uvDistance}, placeOf);
    WeldMap weld(source.vertices.size());
    std::iota(weld.begin(), weld.end(), 0u);
    for (uint32_t i = 0; i < weld.size(); ++i) {
        if (weld[i] != i) continue;
        const Vec3 position = source.vertices[i].localPosition;
        cells.visitNear(placeOf(i), [&](std::span<const CellTable<5>::Item> items) {
            for (const auto& [place, j] : items)
                if (j > i && weld[j] == j &&
                    isCloser(position, {place[0], place[1], place[2]}, distance) && alike(i, j))
                    weld[j] = i;
        });
    }
    return weld;
}

// Leaves out the vertices that another one stands for, also from the morph frames, and the faces
// that collapse. Everything else stays as it is.
enum class CollapsedFaces { withEqualCorners, withTwoEqualCorners };
Object mergeVertices(const Object& source, const WeldMap& weld, CollapsedFaces collapsed);

} // namespace korvane
