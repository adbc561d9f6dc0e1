#include "core/point_tree.h"

#include <algorithm>
#include <cmath>

#include "core/box.h"

namespace korvane {

PointTree::PointTree(std::span<const Vec3> points) {
    items_.reserve(points.size());
    for (size_t i = 0; i < points.size(); ++i)
        if (std::isfinite(points[i].x + points[i].y + points[i].z))
            items_.push_back({points[i], int32_t(i)});
    divide(0, items_.size());
}

void PointTree::divide(size_t begin, size_t end) {
    if (end - begin <= leafSize) return;
    Box box{items_[begin].point, items_[begin].point};
    for (size_t i = begin; i < end; ++i) box.include(items_[i].point);
    const Vec3 size = box.high - box.low;
    const int axis = size.x >= std::max(size.y, size.z) ? 0 : size.y >= size.z ? 1 : 2;

    const size_t middle = (begin + end) / 2;
    const float Vec3::*along = axis == 0 ? &Vec3::x : axis == 1 ? &Vec3::y : &Vec3::z;
    std::nth_element(&items_[begin], &items_[middle], items_.data() + end,
                     [=](const Item& a, const Item& b) { return a.point.*along < b.point.*along; });
    items_[middle].axis = axis;
    divide(begin, middle);
    divide(middle + 1, end);
}

} // namespace korvane
