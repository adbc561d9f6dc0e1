#include "core/region_frame.h"

#include <algorithm>
#include <unordered_map>

#include "core/point3.h"
#include "core/precision.h"

namespace korvane {

FlatRegion gatherRegion(const Object& object, std::span<const uint32_t> faces) {
    FlatRegion region{{}, object.faces[faces[0]].normal};
    region.triangles.reserve(faces.size());
    for (const uint32_t number : faces) {
        const Face& face = object.faces[number];
        region.triangles.push_back(face.indices);
        if (lengthVec3(face.normal) > 0.5f) region.normal = face.normal;
    }
    return region;
}

Vec2 RegionFrame::coordinatesOf(Vec3 position) const {
    const Vec3 offset = position - origin;
    return {width > 0 ? dotVec3(offset, u) / width : 0,
            height > 0 ? dotVec3(offset, v) / height : 0};
}

RegionOutline::RegionOutline(const Object& object, std::span<const EdgeEntry> edges, Vec3 normal)
    : object_(object), normal_(normal) {
    // Outlines are closed, so that every edge has a follower.
    std::unordered_map<uint32_t, uint32_t> firstEndFrom;
    for (const EdgeEntry& edge : edges) firstEndFrom.try_emplace(edge.a, edge.b);
    float farthest = 0;
    for (const EdgeEntry& edge : edges) {
        corners_.push_back({edge.a, edge.b, firstEndFrom.at(edge.b)});
        const Vec3 p = positionOf(edge.a);
        farthest = std::max({farthest, std::abs(p.x), std::abs(p.y), std::abs(p.z)});
    }
    for (const auto& [vertex, end] : firstEndFrom) vertices_.push_back(vertex);
    std::sort(vertices_.begin(), vertices_.end());
    // Single precision rounds positions; a straight side must not fail by that.
    tolerance_ = std::max<double>(precision.weldEpsilon, 2.4e-7 * farthest);
}

bool RegionOutline::isSupportedBy(const OutlineCorner& corner) {
    const Point3 a = toPoint3(positionOf(corner.a)), b = toPoint3(positionOf(corner.b));
    const Point3 side = crossPoint3(toPoint3(normal_), b - a);
    const double limit = tolerance_ * lengthPoint3(side);
    if (!(limit > 0)) return false; // an edge without length
    const auto inFront = std::find_if(vertices_.begin(), vertices_.end(), [&](uint32_t vertex) {
        if (vertex == corner.a || vertex == corner.b || vertex == corner.c) return false;
        return dotPoint3(side, toPoint3(positionOf(vertex)) - a) > limit;
    });
    if (inFront == vertices_.end()) return true;
    // A vertex far out lies in front of most edges: it is asked first next time.
    std::iter_swap(vertices_.begin(), inFront);
    return false;
}

RegionFrame RegionOutline::frameAlong(const OutlineCorner& corner) const {
    RegionFrame frame;
    const Vec3 start = positionOf(corner.b);
    frame.u = normalizeVec3(positionOf(corner.a) - start);
    frame.v = normalizeVec3(crossVec3(normal_, frame.u));
    float lowU = 0, lowV = 0;
    for (const uint32_t vertex : vertices_) {
        const Vec3 offset = positionOf(vertex) - start;
        lowU = std::min(lowU, dotVec3(offset, frame.u));
        lowV = std::min(lowV, dotVec3(offset, frame.v));
    }
    frame.origin = start + lowU * frame.u + lowV * frame.v;
    for (const uint32_t vertex : vertices_) {
        const Vec3 offset = positionOf(vertex) - frame.origin;
        frame.width = std::max(frame.width, std::abs(dotVec3(offset, frame.u)));
        frame.height = std::max(frame.height, std::abs(dotVec3(offset, frame.v)));
    }
    return frame;
}

} // namespace korvane
