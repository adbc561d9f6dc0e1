#include "modelling/mapping_projection.h"

#include <algorithm>
#include <cmath>

#include "core/object_geometry.h"
#include "core/selection.h"
#include "core/triangle.h"
#include "modelling/box_tree.h"
#include "modelling/face_column.h"

namespace korvane {
namespace {

struct Receiver {
    Vec3 position;
    std::vector<Vec3> faceNormals;
    double distance = FaceColumn::reach; // of the face that it has taken so far
};

std::vector<Receiver> receiversOf(const Object& target) {
    const Placement placement = composePlacement(target);
    std::vector<Receiver> receivers;
    for (const Vertex& vertex : target.vertices)
        receivers.push_back({transformPointMatrix4(vertex.localPosition, placement.positions), {}});
    const bool hasSelection = isAnyFaceSelected(target);
    for (const Face& face : target.faces) {
        if (hasSelection && !isSelected(face)) continue;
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
        const auto isFacing = [&](Vec3 normal) { return column.isFacing(normal); };
        const auto receive = [&](uint32_t i) {
            Receiver& receiver = receivers[i];
            const double distance = std::abs(column.heightOf(receiver.position));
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
