// What a user waits for, in processor time.
#include <functional>

#include "../must.h"
#include "app/commands.h"
#include "core/object_kinds.h"
#include "editing/model_import.h"
#include "editing/undo.h"
#include "editor/command_ids.h"
#include "editor/editor_state.h"
#include "editor/open_scene.h"
#include "formats/models/export_model.h"
#include "lamps.h"
#include "levels.h"
#include "lighting/lighting_run.h"
#include "modeller.h"
#include "parts.h"
#include "pictures.h"
#include "player/animation_exports.h"
#include "player/player.h"
#include "random_scene.h"
#include "scene/file/open_scene_file.h"
#include "view/main_view.h"

namespace korvane {
namespace {

void place(ObjectList& list, Object mesh, uint32_t kind, Vec3 position) {
    mesh.attribute = kind;
    mesh.position = position;
    must(appendObject(list, std::move(mesh)));
}

void openEmpty() {
    emptyOpenScene();
    freeUndoSlots();
    editor.vegetalEditMode = false;
    editor.addedObjectMode = editor.multipleSelectionMode = false;
    editor.currentObjectIndex = 0;
    editor.secondObjectIndex = 1;
    editor.cameraYaw = 350;
    editor.cameraPitch = -300;
    editor.cameraDistance = 30;
    editor.cameraItemPosition = editor.cameraPanOffset = {};
}

// Things on open ground, or in four halls with a lamp each.
void openThings(int count, bool inHalls) {
    openEmpty();
    Dice dice = diceFor("things", count);
    std::vector<Lamp> lamps;
    if (inHalls)
        for (const float x : {-11.0f, 11.0f})
            for (const float z : {-11.0f, 11.0f}) {
                place(theScene.worldObjects, boxOf({20, 6, 20}, 2), kindInterior, {x, -3, z});
                lamps.push_back({{x, -5, z}, {1, 0.9f, 0.8f}, 0.4f, 40});
            }
    else
        place(theScene.worldObjects, boxOf({60, 1, 60}, 4), kindExterior, {0, 0.5f, 0});
    setLamps(std::move(lamps));
    for (int i = 0; i < count; ++i)
        place(theScene.addedObjects,
              dice.oneIn(2) ? boxOf({1, 1, 1}, 1, true) : prismOf(8, 0.5f, 1, true), kindDynamic,
              {float(dice.between(-40, 40)) / 2, -0.5f, float(dice.between(-40, 40)) / 2});
}

void light(bool inLightmap) {
    theScene.shadowsInLightmap = inLightmap;
    static_cast<void>(lightScene(theScene));
    theScene.lightingShown = true;
}

// Each is read, or the device would leave some for later.
void paint(int pictures = 10) {
    for (int i = 0; i < pictures; ++i) {
        useSmallPictures(theRenderDevice);
        paintMainView();
        static_cast<void>(theRenderDevice.d3dDevice->readTarget());
    }
}

// Balls side by side, and all of them selected.
void openBalls(int count, int cells) {
    openEmpty();
    for (int i = 0; i < count; ++i)
        place(theScene.worldObjects, ballOf(cells, 1), kindPlain,
              {1.5f * float(i % 8 - 4), 0, 1.5f * float(i / 8 - 4)});
    editor.multipleSelectionMode = true;
    for (const auto& object : theScene.worldObjects) object->selected = true;
}

void exportAndImport(ModelFormat format, const std::string& path) {
    ModelExportSource source{.textureSlots = theScene.textureSlots};
    for (const auto& object : theScene.worldObjects) source.worldObjects.push_back(object.get());
    static_cast<void>(exportModelFile(path, source, format));
    static_cast<void>(importModelFile(path, false));
}

void saveAndOpen() {
    must(writeSceneFile(theScene, "level.hov", {}));
    must(installSceneFile(theScene, must(readSceneFile("level.hov"))));
}

void makeMovie() {
    constexpr int pictures = 60;
    int count = 0;
    startAnimationRecording({.takeFrame = [&] { return ++count < pictures; }, .finish = [] {}});
    while (editor.animationPlayState && count < pictures) paint(1);
    stopAnimationPlayback();
}

struct Wait {
    std::string name;
    std::function<void()> prepare, work;
};

std::vector<Wait> allWaits(const std::string& inputFolder) {
    const auto sample = [&](const char* name) {
        return [level = Level{name, inputFolder + "/Data/Samples/" + name}, inputFolder] {
            openLevel(level, inputFolder);
        };
    };
    // With the buffers of its lighting, as the modeller shows it.
    const auto shownSample = [&](const char* name) {
        return [path = inputFolder + "/Data/Samples/" + name] {
            openEmpty();
            must(openSceneFile(theScene, path));
        };
    };
    const auto lit = [](int count, bool inHalls) {
        return [=] { openThings(count, inHalls), light(false), paint(); };
    };
    const auto balls = [](int count, int cells) { return [=] { openBalls(count, cells); }; };
    const auto frames = [] { paint(); };
    const auto shownBalls = [] { openBalls(64, 6), paint(); };
    std::vector<Wait> waits{
        {"the lit view, open ground with 300 things", lit(300, false), frames},
        {"the lit view, four halls with 300 things", lit(300, true), frames},
        {"the view while editing, 300 things", [] { openThings(300, true), paint(); }, frames},
        {"Lightmap Shadows of level.hov", sample("level.hov"), [] { light(true); }},
        {"BSP Shadows of level.hov", sample("level.hov"), [] { light(false); }},
        {"Lightmap Shadows with 100 things", [] { openThings(100, true); }, [] { light(true); }},
        {"a movie of walker.hov", shownSample("walker.hov"), makeMovie},
        {"a movie of crates.hov", shownSample("crates.hov"), makeMovie},
        {".swf of 64 balls", shownBalls, [] { static_cast<void>(exportSwfAnimation("a.swf")); }},
        {".tri of 64 balls", shownBalls, [] { static_cast<void>(exportTriAnimation("a.tri")); }},
        {"saving and opening 200 balls", balls(200, 4), saveAndOpen},
    };
    for (const auto& [ending, format] : {std::pair{"3d", ModelFormat::vek3d},
                                         {"3ds", ModelFormat::threeDs},
                                         {"pcb", ModelFormat::pcb},
                                         {"x", ModelFormat::x},
                                         {"asc", ModelFormat::asc}})
        waits.push_back({std::string("export and import of 100 balls as .") + ending, balls(100, 4),
                         [format = format, path = std::string("balls.") + ending] {
                             exportAndImport(format, path);
                         }});

    // Of many objects, and of one with many faces.
    for (const Command& command : allCommands())
        if (command.run && command.action)
            for (const auto& [scene, prepare] :
                 {std::pair{" of 200 balls", balls(200, 3)}, {" of a large ball", balls(1, 20)}})
                waits.push_back({std::string(command.caption) + " (" +
                                     std::to_string(int(command.id)) + ")" + scene,
                                 prepare, [id = command.id] { runCommand(id); }});
    return waits;
}

} // namespace

void compareSpeed(Findings& findings, int slice) {
    const RunningModeller modeller;
    editor.panelsVisible = editor.gridVisible = false;
    const std::vector<Wait> waits = allWaits(findings.inputFolder());
    for (size_t i = size_t(slice); i < waits.size(); i += speedSlices)
        if (findings.begin(waits[i].name))
            findings.time(waits[i].name, waits[i].prepare, waits[i].work);
}

} // namespace korvane
