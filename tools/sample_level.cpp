// The sample level, made with the commands that a user has. A wall along x parts the yard, towards
// +z, from the two rooms behind it.
#include "core/light.h"
#include "core/normals.h"
#include "editing/boolean_commands.h"
#include "editing/reflection_commands.h"
#include "editing/tools/spray.h"
#include "editor/editor_state.h"
#include "editor/paint_history.h"
#include "editor/spray_colour.h"
#include "sample_parts.h"
#include "scene/vegetals.h"

namespace korvane {
namespace {

constexpr float roomHeight = 4.5f, wallThickness = 0.8f;
constexpr float gap = 0.01f; // two walls in one plane would flicker

// With a texture that has one size on all its sides.
int block(const char* name, WorldKind kind, int slot, Vec3 middle, Vec3 size, float scale = 0.4f) {
    place(name, buildTexturedBoxMesh(size.x, size.y, size.z), kind, slot, middle);
    SceneObject& object = *theScene.worldObjects.back();
    computeObjectNormals(object);
    applyAutomaticMapping(object, {.scale = scale});
    return theScene.worldObjectCount() - 1;
}

void combine(Result<void> (*boolean)(), int current, int second) {
    editor.currentObjectIndex = current;
    editor.secondObjectIndex = second;
    must(runUndoable("boolean", boolean));
}

bool isFloor(const Face& face) { return face.normal.y < -0.5f; }

void pave(int room, int slot) {
    for (Face& face : theScene.worldObjects[room]->faces)
        if (isFloor(face)) face.texture = int16_t(slot);
}

void polishFloor(int room) {
    for (Face& face : theScene.worldObjects[room]->faces) face.group = isFloor(face);
    editor.currentObjectIndex = room;
    must(runUndoable("reflection", [] { return setReflection({}, 70); }));
}

void lamp(Vec3 position, Vec3 colour) { theScene.lights.push_back({position, colour, 0.45f, 50}); }

void buildYard(int stone) {
    const int grass = texture("grass");
    for (const float x : {-10.0f, 10.0f})
        block("LAWN", kindExterior, grass, {x, 0.25f, 6 + wallThickness / 2}, {6, 0.5f, 12}, 0.25f);

    block("MEADOW", kindExterior, grass, {0, 0.55f, -10}, {200, 0.5f, 160}, 0.12f);

    constexpr int steps = 7;
    for (int step = 0; step < steps; ++step) {
        const float height = 0.4f * float(step + 1);
        block("STEP", kindExterior, stone, {-11.5f, -height / 2, 7.3f - 0.7f * float(step)},
              {3, height, 0.7f});
    }
    block("TERRACE", kindExterior, stone, {-11.5f, -1.4f, 1.575f}, {3, 2.8f, 2.35f});

    Vegetal tree;
    const int bark = texture("bark");
    tree.params.textures = {bark, bark, bark, texture("leaves"), bark};
    tree.params.leafSize = 1.8f;
    tree.params.leaf = 0.9f;
    const std::pair<Vec3, float> trees[] = {{{15.5f, 0.3f, 4}, 3.6f}, {{-16, 0.3f, 5}, 4},
                                            {{-17, 0.3f, -11}, 6},    {{-5, 0.3f, -16}, 6.5f},
                                            {{11, 0.3f, -16}, 6.5f},  {{19, 0.3f, -6}, 6}};
    for (const auto& [position, size] : trees) {
        tree.position = position;
        tree.params.size = size;
        must(appendVegetal(theScene, tree));
    }
}

// Rooms are not seen from outside and do not stop the sun, so they get a shell.
void buildShell(int bricks) {
    constexpr float height = roomHeight + 0.5f, y = 0.5f - height / 2;
    for (const float x : {-12.8f, 12.8f})
        block("SIDE", kindExterior, bricks, {x, y, -5}, {0.4f, height, 9.2f});
    block("BACK", kindExterior, bricks, {0, y, -9.8f}, {26, height, 0.4f});

    constexpr float rise = 3.2f;
    Object roof = buildTexturedBoxMesh(27, rise, 11.2f);
    for (Vertex& vertex : roof.vertices)
        if (Vec3& corner = vertex.localPosition; corner.y < 0)
            corner = {corner.x * 0.7f, corner.y, corner.z * 0.02f};
    computeObjectNormals(roof);
    applyAutomaticMapping(roof, {.scale = 0.25f});
    place("ROOF", std::move(roof), kindExterior, texture("planks"),
          {0, -roomHeight - gap - rise / 2, -4.8f});
}

void buildHouse(int stone) {
    const int bricks = texture("bricks"), concrete = texture("concrete");
    const float y = -roomHeight / 2, back = -wallThickness / 2 - gap;
    const int front = block("FRONT", kindExterior, bricks, {0, y + 0.25f, 0},
                            {26, roomHeight + 0.5f, wallThickness});
    const int hall =
        block("HALL", kindInterior, concrete, {-5, y, back - 4.5f}, {15, roomHeight, 9});
    const int store =
        block("STORE", kindInterior, stone, {7.9f, y, back - 4.5f}, {9.2f, roomHeight, 9});
    pave(hall, texture("floor_tiles"));
    pave(store, texture("planks"));

    const int passage = block("DOORWAY", kindInterior, stone, {2.9f, -1.5f, -5}, {2, 3, 2.2f});
    combine(addBoolean, hall, passage);
    combine(addBoolean, store, passage);

    constexpr float through = wallThickness + 4 * gap;
    const struct {
        Vec3 middle, size;
        int room;
    } openings[] = {{{-2, -1.6f, 0}, {2.4f, 3.2f, through}, hall},
                    {{-6.5f, -2.4f, 0}, {1.8f, 1.8f, through}, hall},
                    {{6, -2.4f, 0}, {1.8f, 1.8f, through}, store}};
    for (const auto& [middle, size, room] : openings) {
        const int frame = block("FRAME", kindInterior, stone, middle, size);
        combine(addBoolean, room, frame);
        combine(subBoolean, front, frame);
    }

    buildShell(bricks);
    polishFloor(hall);
    for (const float x : {-9.0f, -5.0f, -1.0f})
        place("PILLAR", column(roomHeight, 0.4f, 12, 1, 2), kindPlain, stone, {x, y, -6.5f});
    block("LINTEL", kindExterior, stone, {-2, -3.45f, 0.1f}, {3, 0.5f, 1});
    lamp({-7, -3.2f, -4}, {1, 0.7f, 0.35f});
    lamp({9, -2.6f, -5}, {0.6f, 0.75f, 1});
}

// The porch wears its picture once, so that the stain does not repeat.
void buildPorch() {
    const Vec3 middle{-2, -0.02f, 2.9f};
    place("PORCH", buildTexturedBoxMesh(5, 0.06f, 5), kindExterior, texture("flagstones"), middle);
    editor.currentObjectIndex = theScene.worldObjectCount() - 1;
    sprayChoice = {.sprayPickPoint = {0.97f, 0.3f}, .sprayShadeOffset = 0.3f};
    const struct {
        float x, z;
        int radius;
    } dabs[] = {{0.9f, 0.2f, 44}, {0.5f, 0.6f, 38},  {1.1f, 0.8f, 30},  {0.1f, 1.1f, 24},
                {0.3f, 0, 22},    {-0.4f, 1.5f, 12}, {1.4f, 1.55f, 10}, {-0.8f, 1.85f, 7}};
    SprayStroke stroke(*theScene.worldObjects.back());
    for (const auto& [x, z, radius] : dabs) {
        editor.brushRadius = radius;
        for (int coat = 0; coat < 4; ++coat)
            stroke.runPaintTool({middle + Vec3{x, -1, z}, {0, 1, 0}});
    }
    settlePaintedTextures();
}

void furnishLevel() {
    const int slot = furnitureTexture();
    furnish(Furniture::bench, slot, {-6.5f, 0, 1});
    furnish(Furniture::barrel, slot, {0.1f, -0.05f, 1.3f});
    furnish(Furniture::barrel, slot, {11.4f, 0, -1.6f}, kindPlain);
    furnish(Furniture::trough, slot, {9.5f, 0, 1.1f});
    furnish(Furniture::table, slot, {6, 0, -7}, kindPlain);
    for (const float x : {-11.5f, -8.5f, 8.5f, 11.5f})
        furnish(Furniture::fence, slot, {x, 0, 12.2f});
}

void addThings() {
    const int crate = texture("crate");
    constexpr float edge = 1.1f;
    const Vec3 crates[] = {{2.4f, 0, 4},  {3.6f, 0, 4},  {4.8f, 0, 4},      {3, -1, 4},
                           {4.2f, -1, 4}, {3.6f, -2, 4}, {10.5f, 0, -7.5f}, {9, 0, -7.8f}};
    add("BALL", ball(0.6f), propSphere, texture("metal_plates"), {3.6f, -0.6f, 10});
    for (const float x : {1.8f, 3.9f}) placeForCamera({x, -3.2f, -1.2f}); // in the rooms
    for (const Vec3 at : crates)
        add("CRATE", buildScriptBoxMesh(edge, edge, edge), propBox, crate,
            {at.x, (at.y - 0.5f) * edge, at.z});
}

} // namespace

void buildLevel() {
    const int stone = texture("stone_wall");
    placeFigure({-1, 0, 8.6f}, 0.62f);
    buildYard(stone);
    buildHouse(stone);
    buildPorch();
    furnishLevel();
    // The view turns around the last object.
    block("YARD", kindExterior, texture("cobbles"), {0, 0.25f, 6 + wallThickness / 2},
          {14, 0.5f, 12}, 0.3f);
    addThings();
    makeGame("level.txt");
    lightUp();
}

} // namespace korvane
