// Movies of the view, of the samples and of small scenes whose keys, script and camera all want a
// say. Nothing is lit, so that a picture tells where things are.
#include "../must.h"
#include "core/object_kinds.h"
#include "editor/editor_state.h"
#include "levels.h"
#include "modeller.h"
#include "parts.h"
#include "pictures.h"
#include "player/player.h"
#include "random_scene.h"
#include "scene/scene.h"
#include "view/main_view.h"

namespace korvane {
namespace {

// The crate is the only added object, and the ground the first of the world.
struct Film {
    const char* name;
    const char* script;
    bool hasKeys = true;
};
constexpr Film films[] = {
    {"keys alone", ""},
    {"LOOP moves what keys hold",
     "int y; void LOOP() { y=y+1; setAddedXYZ(0,y,-2,8); setXYZ(0,0,1+y,0); }"},
    {"the camera keeps to what LOOP moves",
     "int x; void OPEN() { x=0; toggleAddedAnim(0,OFF); FocusAdded(0); Camera(200,-60,8); }\n"
     "void LOOP() { x=x+1; setAddedXYZ(0,x,-2,0); }"},
    {"the camera keeps to what keys move",
     "void OPEN() { FocusAdded(0); Camera(200,-60,8); }\nvoid LOOP() { }"},
    {"LOOP turns the camera",
     "int turn; void OPEN() { turn=0; }\nvoid LOOP() { turn=turn+100; Camera(turn,-200,12); }"},
    {"a body falls, and the camera with it",
     "void OPEN() { FocusAdded(0); Camera(200,-60,8); }\nvoid LOOP() { }", false},
};

void openFilm(const Film& film) {
    Dice dice = diceFor("movies", 0);
    openRandomScene(SceneKind::shapes, dice);
    theScene.worldObjects.clear();
    const auto place = [](ObjectList& list, Object mesh, uint32_t kind, Vec3 position) {
        mesh.attribute = kind;
        mesh.position = position;
        must(appendObject(list, std::move(mesh)));
        list.back()->animationKeys = {position, {}, {}};
    };
    place(theScene.worldObjects, boxOf({16, 0.5f, 16}, 4), kindExterior, {0, 1, 0});
    place(theScene.worldObjects, boxOf({1, 3, 1}, 1), kindExterior, {-5, -1, 3});
    place(theScene.addedObjects, boxOf({1, 1, 1}, 1, true), kindDynamic, {0, -4, 0});
    theScene.sceneScript = film.script;
    theScene.animation.speed = 100;
    constexpr int lastKey = 2;
    theScene.animation.keyCount = lastKey;
    theScene.animation.cameraKeys.resize(lastKey + 1);
    for (ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects})
        for (const auto& object : *list)
            for (int key = 0; key <= lastKey; ++key) {
                const float way = film.hasKeys ? 2 * float(key) : 0;
                object->animationKeys.keys.push_back(
                    {object->position + Vec3{way, 0, 0}, {0, 10 * way, 0}, {}});
            }
    editor.cameraYaw = 350;
    editor.cameraPitch = -300;
    editor.cameraDistance = 16;
}

void record(Findings& findings, const std::string& where) {
    constexpr int pictures = 12, noteEvery = 3;
    int count = 0, most = 10 * pictures;
    editor.currentObjectIndex = editor.secondObjectIndex = theScene.worldObjectCount() - 1;
    startAnimationRecording({.takeFrame =
                                 [&] {
                                     if (count++ % noteEvery == 0)
                                         noteDevicePicture(
                                             findings, where + ", picture " + std::to_string(count),
                                             theRenderDevice);
                                     return count < pictures;
                                 },
                             .finish = [] {}});
    while (editor.animationPlayState && --most > 0) {
        useSmallPictures(theRenderDevice);
        paintMainView();
    }
    stopAnimationPlayback();
    findings.number(where + ", number of pictures", count);
}

} // namespace

void compareMovies(Findings& findings, int slice) {
    const RunningModeller modeller;
    editor.panelsVisible = editor.gridVisible = false;
    auto isMine = [&, number = 0]() mutable { return number++ % movieSlices == slice; };
    for (const Film& film : films) {
        if (!isMine() || !findings.begin(film.name)) continue;
        openFilm(film);
        record(findings, film.name);
    }
    for (const Level& level : allLevels(findings.inputFolder())) {
        if (level.file.empty() || !isMine() || !findings.begin(level.name)) continue;
        if (openLevel(level, findings.inputFolder()).empty())
            findings.missing("reading " + level.name);
        else
            record(findings, level.name);
    }
}

} // namespace korvane
