// The camera of a view as a value, for pictures that are made without the 3D device. Such a picture
// shows what the view shows, stretched to its own size.
#pragma once

#include "core/matrix_builders.h"
#include "platform/result.h"

namespace korvane {

struct PictureSize {
    int width = 0, height = 0;
};

constexpr int longestPictureSide = 8192;

Result<void> checkPictureSize(PictureSize size);

struct PictureCamera {
    Vec3 eye{}, target{};
    float focalLength = 0; // in pixels of the window
    PictureSize window{};
};

// As the eye sees it, x goes to the right, y down and z away. Pixels have their centres on whole
// coordinates.
class PictureProjection {
public:
    PictureProjection(const PictureCamera& camera, PictureSize picture);

    Vec3 asSeen(Vec3 place) const { return transformDirectionMatrix4(place - eye_, toEye_); }

    Vec2 pixelOf(Vec3 seen) const {
        return {centre_.x + scale_.x * seen.x / seen.z, centre_.y + scale_.y * seen.y / seen.z};
    }

    // From the eye to the place one unit deep behind the pixel.
    Vec3 directionThrough(int x, int y) const {
        return transformDirectionMatrix4(
            {(float(x) - centre_.x) / scale_.x, (float(y) - centre_.y) / scale_.y, 1}, toScene_);
    }

private:
    Vec3 eye_;
    Matrix4 toEye_, toScene_;
    Vec2 centre_, scale_;
};

} // namespace korvane
