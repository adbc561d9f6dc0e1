// Commands as the user gives them, with their undo step and their line in the journal.
#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include <embree3/rtcore.h>

#include "compare.h"
#include "editing/conversion_commands.h"
#include "editing/edit_objects.h"
#include "editing/mesh_commands.h"
#include "editing/selection_commands.h"
#include "editing/transform_commands.h"
#include "editing/undo.h"
#include "editor/open_scene.h"
#include "modelling/draping.h"
#include "modelling/primitives.h"
#include "platform/parallel.h"

namespace korvane::bench {
namespace {

void measureToolbarStep(const std::string& scene) {
    measure(
        "1000 toolbar steps, each undone, " + scene,
        [] {
            for (int i = 0; i < 1000; ++i) {
                keep(runUndoable("step", [] {
                         return stepSelection({Transform::move, 0, 1});
                     }).ok());
                keep(undoLastCommand().ok());
            }
        },
        "must not depend on the faces");
}

void measureSteps() {
    startEditor();
    makeCurrent(**appendToScene(theScene.worldObjects, buildTexturedBoxMesh(4, 4, 4)));
    measureToolbarStep("among 12 faces");
    for (int i = 0; i < 4; ++i)
        makeCurrent(**appendToScene(theScene.worldObjects, buildGridMesh(100, 100, 354)));
    measureToolbarStep("among a million faces");
    freeUndoSlots();
    endEditor();
}

Object hills(int cells) {
    Object ground = *buildGridMesh(100, 100, cells);
    for (Vertex& vertex : ground.vertices) {
        Vec3& p = vertex.localPosition;
        p.y = 3 * std::sin(p.x / 5) * std::cos(p.z / 7);
    }
    return ground;
}

// The height of the ground at each vertex.
std::vector<float> heightsByEmbree(RTCDevice device, const Object& cloth, const Object& ground) {
    RTCScene scene = rtcNewScene(device);
    RTCGeometry mesh = rtcNewGeometry(device, RTC_GEOMETRY_TYPE_TRIANGLE);
    rtcSetSharedGeometryBuffer(mesh, RTC_BUFFER_TYPE_VERTEX, 0, RTC_FORMAT_FLOAT3,
                               &ground.vertices[0].localPosition, 0, sizeof(Vertex),
                               ground.vertices.size());
    rtcSetSharedGeometryBuffer(mesh, RTC_BUFFER_TYPE_INDEX, 0, RTC_FORMAT_UINT3,
                               &ground.faces[0].indices, 0, sizeof(Face), ground.faces.size());
    rtcCommitGeometry(mesh);
    rtcAttachGeometry(scene, mesh);
    rtcReleaseGeometry(mesh);
    rtcCommitScene(scene);

    std::vector<float> heights;
    RTCIntersectContext context;
    rtcInitIntersectContext(&context);
    for (const Vertex& vertex : cloth.vertices) {
        const Vec3 p = vertex.localPosition;
        RTCRayHit query{};
        query.ray = {p.x, p.y - 100, p.z, 0, 0, 1, 0, 0, 200, ~0u, 0, 0};
        query.hit.geomID = RTC_INVALID_GEOMETRY_ID;
        rtcIntersect1(scene, &context, &query);
        heights.push_back(p.y - 100 + query.ray.tfar);
    }
    rtcReleaseScene(scene);
    return heights;
}

void measureFlatten() {
    const ThreadLimit oneCore(1);
    RTCDevice device = rtcNewDevice("threads=1");
    const Object ground = hills(317), flat = *buildGridMesh(97, 97, 316);
    Object draped = duplicateObject(flat);
    drapeObject(draped, ground, 0);
    float apart = 0;
    const std::vector<float> heights = heightsByEmbree(device, flat, ground);
    for (size_t i = 0; i < heights.size(); ++i)
        apart = std::max(apart, std::abs(heights[i] - draped.vertices[i].localPosition.y));

    startEditor();
    makeCurrent(**appendToScene(theScene.worldObjects, duplicateObject(ground)));
    makeCurrent(**appendToScene(theScene.worldObjects, duplicateObject(flat)));
    compare(
        "Flatten 100,000 vertices over 200,000 faces", "Embree",
        [] {
            keep(runUndoable("flatten", [] { return flattenOnSecondObject(0); }).ok());
            keep(undoLastCommand().ok());
        },
        [&] { keep(heightsByEmbree(device, flat, ground)); },
        "one core, tree included; ours also with normals and undo; heights differ by at most " +
            std::to_string(apart));
    endEditor();
    rtcReleaseDevice(device);
}

void measureCleanUp() {
    startEditor();
    for (int i = 0; i < 500; ++i) keep(appendToScene(theScene.worldObjects, hills(32)).ok());
    measure(
        "Degenerated Face Elimination, 500 objects of 2,000 faces",
        [] {
            keep(runUndoable("def", eliminateDegenerateWorldFaces).ok());
            keep(undoLastCommand().ok());
        },
        "all cores");
    endEditor();
}

void measureConversion(int count) {
    startEditor();
    for (int i = 0; i < count; ++i)
        keep(appendToScene(theScene.worldObjects, buildTexturedBoxMesh(1, 1, 1)).ok());
    measure(
        "Convert to added and Undo, " + std::to_string(count) + " objects",
        [] {
            keep(selectAllWorld().ok());
            keep(runUndoable("convert", convertToAdded).ok());
            keep(undoLastCommand().ok());
        },
        "must grow as the objects do");
    endEditor();
}

const Group editing("editing", [] {
    measureSteps();
    measureFlatten();
    measureCleanUp();
    measureConversion(500);
    measureConversion(2000);
});

} // namespace
} // namespace korvane::bench
