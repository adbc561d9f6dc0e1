#pragma once

#include <vector>

#include <embree3/rtcore.h>

#include "core/vector.h"

namespace korvane::bench {

// Built and ready for rays. Three corners make a triangle.
inline RTCScene embreeSceneOfCorners(RTCDevice device, const std::vector<Vec3>& corners,
                                     RTCSceneFlags flags = RTC_SCENE_FLAG_NONE) {
    RTCGeometry mesh = rtcNewGeometry(device, RTC_GEOMETRY_TYPE_TRIANGLE);
    auto* places = static_cast<Vec3*>(rtcSetNewGeometryBuffer(
        mesh, RTC_BUFFER_TYPE_VERTEX, 0, RTC_FORMAT_FLOAT3, sizeof(Vec3), corners.size()));
    auto* indices = static_cast<uint32_t*>(rtcSetNewGeometryBuffer(
        mesh, RTC_BUFFER_TYPE_INDEX, 0, RTC_FORMAT_UINT3, 12, corners.size() / 3));
    for (uint32_t i = 0; i < corners.size(); ++i) places[i] = corners[i], indices[i] = i;
    rtcCommitGeometry(mesh);
    RTCScene scene = rtcNewScene(device);
    rtcSetSceneFlags(scene, flags);
    rtcAttachGeometry(scene, mesh);
    rtcReleaseGeometry(mesh);
    rtcCommitScene(scene);
    return scene;
}

} // namespace korvane::bench
