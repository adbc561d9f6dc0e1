#pragma once

#include <vector>

#include <embree3/rtcore.h>

#include "core/object.h"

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

inline RTCScene embreeSceneOfMesh(RTCDevice device, const Object& mesh) {
    std::vector<Vec3> corners;
    for (const Face& face : mesh.faces)
        for (int k = 0; k < 3; ++k) corners.push_back(mesh.corner(face, k).localPosition);
    return embreeSceneOfCorners(device, corners);
}

} // namespace korvane::bench
