#include "core/picture_camera.h"

#include "platform/formatted.h"

namespace korvane {

Result<void> checkPictureSize(PictureSize size) {
    const auto fits = [](int side) { return side >= 1 && side <= longestPictureSide; };
    if (fits(size.width) && fits(size.height)) return {};
    return refused(formatted("A picture of %d x %d pixels cannot be made: each side must be "
                             "between 1 and %d.",
                             size.width, size.height, longestPictureSide));
}

PictureProjection::PictureProjection(const PictureCamera& camera, PictureSize picture)
    : eye_(camera.eye), toEye_(buildViewMatrix4({}, camera.target - camera.eye, 0)),
      toScene_(setMatrix4Transposed(toEye_)), centre_{float(picture.width) / 2,
                                                      float(picture.height) / 2},
      scale_{camera.focalLength * float(picture.width) / float(camera.window.width),
             camera.focalLength * float(picture.height) / float(camera.window.height)} {}

} // namespace korvane
