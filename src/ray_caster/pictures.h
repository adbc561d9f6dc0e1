// Pictures of a scene by rays. They use all cores and leave the scene as it is. They show nothing
// that is farther from the eye than `cameraRayLength`. A size out of range is refused.
#pragma once

#include <functional>
#include <vector>

#include "core/picture_camera.h"
#include "formats/images/pixel_image.h"
#include "ray_caster/cell_lights.h"

namespace korvane {

struct RayCastShot {
    PictureCamera camera{};
    PictureSize size{};
    const PixelImage* sky = nullptr;       // the cross of the environment; without it black
    std::function<void(float)> progress{}; // 0 to 1, on the calling thread, ten times a second

    // World objects, then added objects, that the camera is not to see. They still throw shadows
    // and show in mirrors. It may be empty.
    std::vector<bool> hidden{};
};

// How much of what the view shows lies too far away for a picture: 0 to 1.
float shareBeyondRays(const Scene& scene, const RayCastShot& shot);

// Lights, shadows and mirrors, with four rays a pixel.
Result<PixelImage> exportRayCastImage(const Scene& scene, const RayCastShot& shot);

// The same with two eyes: the right one in red, the left one in green or blue.
Result<PixelImage> exportAnaglyphGreenImage(const Scene& scene, const RayCastShot& shot);
Result<PixelImage> exportAnaglyphBlueImage(const Scene& scene, const RayCastShot& shot);

// The textures without light.
Result<PixelImage> exportColorsImage(const Scene& scene, const RayCastShot& shot);

// Grey: white at the eye, black at the farthest face that is seen and where there is none.
Result<PixelImage> exportZBufferImage(const Scene& scene, const RayCastShot& shot);

// These two hold numbers, so they are marked to be stored with all their bits: x, y and z of the
// normal about 128, and u, v and the number of the texture.
Result<PixelImage> exportNormalsImage(const Scene& scene, const RayCastShot& shot);
Result<PixelImage> exportMappingImage(const Scene& scene, const RayCastShot& shot);

// The frames of one movie. The scene may change between them; what has not is prepared only once.
class FrameCaster {
public:
    Result<PixelImage> rayCastAnimationFrame(const Scene& scene, const RayCastShot& shot,
                                             bool superSampling);

private:
    RayCastScene prepared_;
    CellLights cells_;
};

} // namespace korvane
