// The field of metaballs, summed the plain way.
#pragma once

#include <algorithm>

#include "modelling/metaballs.h"

namespace korvane {

inline float fieldAt(const MetaballSet& set, Vec3 point) {
    float field = 0;
    for (const auto& [centre, strength, negative] : set.balls)
        field += (negative ? -strength : strength) /
                 std::max(dotVec3(point - centre, point - centre), 1e-12f);
    return field;
}

} // namespace korvane
