#include "core/position_quantiser.h"

namespace korvane {
namespace {

template <class Point>
void snap(std::vector<Point>& points, Vec3 Point::*position) {
    const auto box = PositionQuantiser::around(points, position);
    for (Point& point : points) point.*position = box.restore(box.quantise(point.*position));
}

} // namespace

void snapVerticesToSteps(Object& object) { snap(object.vertices, &Vertex::localPosition); }

void snapFramesToSteps(Object& object) {
    for (MorphFrame& frame : object.morphFrames) snap(frame.vertices, &MorphVertex::position);
}

} // namespace korvane
