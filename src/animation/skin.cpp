#include "animation/skin.h"

#include <algorithm>
#include <vector>

#include "core/mesh_arrays.h"
#include "core/object_geometry.h"
#include "core/point_grid.h"
#include "core/point_tree.h"
#include "core/precision.h"

namespace korvane {
namespace {

constexpr uint8_t noBoneByte = 0xFF;
constexpr float blendReach = 0.15f; // of the bounding radius

void blendWith(Vertex& vertex, uint8_t secondBone) {
    vertex.boneIndices[1] = secondBone;
    vertex.boneWeights = {0.92f, 0.08f, 0, 0};
}

} // namespace

void poseVertices(const Object& source, const BonePalette& palette, Object& result) {
    for (size_t i = 0; i < source.vertices.size(); ++i) {
        const Vertex& vertex = source.vertices[i];
        const auto [bones, weights] = skinOf(vertex, palette.size());
        const Matrix4 &first = palette[bones[0]], &second = palette[bones[1]];
        Matrix4 blend;
        for (int k = 0; k < 16; ++k) blend[k] = first[k] * weights[0] + second[k] * weights[1];
        const Vec3 position = transformPointMatrix4(vertex.localPosition, blend);
        const Vec3 normal = transformDirectionMatrix4(vertex.normal, blend);
        result.vertices[i].localPosition = position;
        result.vertices[i].normal = normal;
    }
}

void takeNearestSkin(Object& mesh, const Matrix4& toSource, const Object& source,
                     SkinTakers takers) {
    const auto takes = [&](const Vertex& vertex) {
        return takers == SkinTakers::all || vertex.boneWeights == std::array<float, 4>{};
    };
    if (std::ranges::none_of(mesh.vertices, takes)) return;
    const PointTree tree(positionsOf(source));
    for (Vertex& vertex : mesh.vertices) {
        if (!takes(vertex)) continue;
        const int32_t nearest = tree.nearest(transformPointMatrix4(vertex.localPosition, toSource));
        if (nearest < 0) continue;
        vertex.boneIndices = source.vertices[nearest].boneIndices;
        vertex.boneWeights = source.vertices[nearest].boneWeights;
    }
}

// Each step looks only at earlier vertices, and sees what it has made of them.
void smoothSkinAttribution(Object& object) {
    std::vector<Vertex>& vertices = object.vertices;
    const std::vector<Vec3> points = positionsOf(object);
    const PointGrid samePlace(points, precision.planeEpsilon);
    const auto any = [](uint32_t) { return true; };

    for (uint32_t v = 0; v < vertices.size(); ++v) {
        const int32_t twin = samePlace.highest(points[v], v, any);
        const uint8_t bone = vertices[twin < 0 ? v : uint32_t(twin)].boneIndices[0];
        vertices[v].boneIndices = {bone, noBoneByte, 0, 0};
        vertices[v].boneWeights = {1, 0, 0, 0};
    }

    const PointTree tree(points);
    const float reach = blendReach * computeBoundingRadius(object);
    for (int32_t v = 0; v < std::ssize(vertices); ++v) {
        const uint8_t own = vertices[v].boneIndices[0];
        const int32_t other = tree.nearest(points[v], reach, [&](int32_t u) {
            return u < v && vertices[u].boneIndices[0] != own;
        });
        if (other < 0) continue;
        blendWith(vertices[v], vertices[other].boneIndices[0]);
        blendWith(vertices[other], own);
    }

    // Copies at a seam of the texture must move alike, or the mesh tears.
    for (uint32_t v = 0; v < vertices.size(); ++v)
        if (const int32_t twin = samePlace.highest(points[v], v, any); twin >= 0) {
            vertices[v].boneIndices = vertices[twin].boneIndices;
            vertices[v].boneWeights = vertices[twin].boneWeights;
        }
    for (Vertex& vertex : vertices)
        if (vertex.boneIndices[1] == noBoneByte) vertex.boneIndices[1] = 0;
}

} // namespace korvane
