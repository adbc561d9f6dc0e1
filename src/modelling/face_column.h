// All that lies over and under a face, its edges included: where a projection along its normal
// finds it.
#pragma once

#include <array>
#include <cmath>

#include "core/precision.h"
#include "core/triangle.h"
#include "modelling/box_tree.h"

namespace korvane {

class FaceColumn {
public:
    static constexpr double reach = 100; // to both sides

    explicit FaceColumn(const TriangleCorners& triangle)
        : corners_{toPoint3(triangle[0]), toPoint3(triangle[1]), toPoint3(triangle[2])},
          plane_{normalizePoint3(crossPoint3(corners_[2] - corners_[0], corners_[1] - corners_[0])),
                 corners_[0]} {
        for (int k = 0; k < 3; ++k)
            inwards_[k] =
                normalizePoint3(crossPoint3(corners_[(k + 1) % 3] - corners_[k], plane_.normal));
    }

    Vec3 normal() const { return toVec3(plane_.normal); }

    // Nothing is projected onto a face that stands upright on this one.
    bool isFacing(Vec3 otherNormal) const {
        return std::abs(dotVec3(otherNormal, normal())) > 0.05f;
    }

    double heightOf(Vec3 p) const { return plane_.heightOf(toPoint3(p)); }

    // From the wall over the edge that starts at a corner; negative outside.
    double insideOf(int edge, Point3 p) const {
        return dotPoint3(p - corners_[edge], inwards_[edge]);
    }

    bool mayTouch(const Box3& box) const {
        for (int k = 0; k < 3; ++k) {
            const auto innermost = [&](int axis) {
                return inwards_[k][axis] < 0 ? box.low[axis] : box.high[axis];
            };
            const Point3 corner{innermost(0), innermost(1), innermost(2)};
            if (!(insideOf(k, corner) >= -precision.weldEpsilon)) return false;
        }
        return true;
    }

private:
    std::array<Point3, 3> corners_, inwards_;
    Plane plane_;
};

} // namespace korvane
