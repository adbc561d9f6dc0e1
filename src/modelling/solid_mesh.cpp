#include "modelling/solid_mesh.h"

#include "core/object_geometry.h"
#include "core/point_grid.h"

namespace korvane {
namespace {

// Turns by about 34, 17 and 52 degrees, which no builder of rooms uses.
constexpr double turnAngles[3] = {0.5932, 0.3047, 0.9126};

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

double signedVolume(const Object& object) {
    if (object.faces.empty()) return 0;
    const Point3 origin = toPoint3(object.corner(object.faces[0], 0).localPosition);
    double volume = 0;
    for (const Face& face : object.faces) {
        const Point3 a = toPoint3(object.corner(face, 0).localPosition) - origin;
        const Point3 b = toPoint3(object.corner(face, 1).localPosition) - origin;
        const Point3 c = toPoint3(object.corner(face, 2).localPosition) - origin;
        volume += dotPoint3(a, crossPoint3(c, b)) / 6;
    }
    return volume;
}

SolidMesh::SolidMesh(const Object& object, const MeetingFrame& frame, double tolerance, bool flips)
    : JoinedMesh(object, float(tolerance)), isFlipped(flips), edges({}) {
    points.reserve(vertexAt.size());
    for (const uint32_t vertex : vertexAt)
        points.push_back(frame.fromLocal(object.vertices[vertex].localPosition));
    normals.reserve(faces.size());
    boxes.reserve(faces.size());
    for (Triangle& corners : faces) {
        if (flips) std::swap(corners[1], corners[2]);
        const auto [a, b, c] = corners;
        normals.push_back(
            normalizePoint3(crossPoint3(points[c] - points[a], points[b] - points[a])));
        boxes.emplace_back();
        for (const uint32_t corner : corners) boxes.back().include(points[corner], 2 * tolerance);
        box.include(boxes.back());
    }
    edges = EdgeMap(faces);
}

void SolidMesh::joinPointsTo(const SolidMesh& other, double tolerance) {
    std::vector<Vec3> places;
    std::vector<uint32_t> numbers;
    for (uint32_t i = 0; i < other.points.size(); ++i) {
        if (!box.holds(other.points[i])) continue;
        places.push_back(toVec3(other.points[i]));
        numbers.push_back(i);
    }
    if (places.empty()) return;
    const PointGrid grid(places, float(tolerance));
    for (Point3& point : points) {
        if (!other.box.holds(point)) continue;
        const int32_t near =
            grid.lowest(toVec3(point), uint32_t(places.size()), [](uint32_t) { return true; });
        if (near >= 0) point = other.points[numbers[near]];
    }
}

bool SolidMesh::isClosed() const {
    std::vector<int32_t> balance(edges.edges().size());
    for (uint32_t face = 0; face < faces.size(); ++face) {
        for (int k = 0; k < 3; ++k) {
            const uint32_t edge = edges.edgeOf(face, k);
            balance[edge] += edges.edges()[edge].a == faces[face][k] ? 1 : -1;
        }
    }
    return std::all_of(balance.begin(), balance.end(), [](int32_t sum) { return sum == 0; });
}

} // namespace korvane
