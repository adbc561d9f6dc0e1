// Pieces of a tunnel along the z axis, as rooms that are seen from inside: a flat floor at the
// height +y, for the y axis points down, two walls and an arched ceiling.
#pragma once

#include "core/object.h"
#include "platform/result.h"

namespace korvane {

// The first has 2n + 2 points around and ends of quads, the second n + 1 points and ends of fans.
Result<Object> buildTunnelStyle1Mesh(float width, float height, float depth, int64_t n);
Result<Object> buildTunnelStyle2Mesh(float width, float height, float depth, int64_t n);

} // namespace korvane
