#include "formats/export/screen_triangles.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "formats/export/cut_polygon.h"
#include "formats/export/painting_order.h"
#include "formats/images/mean_colour.h"

namespace korvane {
namespace {

constexpr double nearDepth = 2;
constexpr float darkestShade = 0.3f;
constexpr Vec3 white{1, 1, 1};

bool isSeen(const std::array<Vec2, 3>& corners, PictureSize size, float sign) {
    const auto [a, b, c] = corners;
    const auto [left, right] = std::minmax({a.x, b.x, c.x});
    const auto [top, bottom] = std::minmax({a.y, b.y, c.y});
    const double area = double(b.x - a.x) * (c.y - a.y) - double(c.x - a.x) * (b.y - a.y);
    return left < float(size.width) && right >= 0 && top < float(size.height) && bottom >= 0 &&
           area * sign > 0 && std::isfinite(area);
}

// `look` has all but corners and depth; `sign` is -1 for a face that is seen from its back.
void projectFaceToScreen(const std::array<Point3, 3>& seen, ScreenTriangle look, float sign,
                         const PictureProjection& projection, PictureSize size,
                         ScreenTriangles& out) {
    if (std::max({seen[0].z, seen[1].z, seen[2].z}) <= nearDepth) return;
    CutPolygon far(seen[0], seen[1], seen[2]);
    cut(far, [](Point3 p) { return p.z - nearDepth; });
    for (size_t k = 2; k < far.count(); ++k) {
        const Vec3 a = toVec3(far[0]), b = toVec3(far[k - 1]), c = toVec3(far[k]);
        look.corners = {projection.pixelOf(a), projection.pixelOf(b), projection.pixelOf(c)};
        look.depths = {a.z, b.z, c.z};
        if (isSeen(look.corners, size, sign)) out.push_back(look);
    }
}

} // namespace

ScreenProjector::ScreenProjector(const ExportedScene& scene, PictureSize size, Vec3 toLight)
    : size_(size), toLight_(toLight) {
    for (int number = 0; number < int(scene.textureSlots.size()); ++number) {
        const TextureSlot* texture = scene.findTexture(number);
        if (!texture) {
            meanColours_.push_back(white);
            continue;
        }
        const auto [red, green, blue] = meanColourOf(*texture);
        meanColours_.push_back({red, green, blue});
    }
}

ScreenTriangles ScreenProjector::project(const ExportedScene& scene,
                                         const PictureCamera& camera) const {
    const PictureProjection projection(camera, size_);
    ScreenTriangles triangles;
    std::vector<Point3> seen;
    const auto projectObject = [&](const Object& object, const Placement& placement, float sign) {
        seen.clear();
        for (const Vertex& vertex : object.vertices)
            seen.push_back(toPoint3(projection.asSeen(
                transformPointMatrix4(vertex.localPosition, placement.positions))));
        for (const Face& face : object.faces) {
            const Vec3 normal = transformDirectionMatrix4(face.normal, placement.positions);
            const float shade =
                std::min(1.0f, std::max(darkestShade, dotVec3(normal, toLight_) * sign));
            const bool hasTexture = size_t(face.texture) < meanColours_.size();
            const Vec3 colour = (hasTexture ? meanColours_[face.texture] : white) * shade * 255;
            const auto [a, b, c] = face.indices;
            const ScreenTriangle look{
                .colour = {uint8_t(colour.x), uint8_t(colour.y), uint8_t(colour.z)},
                .uvs = {object.vertices[a].uv, object.vertices[b].uv, object.vertices[c].uv},
                .texture = face.texture};
            projectFaceToScreen({seen[a], seen[b], seen[c]}, look, sign, projection, size_,
                                triangles);
        }
    };
    for (const Object* object : scene.worldObjects)
        projectObject(*object, composePlacement(*object),
                      object->attribute == kindInterior ? 1 : -1);
    for (const Object* object : scene.addedObjects)
        if (!isTagObject(*object)) projectObject(*object, currentPlacement(*object), 1);
    return inPaintingOrder(std::move(triangles), size_);
}

ScreenTriangles cutToPicture(const ScreenTriangles& triangles, PictureSize size,
                             bool (*fits)(const ScreenTriangle&)) {
    const auto pixelOf = [&](Point3 p) {
        return Vec2{std::clamp(float(p.x), 0.0f, float(size.width)),
                    std::clamp(float(p.y), 0.0f, float(size.height))};
    };
    ScreenTriangles result;
    for (ScreenTriangle triangle : triangles) {
        if (fits(triangle)) {
            result.push_back(triangle);
            continue;
        }
        CutPolygon part;
        for (const Vec2 corner : triangle.corners) part.add({corner.x, corner.y, 0});
        cut(part, [](Point3 p) { return p.x; });
        cut(part, [](Point3 p) { return p.y; });
        cut(part, [&](Point3 p) { return size.width - p.x; });
        cut(part, [&](Point3 p) { return size.height - p.y; });
        for (size_t k = 2; k < part.count(); ++k) {
            triangle.corners = {pixelOf(part[0]), pixelOf(part[k - 1]), pixelOf(part[k])};
            result.push_back(triangle);
        }
    }
    return result;
}

} // namespace korvane
