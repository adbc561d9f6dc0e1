#include "modelling/flat_regions.h"

#include <algorithm>

#include "core/precision.h"
#include "modelling/face_mapping.h"
#include "modelling/point3.h"

namespace korvane {
namespace {

Point3 placeOf(const Object& object, const JoinedMesh& mesh, uint32_t point) {
    return toPoint3(object.vertices[mesh.vertexAt[point]].localPosition);
}

struct Shape {
    Point3 normal; // as long as the doubled area
    double longestSide = 0;
};

Shape shapeOf(const Object& object, const JoinedMesh& mesh, uint32_t face) {
    const Point3 a = placeOf(object, mesh, mesh.faces[face][0]);
    const Point3 b = placeOf(object, mesh, mesh.faces[face][1]);
    const Point3 c = placeOf(object, mesh, mesh.faces[face][2]);
    return {crossPoint3(c - a, b - a),
            std::max({lengthPoint3(b - a), lengthPoint3(c - b), lengthPoint3(a - c)})};
}

bool hasSameMaterial(const Face& a, const Face& b) {
    return a.texture == b.texture && a.texture2 == b.texture2 && a.lightmap == b.lightmap &&
           a.selectMark == b.selectMark;
}

} // namespace

FlatRegions::FlatRegions(const Object& object, const JoinedMesh& mesh, const RebuildOptions& rules)
    : isSliver(mesh.faces.size()) {
    const uint32_t faceCount = uint32_t(mesh.faces.size());
    std::vector<Point3> normals(faceCount);
    std::vector<std::pair<float, uint32_t>> seeds;
    for (uint32_t face = 0; face < faceCount; ++face) {
        const auto [normal, side] = shapeOf(object, mesh, face);
        const double area = lengthPoint3(normal);
        isSliver[face] = area <= 2 * precision.weldEpsilon * side;
        normals[face] = normalizePoint3(normal);
        if (!isSliver[face]) seeds.push_back({-float(area), face});
    }
    std::sort(seeds.begin(), seeds.end());

    const FaceNeighbours neighbours = findFaceNeighbours(mesh.faces);
    std::vector<bool> isTaken(faceCount);
    for (const auto& [area, seed] : seeds) {
        if (isTaken[seed]) continue;
        isTaken[seed] = true;
        const Face& like = object.faces[mesh.sources[seed]];
        const Point3 normal = normals[seed], origin = placeOf(object, mesh, mesh.faces[seed][0]);
        const FaceMapping mapping(object, like);
        // Long walls of small numbers are flat to the last digit of their coordinates only.
        const auto isInPlane = [&](uint32_t face) {
            for (const uint32_t corner : mesh.faces[face]) {
                const Point3 from = placeOf(object, mesh, corner) - origin;
                const double slack = 10 * precision.weldEpsilon + 1e-6 * lengthPoint3(from);
                if (!(std::abs(dotPoint3(normal, from)) <= slack)) return false;
            }
            return true;
        };
        const auto belongs = [&](uint32_t face) {
            const Face& other = object.faces[mesh.sources[face]];
            if (rules.byTag && other.tag != like.tag) return false;
            if (isSliver[face]) return isInPlane(face);
            if (!(dotPoint3(normal, normals[face]) > 1 - precisionEpsilons.distanceEpsilon))
                return false;
            if (!isInPlane(face)) return false;
            if (rules.byShapeAlone) return true;
            if (!hasSameMaterial(like, other)) return false;
            for (int k = 0; k < 3; ++k) {
                const Vertex& corner = object.corner(other, k);
                const Vec2 apart = mapping.uvAt(corner.localPosition) - corner.uv;
                if (!(lengthVec2(apart) < precision.planeEpsilon)) return false;
            }
            return true;
        };
        std::vector<uint32_t> faces{seed};
        for (size_t i = 0; i < faces.size(); ++i) {
            for (const int32_t neighbour : neighbours[faces[i]]) {
                if (neighbour < 0 || isTaken[neighbour] || !belongs(uint32_t(neighbour))) continue;
                isTaken[neighbour] = true;
                faces.push_back(uint32_t(neighbour));
            }
        }
        std::sort(faces.begin(), faces.end());
        regions.push_back({seed, std::move(faces)});
    }
    std::sort(regions.begin(), regions.end(),
              [](const Region& a, const Region& b) { return a.faces[0] < b.faces[0]; });
}

} // namespace korvane
