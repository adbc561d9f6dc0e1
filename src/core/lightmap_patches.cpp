#include "core/lightmap_patches.h"

#include <algorithm>
#include <optional>

#include "core/boundary.h"
#include "core/face_walks.h"
#include "core/mesh_arrays.h"
#include "core/normals.h"
#include "core/region_frame.h"
#include "core/vertex_copy.h"

namespace korvane {
namespace {

// Hands out a vertex to one patch after the other: the first keeps it, later ones get copies.
class VertexOwners {
public:
    explicit VertexOwners(Object& object)
        : object_(object), patchOf_(object.vertices.size()), ownIndex_(object.vertices.size()) {}

    uint32_t indexFor(uint32_t patch, uint32_t vertex) {
        if (patchOf_[vertex] != patch) {
            ownIndex_[vertex] = patchOf_[vertex] ? appendVertexCopy(object_, vertex) : vertex;
            patchOf_[vertex] = patch;
        }
        return ownIndex_[vertex];
    }

private:
    Object& object_;
    std::vector<uint32_t> patchOf_, ownIndex_;
};

struct Base {
    OutlineCorner corner;
    RegionFrame frame;
};

// The edge whose own length and distance to the next vertex but one add up to the most.
std::optional<Base> supportingBase(const Object& object, std::span<const EdgeEntry> open,
                                   Vec3 normal) {
    if (open.size() < 3) return {};
    RegionOutline outline(object, open, normal);
    std::vector<std::pair<float, OutlineCorner>> candidates;
    for (const OutlineCorner& corner : outline.corners()) {
        const Vec3 a = object.vertices[corner.a].localPosition;
        const Vec3 toB = object.vertices[corner.b].localPosition - a;
        const Vec3 toC = object.vertices[corner.c].localPosition - a;
        candidates.push_back({lengthVec3(toB) + lengthVec3(toC), corner});
    }
    std::stable_sort(candidates.begin(), candidates.end(),
                     [](const auto& a, const auto& b) { return a.first > b.first; });
    for (const auto& [length, corner] : candidates)
        if (outline.isSupportedBy(corner)) return Base{corner, outline.frameAlong(corner)};
    return {};
}

// For outlines like a star, which no edge supports, and for patches without an outline.
Base longestEdgeBase(const Object& object, const std::vector<Triangle>& triangles, Vec3 normal) {
    std::vector<EdgeEntry> edges;
    OutlineCorner longest{triangles[0][0], triangles[0][1], triangles[0][2]};
    float length = 0;
    for (const Triangle& corners : triangles) {
        for (int k = 0; k < 3; ++k) {
            const OutlineCorner edge{corners[k], corners[(k + 1) % 3], corners[(k + 2) % 3]};
            edges.push_back({edge.a, edge.b});
            const float other = lengthVec3(object.vertices[edge.a].localPosition -
                                           object.vertices[edge.b].localPosition);
            if (!(other > length)) continue;
            length = other;
            longest = edge;
        }
    }
    return {longest, RegionOutline(object, edges, normal).frameAlong(longest)};
}

LightmapPatchFrame mapPatch(Object& object, const MarkedFaces& faces) {
    const auto [triangles, normal] = gatherRegion(object, faces);
    const auto supporting = supportingBase(object, findBoundary(triangles).open, normal);
    const auto [corner, frame] =
        supporting ? *supporting : longestEdgeBase(object, triangles, normal);
    for (const Triangle& corners : triangles)
        for (const uint32_t index : corners)
            object.vertices[index].lightmapUv =
                frame.coordinatesOf(object.vertices[index].localPosition);
    const auto uvFromMiddleTo = [&, middle = object.vertices[corner.b].uv](uint32_t vertex) {
        const Vec2 way = object.vertices[vertex].uv - middle;
        return Vec3{way.x, way.y, 0};
    };
    return {frame.origin,
            frame.origin + frame.width * frame.u,
            frame.origin + frame.height * frame.v,
            normal,
            uvFromMiddleTo(corner.a),
            uvFromMiddleTo(corner.c)};
}

} // namespace

std::vector<LightmapPatchFrame> mapLightmapPatches(Object& object) {
    setAllFaceTags(object, 0);
    computeObjectNormals(object);
    const FaceNeighbours neighbours = findFaceNeighbours(trianglesOf(object));
    VertexOwners owners(object);
    std::vector<LightmapPatchFrame> frames(1);
    for (uint32_t seed = 0; seed < object.faceCount(); ++seed) {
        if (object.faces[seed].tag) continue;
        const uint32_t patch = uint32_t(frames.size());
        const MarkedFaces faces = tagCoplanarFaces(object, neighbours, seed, patch);
        for (const uint32_t face : faces)
            for (uint32_t& index : object.faces[face].indices)
                index = owners.indexFor(patch, index);
        frames.push_back(mapPatch(object, faces));
    }
    return frames;
}

} // namespace korvane
