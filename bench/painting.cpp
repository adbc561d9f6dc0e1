// Spraying, with its history and its device textures, and "Paste Texture".
#include <cmath>
#include <string>
#include <vector>

#include <embree3/rtcore.h>
#include <mypaint-fixed-tiled-surface.h>

#include "compare.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "editing/edit_objects.h"
#include "editing/picture_commands.h"
#include "editing/tools/spray.h"
#include "editor/open_scene.h"
#include "editor/paint_history.h"
#include "embree_scene.h"
#include "modelling/primitives.h"
#include "modelling/texture_mapping.h"
#include "platform/parallel.h"
#include "scene/texture_projection.h"

namespace korvane::bench {
namespace {

constexpr int side = 1024; // of a blank texture

// 100 units wide, with the texture over it once. On hills every face has a normal of its own.
SceneObject& addGround(int cells, float hillHeight, int texture) {
    Object ground = *buildGridMesh(100, 100, cells);
    centreObjectOnBoundingBox(ground);
    for (Vertex& vertex : ground.vertices) {
        Vec3& p = vertex.localPosition;
        p.y = hillHeight * std::sin(p.x / 5) * std::cos(p.z / 7);
        vertex.uv = {p.x / 100 + 0.5f, p.z / 100 + 0.5f};
    }
    computeObjectNormals(ground);
    setAllFacesTexture(ground, int16_t(texture));
    SceneObject& added = **appendToScene(theScene.worldObjects, std::move(ground));
    makeCurrent(added);
    added.boundingRadius = computeBoundingRadius(added);
    added.changed = 0; // as after a picture
    return added;
}

Vec2 placeOfDab(int i) { return {40 * std::sin(float(i) / 50), 40 * std::cos(float(i) / 31)}; }

void spray(SprayStroke& stroke, int dab) {
    const auto [x, z] = placeOfDab(dab);
    if (!stroke.runPaintTool({{x, -9, z}, {0, 1, 0}})) stroke.runPaintTool({{x, 9, z}, {0, -1, 0}});
}

void measureSpraying(int texture) {
    editor.brushRadius = 64;
    SprayStroke onSquare(addGround(1, 0, texture));
    MyPaintSurface* surface =
        mypaint_fixed_tiled_surface_interface(mypaint_fixed_tiled_surface_new(side, side));
    compare(
        "1,000 dabs of radius 64 on 1024 x 1024", "libmypaint",
        [&] {
            for (int i = 0; i < 1000; ++i) spray(onSquare, i);
            forgetPaintSteps(PaintTarget::texture);
        },
        [&] {
            for (int i = 0; i < 1000; ++i) {
                const Vec2 at = placeOfDab(i) * (side / 100.0f) + Vec2{side / 2.0f, side / 2.0f};
                MyPaintRectangle changed{};
                mypaint_surface_begin_atomic(surface);
                mypaint_surface_draw_dab(surface, at.x, at.y, 64, 1, 0, 0, 1, 0.5f, 1, 1, 0, 0, 0);
                mypaint_surface_end_atomic(surface, &changed);
            }
        },
        "ours also picks, keeps the history and renews all mip levels");
    mypaint_surface_unref(surface);

    const SceneObject& hills = addGround(224, 1, texture);
    measure("the start of a stroke on 100,000 faces", [&] { keep(SprayStroke(hills)); });
    SprayStroke onHills(hills);
    int dab = 0;
    measure(
        "a spray step on 100,000 faces", [&] { spray(onHills, ++dab); }, "aim: 16 ms");
    editor.paintTargetBump = theScene.displacementMapping = true;
    measure(
        "the same on the bump map, with displacement", [&] { spray(onHills, ++dab); },
        "aim: 16 ms");
}

// From outside towards the middle of the ball, one for each texel.
unsigned castRays(RTCDevice device, const Object& ball) {
    RTCScene scene = embreeSceneOfMesh(device, ball);

    unsigned sum = 0;
    RTCIntersectContext context;
    rtcInitIntersectContext(&context);
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) {
            const Vec3 out = normalizeVec3({float(x) - side / 2, float(y) - side / 2, side / 4});
            RTCRayHit query{};
            query.ray = {5 * out.x, 5 * out.y, 5 * out.z, 0,   -out.x, -out.y,
                         -out.z,    0,         100,       ~0u, 0,      0};
            query.hit.geomID = RTC_INVALID_GEOMETRY_ID;
            rtcIntersect1(scene, &context, &query);
            sum += query.hit.primID;
        }
    rtcReleaseScene(scene);
    return sum;
}

void measurePasting(int from, int onto) {
    const ThreadLimit oneCore(1);
    Object source = *buildUvSphereMesh(4, 16), target = *buildUvSphereMesh(4.2f, 16);
    applyPaintingMapping(target);
    target.rotation = {10, 20, 30};
    setAllFacesTexture(source, int16_t(from));
    setAllFacesTexture(target, int16_t(onto));
    RTCDevice device = rtcNewDevice("threads=1");
    compare(
        "Paste Texture, two spheres of " + std::to_string(source.faceCount()) + " faces", "Embree",
        [&] { keep(projectTextureOntoObject(theScene, target, source)); },
        [&] { keep(castRays(device, source)); }, "one core, a ray a texel; aim: a fifth as fast");
    rtcReleaseDevice(device);
}

const Group painting("painting", [] {
    startEditor();
    keep(initRenderDevice(theRenderDevice, 64, 48).ok());
    theRenderDevice.settings.mipChains = true;
    const int first = *createBlankTexture(true), second = *createBlankTexture();
    measurePasting(first, second);
    measureSpraying(first);
    endEditor();
});

} // namespace
} // namespace korvane::bench
