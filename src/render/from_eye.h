// What the vertex programs of effects get of places in the scene. All matrices and places of one
// draw must be given in this way, with the view that is set.
#pragma once

#include "core/matrix4.h"
#include "platform/device3d/from_eye.h"

namespace korvane {

class FromEye {
    const Place origin_;

public:
    explicit FromEye(const Device3d& device)
        : origin_(originNearEye(device.transform(TS_VIEW))), view{viewFrom(
                                                                 origin_,
                                                                 device.transform(TS_VIEW))},
          viewProjection(view * Matrix4{device.transform(TS_PROJECTION)}) {
        const auto [x, y, z] = eyeOf(device.transform(TS_VIEW));
        eye = place({x, y, z});
    }

    const Matrix4 view, viewProjection;
    Vec3 eye;

    Vec3 place(Vec3 inScene) const { return inScene - Vec3{origin_[0], origin_[1], origin_[2]}; }
    Matrix4 placement(const Matrix4& inScene) const { return {placementFrom(origin_, inScene.m)}; }

    // Of what moves places in the scene, as mirrors do.
    Matrix4 motion(Matrix4 inScene) const {
        for (int c = 0; c < 3; ++c) {
            double rest = double(inScene(3, c)) - origin_[c]; // of large numbers that cancel out
            for (int axis = 0; axis < 3; ++axis) rest += double(origin_[axis]) * inScene(axis, c);
            inScene(3, c) = float(rest);
        }
        return inScene;
    }
};

} // namespace korvane
