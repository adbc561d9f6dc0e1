// A whole picture of a lit scene, into the target that is set on its device. Such a scene comes
// from openSceneFile or from lightScene; one that was never lit is black.
//
//     if (beginRenderFrame(device)) {
//         clearFrame(device);
//         drawLitPicture(prepareLitPicture(scene, eye, direction));
//     }
//     endRenderFrame(device);
//     presentRenderFrame(device); // in a window; readDevicePicture(device) gives it to a file
#pragma once

#include "lighting/draw/scene_image.h"
#include "render/device_picture.h"
#include "render/frame.h"

namespace korvane {

// Sets the camera on the device. For `hidden` see prepareSceneImage.
SceneImage prepareLitPicture(Scene& scene, Vec3 eye, Vec3 direction,
                             const std::vector<bool>& hidden = {});

// All passes, with figures, plants and the pictures of projectors. An added object throws its
// shadow only from the first light of its room, `lightIndices[0]` of that world object, and only
// while neither of the next two is nearer. In a room, one that reaches no wall does not count.
void drawLitPicture(SceneImage image, bool withStencilShadows = true);

} // namespace korvane
