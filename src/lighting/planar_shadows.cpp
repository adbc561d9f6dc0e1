#include "lighting/planar_shadows.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <optional>

#include "core/flip.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/selection.h"
#include "lighting/cell_boxes.h"
#include "modelling/face_mapping.h"
#include "modelling/rebuild.h"

namespace korvane {
namespace {

constexpr float leastFacing = 0.1f; // of shadows

float angleBetween(Vec3 a, Vec3 b) {
    return std::atan2(lengthVec3(crossVec3(a, b)), dotVec3(a, b));
}

// A round cone from the light that holds the whole caster.
class Beam {
public:
    explicit Beam(const PlanarCaster& caster) : light_(caster.light) {
        const auto forEachWay = [&](const auto& use) {
            for (const CsgPolygon& polygon : caster.polygons)
                for (const CsgCorner& corner : polygon) use(toVec3(corner.position) - light_);
        };
        forEachWay([&](Vec3 way) { axis_ += normalizeVec3(way); });
        axis_ = normalizeVec3(axis_);
        forEachWay([&](Vec3 way) { angle_ = std::max(angle_, angleBetween(axis_, way)); });
    }

    Vec3 axis() const { return axis_; }

    bool mayReach(const Box& box) const {
        constexpr float widest = 0.49f * std::numbers::pi_v<float>; // a wider one is not convex
        const Vec3 way = centreOf(box) - light_;
        const float radius = lengthVec3(box.high - box.low) / 2, distance = lengthVec3(way);
        return angle_ > widest || distance <= radius ||
               angleBetween(axis_, way) <= angle_ + std::asin(radius / distance);
    }

private:
    Vec3 light_, axis_;
    float angle_ = 0;
};

// The side that is seen, in the world, in as few patches as can be.
struct ShadowReceiver {
    Object mesh;
    std::vector<FaceGroup> patches;
    std::vector<Box> boxes;

    explicit ShadowReceiver(const Object& object) {
        Object seen = object.attribute == kindInterior ? duplicateObject(object)
                                                       : duplicateObjectFlipped(object);
        for (Face& face : seen.faces) face.tag = face.lightmap = face.group = 0;
        mesh = rebuildObjectMesh(seen);
        for (Face& face : mesh.faces) face.tag = face.selectMark; // panes are patches of their own
        mesh.position = object.position;
        mesh.rotation = object.rotation;
        computeObjectNormals(mesh);
        computeObjectWorldGeometry(mesh);
        patches = buildFaceKdTreeWithEdges(mesh, 0).groups;
        for (const FaceGroup& patch : patches) {
            const Vec3 first = mesh.corner(mesh.faces[patch.faces[0]], 0).worldPosition;
            Box& box = boxes.emplace_back(Box{first, first});
            for (const Outline& outline : patch.outlines)
                for (const uint32_t vertex : outline)
                    box.include(mesh.vertices[vertex].worldPosition);
        }
    }
};

struct OverlayCorner {
    Vec3 position;
    Vec2 receiverUv, casterUv;
};
using OverlayTriangles = std::vector<OverlayCorner>; // three each

// What stands before a caster lies in nobody's shadow.
std::vector<CsgPolygon> keepAbove(const SolidBspNode& receiver,
                                  const std::vector<CsgPolygon>& casters) {
    std::vector<CsgPolygon> above;
    for (const CsgPolygon& polygon : casters)
        if (auto [front, back] = splitPolygon(polygon, receiver); !front.empty())
            above.push_back(std::move(front));
    return above;
}

// Texture coordinates run evenly across a triangle, but a picture that is thrown at a slant is
// stretched more the farther it gets. Across a slice it is stretched nearly alike.
std::vector<CsgPolygon> sliceByStretch(std::vector<CsgPolygon> polygons, Point3 light,
                                       Point3 normal) {
    constexpr double step = 1.04, mostStretch = 1000;
    std::vector<CsgPolygon> slices;
    for (CsgPolygon& rest : polygons) {
        double least = HUGE_VAL, most = 0;
        for (const CsgCorner& corner : rest) {
            const double fall = dotPoint3(normal, light - corner.position);
            least = std::min(least, fall);
            most = std::max(most, fall);
        }
        if (!(most > 0)) continue;
        least = std::max(least, most / mostStretch);
        // All are cut at the same heights, so that neighbours get the same corners.
        double fall = std::pow(step, std::floor(std::log(most) / std::log(step)));
        for (; fall > least; fall /= step) {
            auto [above, below] = splitPolygon(rest, {normal, fall - dotPoint3(normal, light)});
            if (above.empty()) break;
            if (!below.empty()) slices.push_back(std::move(below));
            rest = std::move(above);
        }
        slices.push_back(std::move(rest));
    }
    return slices;
}

void castOnPatch(const Object& mesh, const FaceGroup& patch, const PlanarCaster& caster,
                 OverlayKind kind, OverlayTriangles& triangles) {
    const auto cone = buildContourQuadsTowardPoint(mesh, patch, caster.light);
    if (!cone) return;
    const Face& face = mesh.faces[patch.faces[0]];
    const FaceMapping mapping(mesh, face);
    const Vec3 onPatch = mesh.corner(face, 0).localPosition;
    const Matrix4 toLocal = setMatrix4Transposed(composePlacement(mesh).normals);
    const Point3 light = toPoint3(caster.light), normal = toPoint3(face.worldNormal);
    const double height = dotPoint3(normal, light - toPoint3(mesh.corner(face, 0).worldPosition));

    const std::vector<CsgPolygon> polygons =
        kind == OverlayKind::picture
            ? caster.polygons
            : keepAbove({normal, height - dotPoint3(normal, light)}, caster.polygons);
    for (const CsgPolygon& piece :
         sliceByStretch(splitCsgPolygonsLocal(*cone, polygons), light, normal)) {
        std::vector<OverlayCorner> corners;
        for (const CsgCorner& corner : piece) {
            const double fall = dotPoint3(normal, light - corner.position);
            if (!(fall > 0)) break;
            const Point3 place = mixPoint3(light, corner.position, height / fall);
            Vec3 local =
                transformDirectionMatrix4(toVec3(place - toPoint3(mesh.position)), toLocal);
            // Far from the origin the places of the world are rounded too much to lie on the patch.
            local -= face.normal * dotVec3(face.normal, local - onPatch);
            corners.push_back({local, mapping.uvAt(local), {float(corner.u), float(corner.v)}});
        }
        if (corners.size() < piece.size()) continue;
        for (size_t k = 2; k < corners.size(); ++k) {
            const OverlayCorner &a = corners[0], &b = corners[k - 1], &c = corners[k];
            const Vec3 facing = crossVec3(c.position - a.position, b.position - a.position);
            const bool isTurned = dotVec3(facing, face.normal) < 0;
            triangles.insert(triangles.end(), {a, isTurned ? c : b, isTurned ? b : c});
        }
    }
}

bool takesCaster(const Object& mesh, const FaceGroup& patch, const PlanarCaster& caster,
                 const Beam& beam, OverlayKind kind) {
    const Face& face = mesh.faces[patch.faces[0]];
    const float height =
        dotVec3(face.worldNormal, caster.light - mesh.corner(face, 0).worldPosition);
    if (kind == OverlayKind::picture) return height > 0;
    return height > leastFacing && dotVec3(beam.axis(), face.worldNormal) < -leastFacing;
}

struct PartKey {
    size_t caster = 0;
    int texture = 0; // of the patch, for shadows
    bool isPane = false;

    auto operator<=>(const PartKey&) const = default;
};
using OverlayParts = std::map<PartKey, OverlayTriangles>;

} // namespace

std::unique_ptr<VertexBufferContainer> buildPlanarOverlay(const Object& receiver,
                                                          std::span<const PlanarCaster> casters,
                                                          OverlayKind kind, Vec3 colour) {
    const bool isShadow = kind == OverlayKind::shadow;
    std::optional<ShadowReceiver> seen;
    OverlayParts parts;
    for (size_t i = 0; i < casters.size(); ++i) {
        const Beam beam(casters[i]);
        if (receiver.faces.empty() || !beam.mayReach(worldBoxOf(receiver))) continue;
        if (!seen) seen.emplace(receiver);
        for (size_t k = 0; k < seen->patches.size(); ++k) {
            const FaceGroup& patch = seen->patches[k];
            if (takesCaster(seen->mesh, patch, casters[i], beam, kind) &&
                beam.mayReach(seen->boxes[k]))
                castOnPatch(seen->mesh, patch, casters[i], kind,
                            parts[{i, isShadow ? patch.texture : 0,
                                   isTransparent(seen->mesh.faces[patch.faces[0]])}]);
        }
    }
    std::erase_if(parts, [](const auto& part) { return part.second.empty(); });
    if (parts.empty()) return nullptr;

    int count = 0;
    for (const auto& part : parts) count += int(part.second.size());
    auto container = std::make_unique<VertexBufferContainer>();
    container->flags = withColour | withUv | uvFromVertices;
    if (isShadow) container->flags |= withLightmapUv | withSecondTexture;
    createVertexBufferContainer(*container, count, count);
    container->drawnByParts = true;
    lockContainerVertices(*container);
    uint32_t next = 0;
    for (const auto& [key, corners] : parts) {
        const int texture = casters[key.caster].texture;
        container->parts.push_back({.firstIndex = next,
                                    .endIndex = next + uint32_t(corners.size()),
                                    .texture = isShadow ? std::max(key.texture, 0) : texture,
                                    .texture2 = isShadow ? texture : 0,
                                    .blendMode = key.isPane ? alphaPart : opaquePart});
        for (const OverlayCorner& corner : corners) {
            const int vertex = int(next);
            setContainerVertexPosition(*container, vertex, corner.position);
            setContainerVertexColorRGB(*container, vertex, colour.x, colour.y, colour.z);
            setContainerVertexUV(*container, vertex,
                                 isShadow ? corner.receiverUv : corner.casterUv);
            setContainerVertexUV(*container, vertex, corner.casterUv, 1);
            container->lockedIndices[next] = next;
            ++next;
        }
    }
    unlockContainer(*container);
    return container;
}

} // namespace korvane
