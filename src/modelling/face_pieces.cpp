#include "modelling/face_pieces.h"

#include <algorithm>

#include "core/object_geometry.h"
#include "core/weld_map.h"
#include "modelling/box_tree.h"
#include "modelling/face_mapping.h"

namespace korvane {
namespace {

using Loop = std::vector<uint32_t>; // of points

Point3 localPlaceOf(const Object& source, const Face& face, const CsgCorner& corner) {
    const auto at = [&](int k) { return toPoint3(source.corner(face, k).localPosition); };
    return at(0) * (1 - corner.u - corner.v) + at(1) * corner.u + at(2) * corner.v;
}

// Leaves out repeated points, and the tips where the loop turns back on itself.
void removeSpikes(Loop& loop) {
    Loop kept;
    for (const uint32_t point : loop) {
        if (kept.size() >= 2 && kept[kept.size() - 2] == point)
            kept.pop_back();
        else if (kept.empty() || kept.back() != point)
            kept.push_back(point);
    }
    while (kept.size() >= 3) {
        if (kept.back() == kept[0] || kept[kept.size() - 2] == kept[0])
            kept.pop_back();
        else if (kept.back() == kept[1])
            kept.erase(kept.begin());
        else
            break;
    }
    loop = std::move(kept);
}

class SharedPoints {
public:
    explicit SharedPoints(std::vector<Point3> corners) : places_(std::move(corners)) {
        std::vector<Vec3> rounded;
        rounded.reserve(places_.size());
        for (const Point3& p : places_) {
            rounded.push_back(toVec3(p));
            // Points that single precision cannot tell apart must be one.
            tolerance_ = std::max(
                tolerance_, roundingAt(std::max({std::abs(p.x), std::abs(p.y), std::abs(p.z)})));
        }
        pointOf_ = findWeld(rounded, float(tolerance_), WeldRule::firstKept);
        std::vector<Box3> boxes(places_.size());
        std::vector<uint32_t> points;
        for (uint32_t i = 0; i < places_.size(); ++i) {
            if (pointOf_[i] != i) continue;
            boxes[i].include(places_[i], tolerance_);
            points.push_back(i);
        }
        tree_ = BoxTree(boxes, std::move(points));
    }

    Point3 placeOf(uint32_t point) const { return places_[point]; }

    // Around the `count` corners from `first` on, with all points on the way.
    Loop loopOf(uint32_t first, uint32_t count) const {
        Loop loop;
        for (uint32_t k = 0; k < count; ++k) {
            const uint32_t from = pointOf_[first + k], to = pointOf_[first + (k + 1) % count];
            if (from == to) continue;
            loop.push_back(from);
            // Both pieces at an edge must find the same.
            const Loop between = pointsBetween(std::min(from, to), std::max(from, to));
            if (from < to)
                loop.insert(loop.end(), between.begin(), between.end());
            else
                loop.insert(loop.end(), between.rbegin(), between.rend());
        }
        removeSpikes(loop);
        return loop;
    }

private:
    Loop pointsBetween(uint32_t a, uint32_t b) const {
        const Point3 from = places_[a], along = places_[b] - from;
        const double squared = dotPoint3(along, along);
        Box3 box;
        box.include(from);
        box.include(places_[b]);
        std::vector<std::pair<double, uint32_t>> found;
        tree_.visitTouching(box, [&](uint32_t point) {
            if (point == a || point == b) return;
            const double share = dotPoint3(places_[point] - from, along) / squared;
            const Point3 off = from + along * share - places_[point];
            if (share > 0 && share < 1 && dotPoint3(off, off) <= tolerance_ * tolerance_)
                found.push_back({share, point});
        });
        std::sort(found.begin(), found.end());
        Loop points;
        for (const auto& [share, point] : found) points.push_back(point);
        return points;
    }

    std::vector<Point3> places_; // of all corners; a point bears the number of its first corner
    double tolerance_ = 3e-5;
    WeldMap pointOf_;
    BoxTree tree_;
};

} // namespace

Object joinFacePieces(const Object& source, std::span<const FacePiece> pieces) {
    std::vector<Point3> corners;
    for (const FacePiece& piece : pieces)
        for (const CsgCorner& corner : piece.polygon)
            corners.push_back(localPlaceOf(source, source.faces[piece.face], corner));
    std::vector<uint32_t> vertexOf(corners.size()), faceOf(corners.size(), ~0u); // of each point
    const SharedPoints points(std::move(corners));

    Object mesh;
    copyObjectState(source, mesh);
    uint32_t firstCorner = 0;
    for (const FacePiece& piece : pieces) {
        const uint32_t cornerCount = uint32_t(piece.polygon.size());
        Loop loop = points.loopOf(firstCorner, cornerCount);
        firstCorner += cornerCount;
        if (loop.size() < 3) continue;

        Face face = source.faces[piece.face];
        face.tag = piece.tag;
        const FaceMapping mapping(source, face);
        const auto addVertexAt = [&](Point3 place) {
            Vertex& vertex = mesh.vertices.emplace_back();
            vertex.localPosition = toVec3(place);
            vertex.uv = mapping.uvAt(vertex.localPosition);
            vertex.lightmapUv = mapping.lightmapUvAt(vertex.localPosition);
            return mesh.vertexCount() - 1;
        };
        Point3 sum;
        for (uint32_t& point : loop) {
            sum = sum + points.placeOf(point);
            if (std::exchange(faceOf[point], piece.face) != piece.face)
                vertexOf[point] = addVertexAt(points.placeOf(point));
            point = vertexOf[point];
        }
        // A fan from a corner would have faces without width along the edges that gained points.
        const bool hasGained = loop.size() > cornerCount;
        const uint32_t hub = hasGained ? addVertexAt(sum * (1.0 / loop.size())) : loop[0];
        const size_t skipped = hasGained ? 0 : 1;
        for (size_t k = skipped; k + skipped < loop.size(); ++k) {
            face.indices = {hub, loop[k], loop[(k + 1) % loop.size()]};
            mesh.faces.push_back(face);
        }
    }
    return mesh;
}

} // namespace korvane
