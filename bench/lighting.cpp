// Shadow questions beside Embree's occlusion rays, and what a user waits for after "Calculate".
#include "compare.h"

#include <cstdio>

#include <embree3/rtcore.h>

#include "../tests/lighting/levels.h"
#include "embree_scene.h"
#include "lighting/lighting_run.h"
#include "scene/lifecycle.h"

using namespace korvane;
using namespace korvane::bench;

namespace {

// Of 112 faces each, 4 apart, over a ground at y = 0.
std::vector<Object> ballsOverGround(int side) {
    std::vector<Object> objects;
    objects.push_back(groundOf(4.0f * float(side) + 16, {}));
    const float first = -2.0f * float(side - 1);
    for (int i = 0; i < side * side; ++i)
        objects.push_back(exteriorAt(*buildUvSphereMesh(1, 8), {first + 4.0f * float(i % side), -2,
                                                                first + 4.0f * float(i / side)}));
    return objects;
}

RTCScene embreeSceneOf(RTCDevice device, const std::vector<Object>& objects) {
    std::vector<Vec3> corners;
    for (const Object& object : objects)
        for (const Face& face : object.faces)
            for (const Point3& corner : seenCorners(object, face))
                corners.push_back(toVec3(corner));
    return embreeSceneOfCorners(device, corners);
}

bool isLitByEmbree(RTCScene scene, const ShadowLight& light, Point3 point) {
    const Vec3 from = toVec3(point), way = toVec3(light.rayAt(point) * -1);
    RTCRay ray{from.x, from.y, from.z, 0, way.x, way.y, way.z, 0, light.isDirectional ? 1e4f : 1,
               ~0u,    0,      0};
    RTCIntersectContext context;
    rtcInitIntersectContext(&context);
    rtcOccluded1(scene, &context, &ray);
    return ray.tfar >= 0;
}

void compareShadowQuestions() {
    const std::vector<Object> objects = ballsOverGround(32);
    std::vector<Point3> points; // row by row, as the texels of a lightmap come
    for (int i = 0; i < 512 * 512; ++i)
        points.push_back({i % 512 / 4.0 - 63.9, -0.001, i / 512 / 4.0 - 63.9});
    RTCDevice device = rtcNewDevice("threads=1");
    RTCScene rays = embreeSceneOf(device, objects);
    for (const ShadowLight& light : {defaultSun, ShadowLight{false, {0.3, -30, 0.2}}}) {
        const ShadowBspSet set = shadowsOf(light, objects);
        size_t different = 0;
        for (const Point3& p : points)
            different += isPointLitByShadowBsp(set, p) != isLitByEmbree(rays, light, p);
        compare(
            light.isDirectional ? "262,144 points under 1024 balls: day light" : "the same: a lamp",
            "Embree",
            [&] {
                for (const Point3& p : points) keep(isPointLitByShadowBsp(set, p));
            },
            [&] {
                for (const Point3& p : points) keep(isLitByEmbree(rays, light, p));
            },
            "one thread each; " + std::to_string(different) + " answers differ");
    }
    compare(
        "build their shadow trees", "Embree", [&] { keep(shadowsOf(defaultSun, objects)); },
        [&] { rtcReleaseScene(embreeSceneOf(device, objects)); }, "one thread each");
    rtcReleaseScene(rays);
    rtcReleaseDevice(device);
}

double measureCalculate(const std::string& what, int threads, const std::string& note = "") {
    const ThreadLimit limit(threads);
    return measure(
        what, [] { keep(lightScene(theScene).ok()); }, note);
}

void measureRuns() {
    const int cores = parallelThreadCount();
    startWorld();
    if (!initRenderDevice(theRenderDevice, 64, 48)) return;
    for (Object& object : ballsOverGround(8)) addWorldObject(theScene, std::move(object));
    measureCalculate("Calculate: a ground under 64 balls", cores, "aim: within a second");
    for (const bool inLightmap : {false, true}) {
        const std::string method = inLightmap ? "lightmap shadows" : "BSP shadows";
        resetScene(theScene);
        theScene.shadowsInLightmap = inLightmap;
        addRooms(theScene, 20, 20);
        const double one = measureCalculate("400 rooms, 100 lamps, " + method, 1, "one core");
        const double all = measureCalculate("the same", cores, std::to_string(cores) + " cores");
        resetScene(theScene);
        theScene.shadowsInLightmap = inLightmap;
        addRooms(theScene, 20, 40);
        const double twice = measureCalculate("twice the rooms and lamps", cores);
        std::printf("  all cores: %.2f x one (aim 5 on eight); twice the rooms: %.2f x (aim 2.3)\n",
                    one / all, twice / all);
    }
    endWorld();
}

const Group lighting("lighting", [] {
    compareShadowQuestions();
    measureRuns();
});

} // namespace
