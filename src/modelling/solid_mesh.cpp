#include "modelling/solid_mesh.h"

#include <map>
#include <numeric>

#include "core/enclosure.h"
#include "core/object_geometry.h"

namespace korvane {
namespace {

// Rooms are turned by whole or half degrees about one axis. These angles, about 34.8, 16.4 and 52.3
// degrees, leave each of their walls at least 0.16 degrees off every axis plane.
constexpr double turnAngles[3] = {0.6079, 0.2866, 0.9125};

Point3 turn(Point3 p) {
    for (int axis = 0; axis < 3; ++axis) {
        const double c = std::cos(turnAngles[axis]), s = std::sin(turnAngles[axis]);
        p = {p.y * c - p.z * s, p.y * s + p.z * c, p.x};
    }
    return p;
}

} // namespace

// The rows of a placement are only about at right angles, in single precision: the way back is the
// exact inverse.
MeetingFrame::MeetingFrame(const Object& object, Vec3 origin) {
    const Matrix4 placement = composePlacement(object).positions;
    for (int axis = 0; axis < 3; ++axis)
        toFrame_[axis] = turn({placement(axis, 0), placement(axis, 1), placement(axis, 2)});
    shift_ = turn(toPoint3(object.position) - toPoint3(origin));
    const Point3 yz = crossPoint3(toFrame_[1], toFrame_[2]),
                 zx = crossPoint3(toFrame_[2], toFrame_[0]),
                 xy = crossPoint3(toFrame_[0], toFrame_[1]);
    const double scale = 1 / dotPoint3(toFrame_[0], yz);
    toLocal_ = {Point3{yz.x, zx.x, xy.x} * scale, Point3{yz.y, zx.y, xy.y} * scale,
                Point3{yz.z, zx.z, xy.z} * scale};
}

SolidMesh::SolidMesh(const Object& object, const MeetingFrame& frame, double tolerance,
                     Facing facing)
    : WeldedMesh(object, float(tolerance)), edges({}) {
    placePoints(object, frame);
    addLids();
    findSides(facing);
    finish(tolerance);
}

SolidMesh::SolidMesh(const Object& closed, const MeetingFrame& frame, double tolerance,
                     Facing facing, const Box3& reach)
    : edges({}) {
    joinWithin(reach, closed, frame, tolerance);
    placePoints(closed, frame);
    const bool looksIn = facesLookInwards(closed);
    isFlipped = facing == Facing::inwards || (facing != Facing::outwards && looksIn);
    isCavity = isFlipped != looksIn;
    finish(tolerance);
}

// The points stand in the same order as those of the whole mesh.
void SolidMesh::joinWithin(const Box3& reach, const Object& object, const MeetingFrame& frame,
                           double tolerance) {
    std::vector<Point3> places;
    std::vector<uint8_t> beyond; // which sides of the reach a vertex lies, one bit for each
    places.reserve(object.vertices.size());
    beyond.reserve(object.vertices.size());
    for (const Vertex& vertex : object.vertices) {
        const Point3 p = places.emplace_back(frame.fromLocal(vertex.localPosition));
        beyond.push_back(uint8_t((p.x < reach.low[0]) | (p.x > reach.high[0]) << 1 |
                                 (p.y < reach.low[1]) << 2 | (p.y > reach.high[1]) << 3));
    }
    std::vector<uint32_t> near;
    Box3 nearBox;
    for (uint32_t face = 0; face < object.faces.size(); ++face) {
        const Triangle& corners = object.faces[face].indices;
        if (!(beyond[corners[0]] & beyond[corners[1]] & beyond[corners[2]])) {
            near.push_back(face);
            for (const uint32_t corner : corners) nearBox.include(places[corner], 2 * tolerance);
            continue;
        }
        if (!isPart) leftOut_ = {places[corners[0]], places[corners[0]]};
        isPart = true;
        for (const uint32_t corner : corners) {
            const Point3 p = places[corner];
            auto& [low, high] = leftOut_;
            low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
            high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
        }
    }

    // Also vertices that only other faces have: they may be the first ones at their places.
    std::vector<uint32_t> vertices, numberOf(places.size());
    std::vector<Vec3> nearPlaces;
    for (uint32_t vertex = 0; vertex < places.size(); ++vertex) {
        if (!nearBox.holds(places[vertex])) continue;
        numberOf[vertex] = uint32_t(vertices.size());
        vertices.push_back(vertex);
        nearPlaces.push_back(object.vertices[vertex].localPosition);
    }
    std::vector<Triangle> triangles;
    for (const uint32_t face : near) {
        const auto [a, b, c] = object.faces[face].indices;
        triangles.push_back({numberOf[a], numberOf[b], numberOf[c]});
    }
    WeldedMesh mesh(nearPlaces, triangles, float(tolerance));
    for (const uint32_t vertex : mesh.vertexAt) vertexAt.push_back(vertices[vertex]);
    for (const uint32_t face : mesh.sources) sources.push_back(near[face]);
    pointOf.resize(places.size());
    for (uint32_t i = 0; i < vertices.size(); ++i) pointOf[vertices[i]] = mesh.pointOf[i];
    faces = std::move(mesh.faces);
}

void SolidMesh::placePoints(const Object& object, const MeetingFrame& frame) {
    points.reserve(vertexAt.size());
    for (const uint32_t vertex : vertexAt)
        points.push_back(frame.fromLocal(object.vertices[vertex].localPosition));
}

void SolidMesh::finish(double tolerance) {
    if (isFlipped)
        for (Triangle& corners : faces) std::swap(corners[1], corners[2]);
    placeFaces(tolerance);
    edges = EdgeMap(faces);
}

// The middle point of a lid is the first corner of its faces.
void SolidMesh::addLids() {
    const std::vector<DirectedEdge> open = findOpenEdges(faces, points.size());
    if (open.empty()) return;
    std::vector<uint32_t> towardsRoot(points.size());
    std::iota(towardsRoot.begin(), towardsRoot.end(), 0u);
    const auto holeAt = [&](uint32_t point) {
        while (towardsRoot[point] != point)
            point = towardsRoot[point] = towardsRoot[towardsRoot[point]];
        return point;
    };
    for (const auto& [a, b] : open) towardsRoot[holeAt(a)] = holeAt(b);
    std::map<uint32_t, std::vector<DirectedEdge>> holes;
    for (const DirectedEdge& edge : open) holes[holeAt(edge[0])].push_back(edge);
    for (const auto& [root, rim] : holes) {
        Point3 sum;
        double length = 0;
        for (const auto& [a, b] : rim) {
            const double part = lengthPoint3(points[b] - points[a]);
            sum = sum + (points[a] + points[b]) * part;
            length += part;
            faces.push_back({uint32_t(points.size()), b, a});
        }
        points.push_back(length > 0 ? sum * (0.5 / length) : points[root]);
    }
}

// A solid with holes in its surface still shows its sides by its volume.
void SolidMesh::findSides(Facing facing) {
    double volume = 0, ownArea = 0, lidArea = 0;
    for (uint32_t face = 0; face < faces.size(); ++face) {
        const Point3 area = areaOf(face);
        volume += dotPoint3(area, points[faces[face][0]] - points[0]);
        if (hasLids()) (isLid(face) ? lidArea : ownArea) += lengthPoint3(area);
    }
    constexpr double mostOfLids = 0.6; // half a ball has 0.5
    enclosesSpace = lidArea <= mostOfLids * ownArea;
    const bool shapeTells = facing == Facing::unknown && enclosesSpace;
    isFlipped = shapeTells ? volume < 0 : facing != Facing::outwards;
    isCavity = isFlipped != (volume < 0);
}

Point3 SolidMesh::areaOf(uint32_t face) const {
    const auto [a, b, c] = faces[face];
    return crossPoint3(points[c] - points[a], points[b] - points[a]);
}

void SolidMesh::placeFaces(double tolerance) {
    std::vector<Box3> pointBoxes(points.size());
    for (size_t i = 0; i < points.size(); ++i) pointBoxes[i].include(points[i], 2 * tolerance);
    normals.resize(faces.size());
    boxes.assign(faces.size(), {});
    box = {};
    if (isPart)
        for (const Point3 corner : leftOut_) box.include(corner, 2 * tolerance);
    for (uint32_t face = 0; face < faces.size(); ++face) {
        normals[face] = normalizePoint3(areaOf(face));
        for (const uint32_t corner : faces[face]) boxes[face].include(pointBoxes[corner]);
        box.include(boxes[face]);
    }
}

void SolidMesh::movePoints(const std::vector<Point3>& steps, double tolerance) {
    homes = points;
    for (size_t i = 0; i < points.size(); ++i) points[i] = points[i] + steps[i];
    placeFaces(tolerance);
}

bool sharePlanes(SolidMesh& a, SolidMesh& b, double tolerance) {
    constexpr size_t mostPlanes = 200;
    constexpr uint32_t none = ~0u;
    const std::array meshes{&a, &b};
    struct Seed {
        double area;
        int mesh;
        uint32_t face;
    };
    std::vector<Seed> seeds;
    std::array<std::vector<uint32_t>, 2> planeOf;
    for (const int i : {0, 1}) {
        planeOf[i].assign(meshes[i]->ownFaceCount(), none);
        for (uint32_t face = 0; face < meshes[i]->ownFaceCount(); ++face)
            if (meshes[i]->boxes[face].touches(meshes[1 - i]->box))
                seeds.push_back({lengthPoint3(meshes[i]->areaOf(face)), i, face});
    }
    std::ranges::stable_sort(seeds, std::greater(), &Seed::area);
    std::vector<Plane> planes;
    for (const auto& [area, i, face] : seeds) {
        const SolidMesh& mesh = *meshes[i];
        const auto holdsFace = [&, &corners = mesh.faces[face]](const Plane& plane) {
            return std::ranges::all_of(corners, [&](uint32_t point) {
                return std::abs(plane.heightOf(mesh.points[point])) <= tolerance;
            });
        };
        const auto plane = std::ranges::find_if(planes, holdsFace);
        planeOf[i][face] = uint32_t(plane - planes.begin());
        if (plane != planes.end()) continue;
        if (planes.size() == mostPlanes) return false;
        planes.push_back({mesh.normals[face], mesh.points[mesh.faces[face][0]]});
    }
    for (const int i : {0, 1}) {
        SolidMesh& mesh = *meshes[i];
        std::vector<std::array<uint32_t, 3>> planesAt(mesh.points.size(), {none, none, none});
        for (uint32_t face = 0; face < mesh.ownFaceCount(); ++face) {
            if (planeOf[i][face] == none) continue;
            for (const uint32_t point : mesh.faces[face])
                for (uint32_t& at : planesAt[point]) {
                    if (at == planeOf[i][face]) break;
                    if (at != none) continue;
                    at = planeOf[i][face];
                    break;
                }
        }
        for (uint32_t point = 0; point < mesh.points.size(); ++point) {
            Point3 place = mesh.points[point];
            std::array<Point3, 3> across;
            int count = 0;
            for (const uint32_t at : planesAt[point]) {
                if (at == none) break;
                Point3 way = planes[at].normal; // along the planes before
                for (int k = 0; k < count; ++k) way = way - across[k] * dotPoint3(across[k], way);
                if (lengthPoint3(way) < 0.01) continue;
                way = normalizePoint3(way);
                place =
                    place - way * (planes[at].heightOf(place) / dotPoint3(way, planes[at].normal));
                across[count++] = way;
            }
            if (lengthPoint3(place - mesh.points[point]) <= 4 * tolerance)
                mesh.points[point] = place;
        }
        mesh.placeFaces(tolerance);
    }
    return true;
}

} // namespace korvane
