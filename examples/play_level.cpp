// A game on the engine, without the modeller. A level is opened, drawn, asked by a ray, furnished
// with a model, lit anew and saved; its script is played, and one of its things is thrown at the
// others. It needs no window: a game that has one names it in `theRenderDevice.window`, and calls
// presentRenderFrame after each picture.
//
//     play_level LEVEL.hov MODEL.3d FOLDER
#include <iostream>

#include "formats/images/png.h"
#include "lighting/draw/lit_picture.h"
#include "physics/env_physic.h"
#include "player/player.h"
#include "ray_caster/ray_cast_scene.h"
#include "scene/file/open_scene_file.h"
#include "scene/model_objects.h"

using namespace korvane;

constexpr Vec3 eye{8, -7, 24}, look{-8, 6, -18}; // y points down

void tell(const std::string& line) { std::cerr << line << '\n'; }
void tellAll(const std::vector<std::string>& lines) { std::ranges::for_each(lines, tell); }

template <class T>
T orEnd(Result<T> done) {
    if (!done) tell(done.reason()), std::exit(1);
    if constexpr (!std::is_void_v<T>) return *std::move(done);
}

void takePicture(const std::string& path) {
    if (beginRenderFrame(theRenderDevice)) {
        clearFrame(theRenderDevice);
        drawLitPicture(prepareLitPicture(theScene, eye, look));
    }
    endRenderFrame(theRenderDevice);
    orEnd(writePngFile(PngFilter::up, readDevicePicture(theRenderDevice), path,
                       PngColours::forPeople));
}

void throwFirstThing(Vec3 speed) {
    EnvPhysic physics;
    for (const auto& object : theScene.worldObjects)
        addInstanceToEnvPhysic(physics, copyForCollision(*object));
    for (const auto& thing : theScene.addedObjects) {
        if (isTagObject(*thing) || !setUpProp(*thing, PropKind(thing->propKind))) continue;
        addPropToEnvPhysic(physics, thing->prop);
        thing->matrixMode = placedByProp; // it is drawn where its body is
    }
    if (physics.bodies.empty()) return tell("The level has nothing that can be thrown.");
    Prop& thrown = *physics.bodies[0].prop;
    pushProp(thrown, speed * thrown.mass, thrown.position);
    for (int i = 0; i < 60; ++i) stepEnvPhysic(physics);
}

int main(int argc, char** argv) {
    if (argc != 4) return tell("play_level LEVEL.hov MODEL.3d FOLDER"), 1;
    const std::string folder = argv[3];
    startWorld();
    orEnd(openSceneDevice(theRenderDevice, 800, 600));
    tellAll(orEnd(openSceneFile(theScene, argv[1])).warnings);
    if (!theScene.lightingComputed) tellAll(explainLightingFailures(orEnd(lightScene(theScene))));
    takePicture(folder + "/opened.png");
    if (const RayCastScene rays = prepareRayCastScene(theScene);
        const auto hit = intersectRayWithScene(rays, eye, eye + 100 * look, RayKind::camera))
        std::cout << "in the middle: " << rays.objects[hit->object].mesh->source->name << '\n';

    ModelObjects model = orEnd(loadModelObjects(theScene, argv[2]));
    if (!model.report.empty()) tell(model.report);
    for (Object& object : model.objects) {
        object.position += Vec3{0, 0.3f, 16};
        orEnd(appendObject(theScene.worldObjects, std::move(object)));
    }
    tellAll(explainLightingFailures(orEnd(lightScene(theScene))));
    takePicture(folder + "/furnished.png");
    tellAll(orEnd(writeSceneFile(theScene, folder + "/furnished.hov", {.saveLighting = true})));

    currentScenePath = absolutePath(argv[1]);
    scriptHost.showMessage = tell;
    tellAll(compileAnimationScript());
    startAnimationPlayback(); // runs OPEN
    for (int i = 0; i < 60; ++i) {
        editor.keyStates[VK_UP] = true;
        stepAnimationPlayback(); // runs LOOP
    }
    takePicture(folder + "/played.png");
    stopAnimationPlayback(); // runs CLOSE, and puts everything back

    throwFirstThing({0, -5, -20});
    takePicture(folder + "/thrown.png");
    endWorld();
}
