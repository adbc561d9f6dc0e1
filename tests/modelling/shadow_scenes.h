// Scenes with shadows, and plain ray casting as their judge.
#pragma once

#include <random>

#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "modelling/primitives.h"
#include "modelling/shadow_bsp.h"
#include "solids.h"

namespace korvane {

inline const ShadowLight defaultSun{true, normalizePoint3({1.2, 1, -1.3})};

// Seen from outside, as the lighting takes what looks inwards.
inline Object exteriorAt(Object mesh, Vec3 position, Vec3 rotation = {}) {
    mesh.attribute = kindExterior;
    mesh.position = position;
    mesh.rotation = rotation;
    return mesh;
}

// Two faces at y = 0 that are seen from above, with texture and lightmap across them once.
inline Object groundOf(float side, Vec3 position) {
    const float h = side / 2;
    Object ground =
        meshOf({{-h, 0, -h}, {h, 0, -h}, {h, 0, h}, {-h, 0, h}}, {{0, 1, 2}, {0, 2, 3}});
    for (Vertex& vertex : ground.vertices)
        vertex.uv = vertex.lightmapUv = {vertex.localPosition.x / side + 0.5f,
                                         vertex.localPosition.z / side + 0.5f};
    computeObjectNormals(ground);
    return exteriorAt(std::move(ground), position);
}

// The corners of a face, wound for the side that is seen.
inline std::array<Point3, 3> seenCorners(const Object& object, const Face& face) {
    const Matrix4 placement = composePlacement(object).positions;
    std::array<Point3, 3> corners;
    for (int k = 0; k < 3; ++k)
        corners[k] = transformPoint3(toPoint3(object.corner(face, k).localPosition), placement);
    if (object.attribute != kindInterior) std::swap(corners[1], corners[2]);
    return corners;
}

class RayJudge {
public:
    void add(const Object& object) {
        for (const Face& face : object.faces) faces_.push_back(seenCorners(object, face));
    }

    // Only faces that turn away from the light throw shadows.
    bool isLit(const ShadowLight& light, Point3 p) const {
        const Point3 ray = light.rayAt(p) * (light.isDirectional ? -1e4 : -1);
        for (const auto& [a, b, c] : faces_) {
            const Point3 normal = crossPoint3(c - a, b - a);
            const double closing = dotPoint3(normal, ray);
            if (!(closing < 0)) continue;
            const double t = dotPoint3(normal, a - p) / closing;
            if (t <= 0 || t >= 1) continue;
            const Point3 hit = p + ray * t;
            const auto isWithin = [&](Point3 from, Point3 to) {
                return dotPoint3(crossPoint3(hit - from, to - from), normal) >= 0;
            };
            if (isWithin(a, b) && isWithin(b, c) && isWithin(c, a)) return false;
        }
        return true;
    }

    // Whether a step of `reach` along an axis changes the answer.
    bool isNearBorder(const ShadowLight& light, Point3 p, double reach) const {
        for (const Point3 step : {Point3{reach, 0, 0}, Point3{0, reach, 0}, Point3{0, 0, reach}})
            if (isLit(light, p + step) != isLit(light, p - step)) return true;
        return false;
    }

private:
    std::vector<std::array<Point3, 3>> faces_;
};

inline ShadowBspSet shadowsOf(const ShadowLight& light, const std::vector<Object>& objects) {
    std::vector<OccluderPolygonGroup> groups;
    for (const Object& object : objects)
        for (auto& group : collectObjectFacesForLight(object, composePlacement(object).positions,
                                                      object.attribute != kindInterior))
            groups.push_back(std::move(group));
    std::vector<const OccluderPolygonGroup*> all;
    for (const OccluderPolygonGroup& group : groups) all.push_back(&group);
    return {light, all};
}

// A ground of 40 × 40 first, then boxes, balls, rings and sheets that stand, float and sink.
inline std::vector<Object> clutterAround(Vec3 centre, std::mt19937& random, int count = 8) {
    const auto within = [&](float reach) { return (float(random() % 2001) / 1000 - 1) * reach; };
    std::vector<Object> objects;
    objects.push_back(groundOf(40, centre));
    for (int i = 0; i < count; ++i) {
        Object mesh = i % 4 == 0   ? boxBetween({-1, -2, -0.5f}, {1, 0, 0.5f})
                      : i % 4 == 1 ? *buildUvSphereMesh(1.5f, 8)
                      : i % 4 == 2 ? *buildTorusMesh(2, 0.5f, 8)
                                   : *buildGridMesh(3, 2, 5);
        const Vec3 place{within(8), i == 0 ? 0 : within(2) - 2, within(8)};
        const Vec3 turn = i == 0 ? Vec3{} : Vec3{within(180), within(180), within(180)};
        objects.push_back(exteriorAt(std::move(mesh), centre + place, turn));
    }
    return objects;
}

} // namespace korvane
