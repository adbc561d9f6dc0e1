// How the texture lies on a face, also beyond its corners.
#pragma once

#include "core/object.h"

namespace korvane {

class FaceMapping {
public:
    FaceMapping(const Object& object, const Face& face);

    Vec2 uvAt(Vec3 position) const { return mixAt(position, uv_); }
    Vec2 lightmapUvAt(Vec3 position) const { return mixAt(position, lightmapUv_); }

    // Whether the texture goes on over another face in the same plane.
    bool isContinuedOn(const Object& object, const Face& other) const;

private:
    Vec2 mixAt(Vec3 position, const std::array<Vec2, 3>& corners) const;

    Vec3 origin_, towardsB_, towardsC_; // a product with the last two gives the share of a corner
    std::array<Vec2, 3> uv_, lightmapUv_;
};

bool hasSameMaterial(const Face& a, const Face& b);

} // namespace korvane
