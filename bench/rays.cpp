// A room with 150 balls, from the scene to the last shadow ray, beside Embree.
#include "compare.h"

#include <algorithm>
#include <memory>
#include <string>

#include "core/light.h"
#include "embree_scene.h"
#include "modelling/primitives.h"
#include "platform/formatted.h"
#include "platform/parallel.h"
#include "ray_caster/pictures.h"

using namespace korvane;
using namespace korvane::bench;

namespace {

constexpr PictureSize size{1280, 720};
constexpr PictureCamera camera{{-9, -6, -9}, {0, -1, 0}, 768, size};
constexpr Vec3 lamps[]{{-4, -7, 3}, {5, -6, -4}};
constexpr float reach = 100, shadowGap = 1e-3f;

void buildRoom(Scene& scene, int segments) {
    Object room = buildTexturedBoxMesh(24, 16, 24);
    keep(appendObject(scene.worldObjects, std::move(room)));
    for (int i = 0; i < 150; ++i) {
        Object ball = *buildSphereZMesh(0.6f, segments);
        ball.position = {float(i % 10) * 1.7f - 7, float(i / 50) * 1.9f - 3 + float(i % 3) * 0.3f,
                         float(i / 10 % 5) * 3.1f - 6};
        keep(appendObject(scene.addedObjects, std::move(ball)));
    }
    for (const Vec3 lamp : lamps) scene.lights.push_back({lamp, {1, 1, 1}, 0.3f, 50});
}

// For each pixel the part of the ray up to the hit, and which lamps see that place.
struct Sight {
    float parameter = 1;
    int lampCount = 0;
};

template <class Trace>
std::vector<Sight> traceAll(const Trace& trace) {
    const PictureProjection projection(camera, size);
    std::vector<Sight> sights(size.width * size.height);
    parallelFor(size.height, [&](size_t y) {
        for (int x = 0; x < size.width; ++x)
            sights[y * size.width + x] = trace(projection.directionThrough(x, int(y)) * reach);
    });
    return sights;
}

Vec3 towards(Vec3 place, Vec3 lamp) { return place + normalizeVec3(lamp - place) * shadowGap; }

std::vector<Sight> castOurs(const Scene& scene) {
    const RayCastScene prepared = prepareRayCastScene(scene);
    return traceAll([&](Vec3 way) -> Sight {
        const auto hit =
            intersectRayWithScene(prepared, camera.eye, camera.eye + way, RayKind::camera);
        if (!hit) return {};
        Sight sight{hit->parameter};
        for (const Vec3 lamp : lamps)
            sight.lampCount += !isSegmentOccluded(prepared, towards(hit->point, lamp), lamp, *hit);
        return sight;
    });
}

// Embree's normal points to what is our back.
void dropBackFaces(const RTCFilterFunctionNArguments* call) {
    const auto& ray = *reinterpret_cast<const RTCRay*>(call->ray);
    const auto& hit = *reinterpret_cast<const RTCHit*>(call->hit);
    if (ray.dir_x * hit.Ng_x + ray.dir_y * hit.Ng_y + ray.dir_z * hit.Ng_z <= 0) call->valid[0] = 0;
}

RTCRay rayOf(Vec3 from, Vec3 way) {
    return {from.x, from.y, from.z, 0, way.x, way.y, way.z, 0, 1, ~0u, 0, 0};
}

std::vector<Sight> castByEmbree(RTCDevice device, const std::vector<Vec3>& corners, bool sameJob) {
    RTCScene scene = embreeSceneOfCorners(device, corners,
                                          sameJob ? RTC_SCENE_FLAG_ROBUST |
                                                        RTC_SCENE_FLAG_CONTEXT_FILTER_FUNCTION
                                                  : RTC_SCENE_FLAG_NONE);
    const auto sights = traceAll([&](Vec3 way) -> Sight {
        RTCIntersectContext context;
        rtcInitIntersectContext(&context);
        if (sameJob) context.filter = dropBackFaces;
        RTCRayHit query{rayOf(camera.eye, way), {}};
        query.hit.geomID = RTC_INVALID_GEOMETRY_ID;
        rtcIntersect1(scene, &context, &query);
        if (query.hit.geomID == RTC_INVALID_GEOMETRY_ID) return {};
        Sight sight{query.ray.tfar};
        for (const Vec3 lamp : lamps) {
            const Vec3 from = towards(camera.eye + way * sight.parameter, lamp);
            RTCRay shadow = rayOf(from, lamp - from);
            rtcOccluded1(scene, &context, &shadow);
            sight.lampCount += shadow.tfar >= 0;
        }
        return sight;
    });
    rtcReleaseScene(scene);
    return sights;
}

std::string agreement(const std::vector<Sight>& ours, const std::vector<Sight>& theirs) {
    int depths = 0, shadows = 0;
    for (size_t i = 0; i < ours.size(); ++i) {
        depths += std::abs(ours[i].parameter - theirs[i].parameter) > 1e-5f;
        shadows += ours[i].lampCount != theirs[i].lampCount;
    }
    return formatted("robust, back faces filtered; %d depths and %d shadows differ", depths,
                     shadows);
}

void measureRoom(int segments) {
    Scene scene;
    buildRoom(scene, segments);
    std::vector<Vec3> corners;
    for (const PosedObject& object : poseSceneObjects(scene))
        for (const TriangleCorners& face : object.mesh->corners)
            corners.insert(corners.end(), face.begin(), face.end());

    for (const int threads : {1, parallelThreadCount()}) {
        const ThreadLimit limit(threads);
        RTCDevice device = rtcNewDevice(formatted("threads=%d", threads).c_str());
        const std::string what = formatted("%zu faces, %d threads", corners.size() / 3, threads);
        const auto ours = [&] { keep(castOurs(scene)); };
        compare(
            what, "Embree", ours, [&] { keep(castByEmbree(device, corners, false)); },
            "plain; 1280 x 720, two shadow rays a pixel, building included");
        compare(
            what + ", same job", "Embree", ours, [&] { keep(castByEmbree(device, corners, true)); },
            agreement(castOurs(scene), castByEmbree(device, corners, true)));
        rtcReleaseDevice(device);
    }
    measure(
        formatted("the whole still of %zu faces", corners.size() / 3),
        [&] {
            keep(exportRayCastImage(scene, {camera, size}));
        },
        "shaded, four rays a pixel");
}

const Group rays("rays", [] {
    for (const int segments : {8, 32, 58}) measureRoom(segments);
});

} // namespace
