#include "script_api/face_probe.h"

#include <unordered_map>

#include "core/object_geometry.h"
#include "script_api/builtin_state.h"

namespace korvane {

struct ProbedMesh {
    RayTree tree;
    const Face* faces = nullptr; // by these two an object that has got another mesh is known
    size_t faceCount = 0;

    Placement placement;
    std::optional<std::pair<Vec3, Vec3>> composedFrom; // position and rotation
};

namespace {

struct MeasuredBoxes {
    struct Measured {
        std::optional<Matrix4> placement;
        Box box;
    };
    std::unordered_map<const Object*, Measured> ofObject;
};

struct ProbedMeshes {
    std::unordered_map<const Object*, ProbedMesh> ofObject;
};

const ProbedMesh& freshMeshOf(const Object& object) {
    ProbedMesh& mesh = playState<ProbedMeshes>().ofObject[&object];
    if (mesh.faces != object.faces.data() || mesh.faceCount != object.faces.size()) {
        mesh.tree = RayTree(trianglesOf(object, &Vertex::localPosition));
        mesh.faces = object.faces.data();
        mesh.faceCount = object.faces.size();
    }
    const std::pair pose(object.position, object.rotation);
    if (object.matrixMode != 0 || mesh.composedFrom != pose) {
        mesh.placement = currentPlacement(object);
        mesh.composedFrom = object.matrixMode == 0 ? std::optional(pose) : std::nullopt;
    }
    return mesh;
}

// Placements turn and move, so the way back is the transposed turn.
Vec3 intoFrame(Vec3 point, const Matrix4& frame) {
    const Vec3 fromOrigin = point - Vec3{frame(3, 0), frame(3, 1), frame(3, 2)};
    return transformDirectionMatrix4(fromOrigin, setMatrix4Transposed(frame));
}

} // namespace

const Box& presentBoxOf(const Object& object) {
    auto& [measuredAt, box] = playState<MeasuredBoxes>().ofObject[&object];
    const Matrix4 placement = currentPlacement(object).positions;
    if (measuredAt == placement || object.vertices.empty()) return box;
    measuredAt = placement;
    box.low = box.high = transformPointMatrix4(object.vertices[0].localPosition, placement);
    for (const Vertex& vertex : object.vertices)
        box.include(transformPointMatrix4(vertex.localPosition, placement));
    return box;
}

FaceProbe::FaceProbe(const Object& object) : object_(object), mesh_(freshMeshOf(object)) {}

std::optional<FaceHit> FaceProbe::firstHit(Vec3 p0, Vec3 p1) const {
    const Placement& placement = mesh_.placement;
    std::optional<RayHit> lowest;
    const auto noteAndGoOn = [&](const RayHit& hit) {
        if (hit.parameter > 0 && (!lowest || hit.triangle < lowest->triangle)) lowest = hit;
        return false;
    };
    mesh_.tree.isBlocked(intoFrame(p0, placement.positions), intoFrame(p1, placement.positions),
                         RaySides::both, noteAndGoOn);
    if (!lowest) return {};
    return FaceHit{
        lowest->triangle, transformPointMatrix4(lowest->point, placement.positions),
        lowest->parameter,
        transformDirectionMatrix4(object_.faces[lowest->triangle].normal, placement.normals)};
}

} // namespace korvane
