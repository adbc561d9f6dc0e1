// Flights of stairs, as rooms that are seen from inside: the treads are the floor, and under them
// runs the sloping ceiling, for the y axis points down.
#pragma once

#include "core/object.h"
#include "platform/result.h"

namespace korvane {

// The last tread lies at `height` from the first. `stepThickness` is the headroom between tread and
// ceiling; it is raised where they would meet. With a `turnRadius` above 0 the flight winds about
// the y axis, with that radius at the middle of the steps, and `length` does not count.
Result<Object> buildStairsMesh(float length, float stepThickness, float width, float height,
                               int64_t steps, float turnRadius, float degreesPerStep);

} // namespace korvane
