#include "scene/texture_projection.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <limits>
#include <optional>

#include "core/object_geometry.h"
#include "modelling/face_column.h"
#include "platform/parallel.h"

namespace korvane {
namespace {

constexpr float margin = 4; // texels

// A quantity at the three corners of a target face. All that is asked of a source face is linear
// over it, so a texel needs no more than its weights.
using AtCorners = std::array<float, 3>;

// A source face that a part of a target face lies over or under.
struct Giver {
    std::array<AtCorners, 3> inside; // of each wall of its column
    AtCorners height, u, v;
    const TextureSlot* texture;
};
using Givers = std::vector<Giver>; // in the order of the faces

bool hasPicture(const Scene& scene, int slot) {
    return slot >= 0 && slot < sceneTextureCount && scene.textureSlots[slot].used;
}

std::vector<TriangleCorners> placedTriangles(const Object& object) {
    const Matrix4 toWorld = composePlacement(object).positions;
    std::vector<TriangleCorners> triangles;
    for (const Face& face : object.faces) {
        triangles.push_back(cornersOfFace(object, face, &Vertex::localPosition));
        for (Vec3& corner : triangles.back()) corner = transformPointMatrix4(corner, toWorld);
    }
    return triangles;
}

std::array<Vec2, 3> uvsOf(const Object& object, const Face& face) {
    return {object.corner(face, 0).uv, object.corner(face, 1).uv, object.corner(face, 2).uv};
}

std::optional<Giver> giverOf(const FaceColumn& column, const TriangleCorners& from,
                             const std::array<Vec2, 3>& uvs, const TriangleCorners& onto) {
    Giver giver{};
    for (int edge = 0; edge < 3; ++edge) {
        for (int k = 0; k < 3; ++k)
            giver.inside[edge][k] =
                float(column.insideOf(edge, toPoint3(onto[k])) + precision.weldEpsilon);
        if (std::ranges::max(giver.inside[edge]) < 0) return {};
    }
    for (int k = 0; k < 3; ++k) {
        const Vec2 uv = mixCorners(weightsInTriangle(from, onto[k]), uvs);
        giver.height[k] = float(column.heightOf(onto[k]));
        giver.u[k] = uv.x;
        giver.v[k] = uv.y;
    }
    return giver;
}

// For each face of the target.
std::vector<Givers> findGivers(const Scene& scene, const Object& target, const Object& source) {
    const std::vector<TriangleCorners> onto = placedTriangles(target),
                                       from = placedTriangles(source);
    std::vector<Box3> boxes(onto.size());
    std::vector<Vec3> normals;
    std::vector<uint32_t> textured;
    for (uint32_t i = 0; i < onto.size(); ++i) {
        for (const Vec3& corner : onto[i]) boxes[i].include(toPoint3(corner));
        normals.push_back(FaceColumn(onto[i]).normal());
        if (hasPicture(scene, target.faces[i].texture)) textured.push_back(i);
    }
    const BoxTree tree(boxes, std::move(textured));

    std::vector<Givers> givers(onto.size());
    for (size_t i = 0; i < from.size(); ++i) {
        const Face& face = source.faces[i];
        const FaceColumn column(from[i]);
        if (!hasPicture(scene, face.texture) || column.normal() == Vec3{}) continue;
        const auto give = [&](uint32_t taker) {
            if (!column.isFacing(normals[taker])) return;
            auto giver = giverOf(column, from[i], uvsOf(source, face), onto[taker]);
            if (!giver) return;
            giver->texture = &scene.textureSlots[face.texture];
            givers[taker].push_back(*giver);
        };
        tree.visitWhere([&](const Box3& box) { return column.mayTouch(box); }, give);
    }
    return givers;
}

// A face as it lies in its texture, in texels.
class TexelTriangle {
public:
    TexelTriangle(std::array<Vec2, 3> uvs, const TextureSlot& texture) {
        for (int k = 0; k < 3; ++k)
            corners_[k] = {uvs[k].x * float(texture.width), uvs[k].y * float(texture.height)};
        const auto [a, b, c] = corners_;
        low = {std::min({a.x, b.x, c.x}), std::min({a.y, b.y, c.y})};
        high = {std::max({a.x, b.x, c.x}), std::max({a.y, b.y, c.y})};
        const float area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
        if (!(std::abs(area) > 1e-6f)) return; // all corners then count alike
        for (int k = 0; k < 3; ++k) {
            const Vec2 opposite = corners_[(k + 2) % 3] - corners_[(k + 1) % 3];
            slopes_[k] = {-opposite.y / area, opposite.x / area};
            heights_[k] = 1 / lengthVec2(slopes_[k]);
        }
    }

    // How far the point lies outside; 0 inside.
    float distanceTo(Vec2 p) const {
        float distance = std::max({low.x - p.x, p.x - high.x, low.y - p.y, p.y - high.y, 0.0f});
        for (int k = 0; k < 3; ++k) distance = std::max(distance, -weight(k, p) * heights_[k]);
        return distance;
    }

    // A point outside is drawn in, a little beyond the edge so that rounding cannot leave it out.
    CornerWeights weightsAt(Vec2 p) const {
        constexpr float least = 1e-3f;
        const CornerWeights w{std::max(weight(0, p), least), std::max(weight(1, p), least),
                              std::max(weight(2, p), least)};
        const float share = 1 / (w[0] + w[1] + w[2]);
        return {w[0] * share, w[1] * share, w[2] * share};
    }

    Vec2 low, high;

private:
    float weight(int k, Vec2 p) const {
        const Vec2 offset = p - corners_[(k + 1) % 3];
        return slopes_[k].x * offset.x + slopes_[k].y * offset.y;
    }

    std::array<Vec2, 3> corners_, slopes_{};
    std::array<float, 3> heights_{};
};

Vec2 centreOf(int x, int y) { return {float(x) + 0.5f, float(y) + 0.5f}; }

// Also of what is no number.
int texelWithin(float place, int size) {
    return place > 0 ? int(std::min(place, float(size - 1))) : 0;
}

constexpr int32_t noOwner = -1;

// For each texel the nearest of the triangles, the last among equals. What lies outside the picture
// is squeezed into its edge.
std::vector<int32_t> findOwners(const std::vector<TexelTriangle>& triangles, int width,
                                int height) {
    std::vector<int32_t> owners(size_t(width) * height, noOwner);
    std::vector<float> distances(owners.size(), std::numeric_limits<float>::infinity());
    constexpr size_t rowsOfBand = 64;
    parallelForRanges(size_t(height), rowsOfBand, [&](size_t begin, size_t end) {
        for (size_t i = 0; i < triangles.size(); ++i) {
            const TexelTriangle& triangle = triangles[i];
            const int left = texelWithin(triangle.low.x - margin, width);
            const int right = texelWithin(triangle.high.x + margin, width);
            const int top = std::max(texelWithin(triangle.low.y - margin, height), int(begin));
            const int bottom =
                std::min(texelWithin(triangle.high.y + margin, height), int(end) - 1);
            for (int y = top; y <= bottom; ++y)
                for (int x = left; x <= right; ++x) {
                    const float distance = triangle.distanceTo(centreOf(x, y));
                    const bool atEdge = x == 0 || y == 0 || x == width - 1 || y == height - 1;
                    const size_t texel = size_t(y) * width + x;
                    if (!(distance <= distances[texel]) || (distance > margin && !atEdge)) continue;
                    distances[texel] = distance;
                    owners[texel] = int32_t(i);
                }
        }
    });
    return owners;
}

// Null when no face gives one.
const uint8_t* colourAt(const Givers& givers, const CornerWeights& weights) {
    const Giver* nearest = nullptr;
    float least = FaceColumn::reach;
    for (const Giver& giver : givers) {
        if (mixCorners(weights, giver.inside[0]) < 0 || mixCorners(weights, giver.inside[1]) < 0 ||
            mixCorners(weights, giver.inside[2]) < 0)
            continue;
        const float distance = std::abs(mixCorners(weights, giver.height));
        if (!(distance <= least)) continue;
        least = distance;
        nearest = &giver;
    }
    if (!nearest) return nullptr;
    const auto wrapped = [&](const AtCorners& coordinates, uint32_t size) {
        const float place = mixCorners(weights, coordinates);
        return size_t(texelWithin((place - std::floor(place)) * float(size), int(size)));
    };
    const TextureSlot& texture = *nearest->texture;
    const size_t row = wrapped(nearest->v, texture.height);
    return &texture.pixels[(row * texture.width + wrapped(nearest->u, texture.width)) * 4];
}

// Nothing when no texel was reached.
std::optional<Bytes> projectedPixels(const TextureSlot& texture, int slot, const Object& target,
                                     const std::vector<Givers>& givers) {
    std::vector<size_t> faces;
    std::vector<TexelTriangle> triangles;
    for (size_t i = 0; i < target.faces.size(); ++i) {
        if (target.faces[i].texture != slot) continue;
        faces.push_back(i);
        triangles.emplace_back(uvsOf(target, target.faces[i]), texture);
    }
    if (faces.empty()) return {};

    const int width = int(texture.width);
    const std::vector<int32_t> owners = findOwners(triangles, width, int(texture.height));
    Bytes pixels = texture.pixels;
    std::atomic<bool> reached = false;
    parallelFor(texture.height, [&](size_t y) {
        bool reachedRow = false;
        for (int x = 0; x < width; ++x) {
            const int32_t owner = owners[y * width + x];
            if (owner == noOwner) continue;
            const uint8_t* colour =
                colourAt(givers[faces[owner]], triangles[owner].weightsAt(centreOf(x, int(y))));
            if (colour) std::copy_n(colour, 3, &pixels[(y * width + x) * 4]);
            reachedRow |= colour != nullptr;
        }
        if (reachedRow) reached = true;
    });
    return reached ? std::optional(std::move(pixels)) : std::nullopt;
}

} // namespace

std::vector<int> projectTextureOntoObject(Scene& scene, const Object& target,
                                          const Object& source) {
    const std::vector<Givers> givers = findGivers(scene, target, source);

    // Both objects may wear one texture, so none changes before all are read.
    std::vector<int> slots;
    std::vector<Bytes> pictures;
    for (int slot = 0; slot < sceneTextureCount; ++slot) {
        if (!hasPicture(scene, slot)) continue;
        auto pixels = projectedPixels(scene.textureSlots[slot], slot, target, givers);
        if (!pixels) continue;
        slots.push_back(slot);
        pictures.push_back(*std::move(pixels));
    }
    for (size_t i = 0; i < slots.size(); ++i)
        scene.textureSlots[slots[i]].pixels = std::move(pictures[i]);
    return slots;
}

} // namespace korvane
