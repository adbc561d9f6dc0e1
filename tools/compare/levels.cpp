#include "levels.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <numbers>

#include "../must.h"
#include "core/object_kinds.h"
#include "editing/boolean_commands.h"
#include "editing/undo.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "lamps.h"
#include "pictures.h"
#include "random_scene.h"
#include "scene/file/scene_file.h"
#include "scene/lifecycle.h"
#include "scene/texture_loading.h"
#include "scene/vegetals.h"

namespace korvane {
namespace {

constexpr int randomLevels = 7;

// A house of one or two storeys in a yard. Its rooms are cut out of a solid block.
class LevelMaker {
public:
    LevelMaker(Dice dice, std::string pictures) : dice_(std::move(dice)), pictures_(pictures) {}

    // Its shadow is narrower than a texel of the ground.
    void buildBarn() {
        shine({0, 5, 1});
        place("GROUND", kindExterior, {0, 0.25f, 0}, {40, 0.5f, 40}, texture("grass"));
        place("BARN", kindExterior, {0, -2.5f, 0}, {10, 5, 9}, texture("planks"));
    }

    void build() {
        chooseSun();
        place("GROUND", kindExterior, {0, 0.25f, 0}, {50, 0.5f, 50}, texture("grass"));
        buildHouse();
        placeStones();
        placeTrees();
        placeThings();
        placeProjector();
    }

private:
    static constexpr float wall = 0.5f, roomHeight = 3, storeyHeight = 3.4f, plinth = 0.2f;

    int texture(const std::string& name) {
        return must(loadTextureFile(theScene, pictures_ + name + ".png"));
    }

    int place(const char* name, WorldKind kind, Vec3 middle, Vec3 size, int slot,
              float degrees = 0) {
        Object box = boxOf(size, 1);
        box.name = name;
        box.attribute = kind;
        box.position = middle;
        box.rotation.y = degrees;
        setAllFacesTexture(box, int16_t(slot));
        return must(appendObject(theScene.worldObjects, std::move(box)));
    }

    // Nearly overhead, so that a house has a narrow shadow, or low.
    void chooseSun() {
        const float x = float(dice_.between(-3, 3)), z = float(dice_.pick({-4, -2, 3}));
        const float height = dice_.oneIn(2) ? 20 : 4;
        shine({x, height, z});
    }

    static void shine(Vec3 way) {
        theScene.dayLightDirection = normalizeVec3(way);
        theScene.dayLightColor = {0.8f, 0.74f, 0.62f, 0};
        theScene.ambientColor = {0.25f, 0.26f, 0.34f, 1};
    }

    static void combine(Result<void> (*boolean)(), int current, int second) {
        editor.currentObjectIndex = current;
        editor.secondObjectIndex = second;
        must(runUndoable("boolean", boolean));
    }

    void buildHouse() {
        const int storeys = dice_.between(1, 2);
        const Vec3 size{float(dice_.between(8, 14)), plinth + storeyHeight * float(storeys),
                        float(dice_.between(7, 10))};
        const int bricks = texture("bricks"), plaster = texture("plaster"),
                  wood = texture("planks");
        const int house = place("HOUSE", kindExterior, {0, -size.y / 2, 0}, size, bricks);
        int below = -1;
        std::vector<Lamp> lamps;
        for (int storey = 0; storey < storeys; ++storey) {
            const float floor = -plinth - storeyHeight * float(storey);
            const Vec3 inside{size.x - 2 * wall, roomHeight, size.z - 2 * wall};
            const int room =
                place("ROOM", kindInterior, {0, floor - roomHeight / 2, 0}, inside, plaster);
            const float front = size.z / 2 - wall / 2;
            openWall(house, room, {1.5f - size.x / 4, floor - 1.1f, front}, {1.2f, 2.2f}, wood);
            openWall(house, room, {size.x / 4, floor - 1.7f, front}, {1.8f, 1.4f}, wood);
            if (below >= 0) buildStairs(below, room, floor, size, wood);
            const Vec3 lamp{float(dice_.between(-2, 2)), floor - 2.4f, -0.5f};
            lamps.push_back({lamp, {1, 0.85f, 0.6f}, 1, 50});
            place("TABLE", kindPlain, {2, floor - 0.4f, 1}, {1.6f, 0.8f, 1}, wood, 20);
            below = room;
        }
        setLamps(std::move(lamps));
        place("LEDGE", kindExterior, {0, -plinth / 2, size.z / 2 + 0.5f}, {size.x, plinth, 1},
              wood);
    }

    // A door or a window: a frame of its own, joined to the room and cut out of the house.
    void openWall(int house, int room, Vec3 middle, Vec2 size, int slot) {
        constexpr float gap = 0.02f; // walls in one plane would flicker
        const int frame =
            place("FRAME", kindInterior, middle, {size.x, size.y, wall + 2 * gap}, slot);
        combine(addBoolean, room, frame);
        combine(subBoolean, house, frame);
    }

    void buildStairs(int below, int above, float floor, Vec3 size, int slot) {
        constexpr int steps = 6;
        constexpr float rise = storeyHeight / (steps + 1), tread = 0.45f, gap = 0.02f;
        const float x = size.x / 2 - wall - 0.8f, back = wall + 0.3f - size.z / 2;
        const Vec3 way{1.2f, storeyHeight - roomHeight + 2 * gap, tread * steps};
        const int shaft =
            place("SHAFT", kindInterior, {x, floor + way.y / 2 - gap, back + way.z / 2}, way, slot);
        combine(addBoolean, below, shaft);
        combine(addBoolean, above, shaft);
        for (int step = 0; step < steps; ++step) {
            const float height = rise * float(step + 1);
            place("STEP", kindPlain,
                  {x, floor + storeyHeight - height / 2, back + tread * (float(step) + 0.5f)},
                  {1, height, tread}, slot);
        }
    }

    // The texture of one is gone, and another never had one. Which of their faces look into the sun
    // along their picture differs with their turn.
    void placeStones() {
        constexpr int lostTexture = 90;
        const struct {
            const char* name;
            int slot;
            float degrees;
        } stones[] = {{"ROCK", texture("rock"), 30},
                      {"LOST", lostTexture, 0},
                      {"LOST TOO", lostTexture, 180},
                      {"BARE", -1, 90}};
        for (const auto& [name, slot, degrees] : stones)
            place(name, kindExterior,
                  {float(dice_.between(-14, 14)), -0.6f, float(dice_.between(8, 14))},
                  {1.5f, 1.2f, 1}, slot, degrees);
    }

    void placeTrees() {
        Vegetal tree;
        const int bark = texture("bark");
        tree.params.textures = {bark, bark, bark, texture("leaves"), bark};
        tree.params.size = 3;
        tree.params.leafSize = 1.2f;
        for (const float x : {-12.0f, 11.0f}) {
            tree.position = {x, 0.1f, float(dice_.between(-6, 6))};
            must(appendVegetal(theScene, tree));
        }
    }

    // They lie on the ground and on the floor of the first room.
    void placeThings() {
        const int crate = texture("crate"), rug = texture("sand");
        for (const Vec3 foot : {Vec3{4, 0, 9}, Vec3{-2, -plinth, -1}}) {
            Object box = boxOf({1, 1, 1}, 1, true);
            box.name = "CRATE";
            box.position = foot - Vec3{0, 0.5f, 0};
            box.rotation.y = float(dice_.between(0, 89));
            setAllFacesTexture(box, int16_t(crate));
            must(appendObject(theScene.addedObjects, std::move(box)));
        }
        constexpr float thin = 0.02f;
        place("RUG", kindPlain, {0, -plinth - thin / 2, 1.5f}, {2, thin, 1.4f}, rug);
    }

    void placeProjector() {
        Object slide = gridOf(1, 1); // looks down
        slide.name = "SLIDE";
        slide.attribute = kindProjector;
        slide.position = {float(dice_.between(-8, 8)), -3, 12};
        setAllFacesTexture(slide, int16_t(texture("metal_plates")));
        must(appendObject(theScene.worldObjects, std::move(slide)));
    }

    Dice dice_;
    std::string pictures_;
};

Vec3 directionOf(int yaw, int pitch) {
    constexpr float step = 2 * std::numbers::pi_v<float> / cameraFullTurn;
    const float y = float(yaw) * step, p = float(pitch) * step;
    return {std::sin(y) * std::cos(p), std::sin(p), std::cos(y) * std::cos(p)};
}

std::vector<LevelView> chooseViews(const StoredEditorState& state) {
    const SceneObject* const focus = findObject(theScene.worldObjects, state.currentObjectIndex);
    const Vec3 middle = focus ? focus->position : Vec3{};
    const auto from = [](std::string name, Vec3 target, Vec3 back, float distance) {
        return LevelView{std::move(name), target + distance * back, back};
    };
    const float distance = state.cameraDistance.value_or(20);
    std::vector<LevelView> views{
        from("the whole", middle,
             directionOf(state.cameraYaw.value_or(350), state.cameraPitch.value_or(-300)),
             distance),
        from("from above", middle, normalizeVec3({0.1f, -1, 0.1f}), distance)};

    constexpr int most = 2; // of each kind
    const std::vector<Lamp> lamps = lampsOfScene();
    for (int i = 0; i < std::min(int(lamps.size()), most); ++i)
        views.push_back(from("below lamp " + std::to_string(i),
                             lamps[i].position + Vec3{0, 0.4f, 0},
                             normalizeVec3({0.4f, -0.4f, -0.8f}), 0));
    for (int i = 0; i < std::min(int(theScene.vegetals.size()), most); ++i)
        views.push_back(from("plant " + std::to_string(i), theScene.vegetals[i].position,
                             normalizeVec3({0.5f, -0.5f, 0.7f}), 10));
    for (const auto& object : theScene.worldObjects) {
        const int texture = object->faces.empty() ? 0 : object->faces[0].texture;
        const bool lacksTexture = texture < 0 || !theScene.textureSlots[texture].used;
        if (object->attribute == kindProjector || lacksTexture)
            views.push_back(from((lacksTexture ? "untextured " : "projector ") + object->name,
                                 object->position, normalizeVec3({0.5f, -0.6f, 0.4f}), 8));
    }
    return views;
}

} // namespace

std::vector<Level> allLevels(const std::string& inputFolder) {
    std::vector<Level> levels;
    for (const auto& entry : std::filesystem::directory_iterator(inputFolder + "/Data/Samples"))
        if (entry.path().extension() == ".hov")
            levels.push_back({entry.path().filename(), entry.path()});
    std::ranges::sort(levels, {}, &Level::name);
    for (int i = 1; i <= randomLevels; ++i) levels.push_back({"level " + std::to_string(i), "", i});
    levels.push_back({"barn"});
    return levels;
}

std::vector<LevelView> openLevel(const Level& level, const std::string& inputFolder) {
    freeUndoSlots();
    resetEditModes();
    resetScene(theScene);
    StoredEditorState state{.cameraYaw = 350, .cameraPitch = -300, .cameraDistance = 24};
    if (level.file.empty()) {
        LevelMaker maker(diceFor("levels", level.number), inputFolder + "/textures/");
        level.number ? maker.build() : maker.buildBarn();
    } else {
        auto file = readSceneFile(level.file);
        if (!file) return {};
        state = must(installSceneFile(theScene, *std::move(file))).editorState.value_or(state);
    }
    return chooseViews(state);
}

std::span<const LevelMove> levelMoves() {
    static constexpr Vec3 some{300, 0, 210}, many{1700, 0, 1190};
    static constexpr LevelMove moves[] = {
        {"in place"},
        {"300 away", 0, some, true},
        {"2,000 away", 0, many, true},
        {"turned", 34, {-2000, 0, -1400}},
        {"turned, 300 away", 0, some, true},
    };
    return moves;
}

void moveLevel(const LevelMove& move, std::vector<LevelView>& views) {
    Matrix4 turn;
    rotateMatrix4EulerDegrees(turn, {0, move.degrees, 0});
    const auto moved = [&](Vec3 place) { return transformPointMatrix4(place + move.by, turn); };
    for (const ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects})
        for (const auto& object : *list) {
            object->position = moved(object->position);
            object->rotation.y += move.degrees; // right for all that is not turned about z
            object->changed = 1;
        }
    for (Vegetal& plant : theScene.vegetals) plant.position = moved(plant.position);
    std::vector<Lamp> lamps = lampsOfScene();
    for (Lamp& lamp : lamps) lamp.position = moved(lamp.position);
    setLamps(std::move(lamps));
    theScene.dayLightDirection = transformDirectionMatrix4(theScene.dayLightDirection, turn);
    for (LevelView& view : views) {
        view.eye = moved(view.eye);
        view.back = transformDirectionMatrix4(view.back, turn);
    }
}

void LevelPictures::note(const std::string& how, const LevelView& view, const LevelMove& move) {
    const std::string what = how + ", " + view.name, place = std::string(" (") + move.place + ')';
    const std::vector<uint32_t> picture = theRenderDevice.d3dDevice->readTarget();
    if (!move.isFarAway) {
        nearOrigin_[what] = picture;
    } else if (const auto& before = nearOrigin_[what]; before.size() == picture.size()) {
        // In hundreds, since some pixels at edges are always others.
        constexpr int clearly = 24, hundred = 100;
        int count = 0;
        for (size_t i = 0; i < picture.size(); ++i)
            count += std::abs(int(picture[i] >> 8 & 255) - int(before[i] >> 8 & 255)) > clearly;
        findings_.number(level_ + " looks other far away, " + how + ' ' + view.name + place,
                         count / hundred * hundred);
    }
    noteDevicePicture(findings_, level_ + ", " + what + place, theRenderDevice);
}

} // namespace korvane
