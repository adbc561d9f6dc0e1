#include "modelling/occluders.h"

#include <algorithm>

#include "modelling/welded_mesh.h"

namespace korvane {
namespace {

constexpr float lightMergeTolerance = 1e-6f;
constexpr size_t maxGroupFaces = 6;

// How far a group may be from flat and convex. Less than the tolerance of the planes of its
// shadow, so that no light falls through between two groups.
constexpr double groupSlack = 2e-6;

class GroupFinder {
public:
    GroupFinder(const Object& object, const Matrix4& placement)
        : mesh_(object, lightMergeTolerance), neighbours_(findFaceNeighbours(mesh_.faces)),
          isTaken_(mesh_.faces.size()) {
        places_.reserve(mesh_.vertexAt.size());
        for (const uint32_t vertex : mesh_.vertexAt)
            places_.push_back(
                transformPoint3(toPoint3(object.vertices[vertex].localPosition), placement));
    }

    std::vector<OccluderPolygonGroup> findAll() {
        std::vector<OccluderPolygonGroup> groups;
        for (uint32_t seed = 0; seed < mesh_.faces.size(); ++seed) {
            if (isTaken_[seed]) continue;
            isTaken_[seed] = true;
            const auto [a, b, c] = mesh_.faces[seed];
            const Point3 normal = crossPoint3(places_[c] - places_[a], places_[b] - places_[a]);
            const double area = lengthPoint3(normal);
            if (!(area > 0) || !std::isfinite(area)) continue;
            normal_ = normal * (1 / area);
            origin_ = places_[a];
            outline_ = {
                {a, neighbours_[seed][0]}, {b, neighbours_[seed][1]}, {c, neighbours_[seed][2]}};
            for (size_t faces = 1; faces < maxGroupFaces && grow(); ++faces) {
            }
            groups.push_back({corners(), normal_});
        }
        return groups;
    }

private:
    struct Side {
        uint32_t from;
        int32_t faceBeyond;
    };

    Point3 cornerAt(size_t side) const { return places_[outline_[side % outline_.size()].from]; }

    // How far the corner b stands out of the line from a to c.
    double bulge(Point3 a, Point3 b, Point3 c) const {
        return dotPoint3(crossPoint3(c - a, b - a), normal_) / lengthPoint3(c - a);
    }

    // Takes in the first neighbour with which the group stays flat and convex.
    bool grow() {
        const size_t count = outline_.size();
        for (size_t side = 0; side < count; ++side) {
            const int32_t face = outline_[side].faceBeyond;
            if (face < 0 || isTaken_[face]) continue;
            const Triangle& corners = mesh_.faces[face];
            const size_t at =
                std::find(corners.begin(), corners.end(), outline_[side].from) - corners.begin();
            const uint32_t tip = corners[(at + 1) % 3];
            const Point3 p = places_[tip], from = cornerAt(side), to = cornerAt(side + 1);
            if (!(std::abs(dotPoint3(p - origin_, normal_)) <= groupSlack &&
                  bulge(from, p, to) > groupSlack &&
                  bulge(cornerAt(side + count - 1), from, p) >= -groupSlack &&
                  bulge(p, to, cornerAt(side + 2)) >= -groupSlack))
                continue;
            isTaken_[face] = true;
            outline_[side].faceBeyond = neighbours_[face][at];
            outline_.insert(outline_.begin() + side + 1, {tip, neighbours_[face][(at + 1) % 3]});
            return true;
        }
        return false;
    }

    // Without those that lie on a straight run.
    std::vector<Point3> corners() const {
        std::vector<Point3> kept;
        const size_t count = outline_.size();
        for (size_t i = 0; i < count; ++i) {
            const Point3 last = kept.empty() ? cornerAt(count - 1) : kept.back();
            const bool isNeeded = kept.size() + count - i <= 3;
            if (isNeeded || bulge(last, cornerAt(i), cornerAt(i + 1)) > groupSlack)
                kept.push_back(cornerAt(i));
        }
        return kept;
    }

    WeldedMesh mesh_;
    FaceNeighbours neighbours_;
    std::vector<bool> isTaken_;
    std::vector<Point3> places_;

    // Of the group that grows.
    Point3 normal_, origin_;
    std::vector<Side> outline_;
};

} // namespace

std::vector<OccluderPolygonGroup>
collectObjectFacesForLight(const Object& object, const Matrix4& placement, bool isInsideOut) {
    std::vector<OccluderPolygonGroup> groups = GroupFinder(object, placement).findAll();
    if (isInsideOut) {
        for (OccluderPolygonGroup& group : groups) {
            std::reverse(group.corners.begin(), group.corners.end());
            group.normal = group.normal * -1;
        }
    }
    return groups;
}

} // namespace korvane
