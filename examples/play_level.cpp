// A game on the engine, without the modeller. A level is opened, drawn, asked by a ray, furnished
// with a model, lit anew and saved; then a thing of it is thrown, and its script is played. All of
// that needs neither a window nor a display: a game that has a window names it in
// `theRenderDevice.window`, and calls presentRenderFrame after each picture.
//
//     play_level LEVEL.hov MODEL.3d FOLDER
#include <cstdlib>
#include <iostream>

#include "editor/editor_state.h"
#include "formats/images/png.h"
#include "lighting/draw/lit_picture.h"
#include "physics/body_setup.h"
#include "physics/collision_copy.h"
#include "physics/env_physic.h"
#include "player/player.h"
#include "ray_caster/ray_cast_scene.h"
#include "render/device_picture.h"
#include "render/frame.h"
#include "scene/file/open_scene_file.h"
#include "scene/lifecycle.h"
#include "scene/model_objects.h"
#include "scene/scene_device.h"

using namespace korvane;

namespace {

constexpr Vec3 eye{8, -7, 24}, look{-8, 6, -18}; // y points down

template <class T>
T orEnd(Result<T> done) {
    if (!done) {
        std::cerr << done.reason() << '\n';
        std::exit(1);
    }
    if constexpr (!std::is_void_v<T>) return *std::move(done);
}

void takePicture(Scene& scene, const std::string& path) {
    RenderDevice& device = *scene.renderDevice;
    if (beginRenderFrame(device)) {
        clearFrame(device);
        drawLitPicture(prepareLitPicture(scene, eye, look));
    }
    endRenderFrame(device);
    orEnd(writePngFile(PngFilter::up, readDevicePicture(device), path));
}

void tellWhatIsSeen(const Scene& scene) {
    const RayCastScene rays = prepareRayCastScene(scene);
    if (const auto hit = intersectRayWithScene(rays, eye, eye + 100 * look, RayKind::camera))
        std::cout << "in the middle: " << rays.objects[hit->object].mesh->source->name << '\n';
}

void placeModel(Scene& scene, const std::string& path, Vec3 place) {
    for (Object& object : orEnd(loadModelObjects(scene, path))) {
        object.position += place;
        orEnd(appendObject(scene.worldObjects, std::move(object)));
    }
    for (const std::string& line : explainLightingFailures(orEnd(lightScene(scene))))
        std::cerr << line << '\n';
}

void throwObject(Scene& scene, Object& thrown, Vec3 speed) {
    EnvPhysic physics;
    for (const auto& object : scene.worldObjects)
        addInstanceToEnvPhysic(physics, copyForCollision(*object));
    orEnd(setUpProp(thrown, PropKind(thrown.propKind)));
    thrown.matrixMode = placedByProp; // it is drawn where its body is
    addPropToEnvPhysic(physics, thrown.prop);
    pushProp(thrown.prop, speed * thrown.prop.mass, thrown.prop.position);
    for (int i = 0; i < 60; ++i) stepEnvPhysic(physics);
    std::cout << thrown.name << " flew " << lengthVec3(thrown.prop.position - thrown.position)
              << '\n';
}

} // namespace

int main(int argc, char** argv) {
    if (argc != 4) return std::cerr << "play_level LEVEL.hov MODEL.3d FOLDER\n", 1;
    const std::string folder = argv[3];
    Scene& scene = theScene; // the only one that has scripts
    startWorld();
    orEnd(openSceneDevice(theRenderDevice, 800, 600));
    const LoadedScene loaded = orEnd(openSceneFile(scene, argv[1]));
    takePicture(scene, folder + "/opened.png");
    tellWhatIsSeen(scene);

    placeModel(scene, argv[2], {0, 0.3f, 16});
    takePicture(scene, folder + "/furnished.png");
    orEnd(writeSceneFile(scene, folder + "/furnished.hov", {.saveLighting = true},
                         loaded.editorState.value_or(StoredEditorState())));

    throwObject(scene, *scene.addedObjects[0], {0, 0, -20});
    takePicture(scene, folder + "/thrown.png");

    startAnimationPlayback(); // runs OPEN
    for (int i = 0; i < 60; ++i) {
        editor.keyStates[VK_UP] = true;
        stepAnimationPlayback(); // runs LOOP
    }
    takePicture(scene, folder + "/played.png");
    stopAnimationPlayback(); // runs CLOSE, and puts everything back
    endWorld();
}
