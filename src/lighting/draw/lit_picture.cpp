#include "lighting/draw/lit_picture.h"

#include "core/matrix_builders.h"
#include "lighting/draw/plants.h"
#include "lighting/draw/scene_draw.h"
#include "lighting/draw/skinned_objects.h"
#include "render/transforms.h"

namespace korvane {

SceneImage prepareLitPicture(Scene& scene, Vec3 eye, Vec3 direction,
                             const std::vector<bool>& hidden) {
    setPerspectiveProjection(*scene.renderDevice);
    setViewMatrix(*scene.renderDevice, buildViewMatrix4(eye, direction, 0));
    return prepareSceneImage(scene, eye, hidden);
}

void drawLitPicture(SceneImage image, bool withStencilShadows) {
    placeSkinnedObjects(image, withStencilShadows);
    placePlants(image);
    drawLitScene(image, withStencilShadows);
}

} // namespace korvane
