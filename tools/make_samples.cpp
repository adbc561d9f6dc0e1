// Builds the sample scenes in the modeller itself, whose view gives their thumbnails. Started by
// make_samples.sh.
#include <cmath>
#include <cstdlib>
#include <numbers>

#include "app/editor_windows.h"
#include "app/main_loop.h"
#include "app/scene_files.h"
#include "app/side_panels.h"
#include "app/startup.h"
#include "core/light.h"
#include "sample_parts.h"
#include "scene/lifecycle.h"
#include "view/window_capture.h"

using namespace korvane;

namespace {

void buildCellar() {
    const int walls = texture("stone_wall"), floor = texture("flagstones"),
              crate = texture("crate");
    place("CELLAR", repeated(buildTexturedBoxMesh(16, 6, 12), 3, 2), kindInterior, walls,
          {0, -3, 0});
    for (Face& face : theScene.worldObjects[0]->faces)
        if (face.normal.y < -0.5f) face.texture = int16_t(floor);
    for (const float x : {-4.0f, 4.0f})
        for (const float z : {-2.5f, 2.5f})
            place("PILLAR", column(6, 0.5f, 12, 1, 2), kindPlain, walls, {x, -3, z});
    const Vec3 crates[] = {{0, -0.75f, 3},
                           {1.7f, -0.75f, 3.4f},
                           {0.8f, -2.25f, 3.2f},
                           {-6, -0.75f, -4},
                           {0, -0.75f, 0}};
    float turn = 0;
    for (const Vec3 at : crates)
        place("CRATE", buildTexturedBoxMesh(1.5f, 1.5f, 1.5f), kindPlain, crate, at,
              {0, turn += 20, 0});
    theScene.lights = {{{0, -4.5f, 0}, {1, 0.85f, 0.6f}, 0.4f, 50}};
    lightUp();
}

void buildTower() {
    const int grass = texture("grass"), bricks = texture("bricks"), tiles = texture("roof_tiles"),
              rock = texture("rock");
    place("MEADOW", repeated(buildTexturedBoxMesh(26, 0.5f, 26), 5, 5), kindExterior, grass,
          {0, 0.25f, 0});
    place("TOWER", column(7, 2, 16, 4, 2), kindExterior, bricks, {0, -3.5f, 0});
    place("ROOF", turned(must(buildConeMesh(3, 2.6f, 16))), kindExterior, tiles, {0, -8.5f, 0});
    constexpr int stones = 10;
    for (int i = 0; i < stones; ++i) {
        const float angle = 2 * std::numbers::pi_v<float> * float(i) / stones;
        place("STONE", buildTexturedBoxMesh(1, 2, 1), kindExterior, rock,
              {8 * std::cos(angle), -1, 8 * std::sin(angle)}, {0, 25 * float(i), 0});
    }
    place("DOOR", buildTexturedBoxMesh(1.2f, 2.4f, 0.4f), kindExterior, texture("planks"),
          {0, -1.2f, 1.9f});
    lightUp();
}

void buildShapes() {
    const int metal = texture("metal_plates"), planks = texture("planks");
    place("TORE", must(buildTorusMesh(1.6f, 0.5f, 16)), kindPlain, metal, {-2, -2.1f, -4});
    place("CUBE", buildTexturedBoxMesh(2.5f, 2.5f, 2.5f), kindPlain, planks, {5, -1.25f, -1});
    place("CONE", turned(must(buildConeMesh(3, 1.5f, 16))), kindPlain, planks, {-4, -1.5f, 3});
    place("SPHERE", must(buildUvSphereMesh(1.5f, 12)), kindPlain, metal, {0, -1.5f, 0});
}

void buildMaze() {
    const int floor = texture("floor_tiles"), bricks = texture("bricks");
    place("FLOOR", repeated(buildTexturedBoxMesh(19, 0.5f, 19), 4, 4), kindExterior, floor,
          {0, 0.25f, 0});
    const struct {
        float x, z, length;
        bool alongX;
    } walls[] = {{0, -9, 18, true},  {0, 9, 18, true},     {-9, 0, 18, false},   {9, 0, 18, false},
                 {-6, 3, 12, false}, {-4.5f, -6, 9, true}, {-1.5f, -3, 9, true}, {3, -3, 6, false},
                 {0, 0, 6, true},    {-3, 1.5f, 3, false}, {3, 6, 12, true},     {6, -3, 12, false},
                 {3, 3, 6, true}};
    // No end and no top lies in a face of the wall that it meets.
    for (const auto& [x, z, length, alongX] : walls)
        place("WALL",
              repeated(buildTexturedBoxMesh(length + 0.36f, alongX ? 1.2f : 1.24f, 0.4f),
                       length / 3, 0.4f),
              kindExterior, bricks, {x, -0.6f, z}, {0, alongX ? 0.0f : 90, 0});
    add("BALL", ball(0.7f), propSphere, texture("metal_plates"), {-7.5f, -0.7f, 7.5f});
    add("COIN", turned(must(buildTorusMesh(0.5f, 0.2f, 12))), propMesh, texture("sand"),
        {-7.5f, -0.9f, -7.5f});
    placeForCamera({0, 0.25f, 0.8f});
    makeGame("maze.txt");
    lightUp();
}

void buildCrates() {
    const int planks = texture("planks"), crate = texture("crate");
    place("MEADOW", repeated(buildTexturedBoxMesh(60, 0.5f, 60), 10, 10), kindExterior,
          texture("grass"), {0, 0.25f, 0});
    for (const float x : {-7.0f, 7.0f})
        place("TORCH", column(4, 0.25f, 10, 1, 2), kindExterior, planks, {x, -2, 0});
    place("TABLE", buildTexturedBoxMesh(8, 2, 2), kindExterior, planks, {0, -1, 0});
    add("BALL", ball(0.7f), propSphere, texture("rock"), {0, -2.6f, 13});
    placeForCamera({0, -3, 0});
    constexpr float edge = 1.4f;
    for (int row = 0; row < 4; ++row)
        for (int i = 0; i < 4 - row; ++i)
            add("CRATE", buildScriptBoxMesh(edge, edge, edge), propBox, crate,
                {(float(i) - float(3 - row) / 2) * 1.6f, -2 - edge * (float(row) + 0.5f), 0});
    makeGame("crates.txt");
    lightUp();
}

void buildNoughts() {
    place("MEADOW", repeated(buildTexturedBoxMesh(26, 0.5f, 26), 5, 5), kindExterior,
          texture("grass"), {0, 0.25f, 0});
    place("STONE", buildTexturedBoxMesh(1, 2, 1), kindExterior, texture("rock"), {0, -1, 0});
    makeGame("noughts.txt");
    theScene.scriptParameterWords[0] = texture("plaster");
    theScene.scriptParameterWords[1] = texture("leaves");
    lightUp();
}

struct Sample {
    const char* name;
    const char* comment;
    void (*build)();
    float cameraDistance;
    int cameraYaw = 350, cameraPitch = -300;
};

constexpr Sample samples[] = {
    {"cellar", "A room is seen from inside: its nearest walls vanish as you turn around it.",
     buildCellar, 18},
    {"crates", "A game: press F3 and knock the crates off their table. F6 shows its script.",
     buildCrates, 20},
    {"furniture", "A bank of objects. Bank > Load Object takes them from furniture.3d.",
     buildFurniture, 12, 200, -420},
    {"level", "Two rooms and a yard, lit. Press F3 to play it; F6 shows its script.", buildLevel,
     23, 150, -210},
    {"maze", "A game: press F3 and gather the coins with the arrows. F6 shows its script.",
     buildMaze, 24},
    {"noughts", "A game: press F3 and play noughts and crosses against the machine.", buildNoughts,
     20},
    {"shapes", "Four bodies to move, to cut from each other and to texture.", buildShapes, 13},
    {"tower", "Exterior objects stand in the day light.", buildTower, 24},
    {"walker", "A figure with bones. Press F3 to see it walk.", buildWalker, 11},
};

void paintView() {
    editor.paintRequested = true;
    do runLoopTurn(std::chrono::milliseconds(20));
    while (messageIsWaiting());
}

} // namespace

int main(int count, char** arguments) {
    if (count != 2) return EXIT_FAILURE;
    const WindowSystem windowSystem;
    must(startModeller(""));
    showSidePanels(false);
    editor.gridVisible = false; // its lines would be specks in a thumbnail
    writeFurniturePicture();
    for (const Sample& sample : samples) {
        resetScene(theScene);
        discardAnimationKeys();
        theScene.sceneScript.clear();
        theScene.scriptParameterWords = {};
        sample.build();
        theScene.sceneComment = sample.comment;
        editor.cameraPitch = sample.cameraPitch;
        editor.cameraYaw = sample.cameraYaw;
        editor.cameraDistance = sample.cameraDistance;
        editor.currentObjectIndex = theScene.worldObjectCount() - 1;
        paintView();
        if (theScene.animation.keyCount > 0) { // else their arrow hangs somewhere in the scene
            must(runUndoable("camera keys", [] { return storeCameraAnimationKey(true); }));
            paintView();
        }
        must(saveOpenScene(arguments[1] + ('/' + std::string(sample.name)) + ".hov",
                           {.saveLighting = theScene.lightingShown,
                            .jpeg2000 = true,
                            .thumbnail = makeSaveThumbnail(windows->viewWindow)}));
    }
    endModeller();
}
