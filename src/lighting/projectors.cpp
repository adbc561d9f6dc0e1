#include "lighting/projectors.h"

#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "lighting/planar_shadows.h"
#include "platform/parallel.h"

namespace korvane {
namespace {

PlanarCaster casterOf(const Object& projector) {
    constexpr float noDirection = 0.001f;
    const Matrix4 placement = composePlacement(projector).positions;
    PlanarCaster caster{.texture = std::max<int>(projector.faces[0].texture, 0)};
    Vec3 meanNormal;
    for (const Face& face : projector.faces) {
        meanNormal += face.normal / float(projector.faceCount());
        CsgPolygon& polygon = caster.polygons.emplace_back();
        for (const uint32_t index : face.indices) {
            const Vertex& vertex = projector.vertices[index];
            polygon.push_back({toPoint3(transformPointMatrix4(vertex.localPosition, placement)),
                               vertex.uv.x, vertex.uv.y});
        }
    }
    caster.light = transformPointMatrix4(
        lengthVec3(meanNormal) < noDirection ? Vec3{} : -normalizeVec3(meanNormal), placement);
    return caster;
}

} // namespace

void computeSceneLighting(Scene& scene) {
    std::vector<PlanarCaster> casters;
    for (const auto& object : scene.worldObjects) {
        object->litBuffers.projectorOverlay = nullptr;
        if (object->attribute == kindProjector && !object->faces.empty())
            casters.push_back(casterOf(*object));
    }
    if (casters.empty()) return;
    parallelFor(scene.worldObjects.size(), [&](size_t i) {
        SceneObject& object = *scene.worldObjects[i];
        if (object.part && object.attribute != kindProjector && object.name != "NOEMITANCE")
            object.litBuffers.projectorOverlay =
                buildPlanarOverlay(object, casters, OverlayKind::picture);
    });
}

} // namespace korvane
