#include "modelling/mapping_projection.h"

#include <algorithm>
#include <cmath>

#include "core/object_geometry.h"
#include "core/precision.h"
#include "core/triangle.h"
#include "modelling/box_tree.h"

namespace korvane {
namespace {

constexpr double reach = 100;
constexpr float leastFacing = 0.05f;

// All that lies over and under a face, its edges included.
class FaceColumn {
public:
    explicit FaceColumn(const TriangleCorners& triangle)
        : corners_{toPoint3(triangle[0]), toPoint3(triangle[1]), toPoint3(triangle[2])},
          normal_(
              normalizePoint3(crossPoint3(corners_[2] - corners_[0], corners_[1] - corners_[0]))) {
        for (int k = 0; k < 3; ++k)
            inwards_[k] =
                normalizePoint3(crossPoint3(corners_[(k + 1) % 3] - corners_[k], normal_));
    }

    Vec3 normal() const { return toVec3(normal_); }
    double distanceTo(Vec3 p) const {
        return std::abs(dotPoint3(toPoint3(p) - corners_[0], normal_));
    }

    bool mayTouch(const Box3& box) const {
        for (int k = 0; k < 3; ++k) {
            const auto innermost = [&](int axis) {
                return inwards_[k][axis] < 0 ? box.low[axis] : box.high[axis];
            };
            const Point3 corner{innermost(0), innermost(1), innermost(2)};
            if (!(dotPoint3(corner - corners_[k], inwards_[k]) >= -precision.weldEpsilon))
                return false;
        }
        return true;
    }

private:
    std::array<Point3, 3> corners_, inwards_;
    Point3 normal_;
};

struct Receiver {
    Vec3 position;
    std::vector<Vec3> faceNormals;
    double distance = reach; // of the face that it has taken so far
};

std::vector<Receiver> receiversOf(const Object& target) {
    const Placement placement = composePlacement(target);
    std::vector<Receiver> receivers;
    for (const Vertex& vertex : target.vertices)
        receivers.push_back({transformPointMatrix4(vertex.localPosition, placement.positions), {}});
    const bool hasSelection = std::ranges::any_of(target.faces, &Face::group);
    for (const Face& face : target.faces) {
        if (hasSelection && !face.group) continue;
        const Vec3 normal = transformDirectionMatrix4(face.normal, placement.normals);
        for (const uint32_t index : face.indices) receivers[index].faceNormals.push_back(normal);
    }
    return receivers;
}

BoxTree treeOf(const std::vector<Receiver>& receivers) {
    std::vector<Box3> boxes(receivers.size());
    std::vector<uint32_t> mapped;
    for (uint32_t i = 0; i < receivers.size(); ++i) {
        boxes[i].include(toPoint3(receivers[i].position));
        if (!receivers[i].faceNormals.empty()) mapped.push_back(i);
    }
    return BoxTree(boxes, std::move(mapped));
}

} // namespace

void projectMappingOntoObject(Object& target, const Object& source) {
    std::vector<Receiver> receivers = receiversOf(target);
    const BoxTree tree = treeOf(receivers);
    const Matrix4 toWorld = composePlacement(source).positions;
    for (const Face& face : source.faces) {
        TriangleCorners corners = cornersOfFace(source, face, &Vertex::localPosition);
        for (Vec3& corner : corners) corner = transformPointMatrix4(corner, toWorld);
        const FaceColumn column(corners);
        if (column.normal() == Vec3{}) continue;

        const std::array uvs{source.corner(face, 0).uv, source.corner(face, 1).uv,
                             source.corner(face, 2).uv};
        const auto isFacing = [&](Vec3 normal) {
            return std::abs(dotVec3(normal, column.normal())) > leastFacing;
        };
        const auto receive = [&](uint32_t i) {
            Receiver& receiver = receivers[i];
            const double distance = column.distanceTo(receiver.position);
            if (distance > receiver.distance ||
                std::ranges::none_of(receiver.faceNormals, isFacing))
                return;
            receiver.distance = distance;
            target.vertices[i].uv = mixCorners(weightsInTriangle(corners, receiver.position), uvs);
        };
        tree.visitWhere([&](const Box3& box) { return column.mayTouch(box); }, receive);
    }
}

} // namespace korvane
