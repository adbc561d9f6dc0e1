// Booleans in long series, each on what the one before has left: rooms that are joined to a level,
// and bodies that grow and are cut. A step is told by what it leaves; the first one that differs
// shows where to look.
#include <cmath>
#include <sstream>

#include "../must.h"
#include "core/object_kinds.h"
#include "editing/macro_language.h"
#include "editor/editor_state.h"
#include "editor/open_scene.h"
#include "modeller.h"
#include "parts.h"
#include "random_scene.h"
#include "scene/file/scene_file.h"

namespace korvane {
namespace {

float areaOf(const Object& mesh) {
    float sum = 0;
    for (const Face& face : mesh.faces) {
        const Vec3 a = mesh.corner(face, 0).localPosition;
        sum += lengthVec3(crossVec3(mesh.corner(face, 1).localPosition - a,
                                    mesh.corner(face, 2).localPosition - a)) /
               2;
    }
    return sum;
}

float areaOfAll() {
    float sum = 0;
    for (const auto& object : theScene.worldObjects) sum += areaOf(*object);
    return sum;
}

// Older code tells no reason. That there was nothing to do shows by itself.
template <class Done>
std::string refusalOf(const Done& done) {
    if constexpr (requires { done.reason(); })
        if (!done && done.reason().find("nothing to do") == std::string::npos)
            return " is refused, " + done.reason();
    return "";
}

SceneObject* findNamed(const std::string& name) {
    for (const auto& object : theScene.worldObjects)
        if (object->name == name) return object.get();
    return nullptr;
}

void makePairCurrent(const SceneObject& current, const SceneObject& second) {
    for (int i = 0; i < theScene.worldObjectCount(); ++i) {
        if (theScene.worldObjects[size_t(i)].get() == &current) editor.currentObjectIndex = i;
        if (theScene.worldObjects[size_t(i)].get() == &second) editor.secondObjectIndex = i;
    }
}

// --- Rooms ---------------------------------------------------------------------------------------

struct LevelKind {
    const char* name;
    float unit;             // of the grid on which the rooms stand
    int cells;              // of each wall
    float turn;             // degrees, of the whole level
    Vec3 place;             // of the whole level
    bool onlyCorners;       // the rooms share no more than a corner
    bool isReopened;        // half of it is built after the file was opened again
    bool isLowered = false; // a ceiling sinks past its doorways before the next join
};

constexpr LevelKind levelKinds[] = {
    {"rooms", 1, 1, 0, {}, false, false},
    {"rooms far away", 1, 1, 0, {3000, 0, -2000}, false, false},
    {"turned rooms", 1, 1, 34, {}, false, false},
    {"rooms of many faces", 1, 8, 0, {}, false, false},
    {"huge halls", 100, 1, 0, {}, true, false},
    {"rooms of an opened file", 1, 1, 0, {}, false, true},
    {"lowered rooms", 1, 1, 0, {}, false, false, true},
};

struct Room {
    std::string name;
    Vec3 low, high;

    bool meets(const Room& other) const {
        for (int axis = 0; axis < 3; ++axis)
            if (low[axis] > other.high[axis] || high[axis] < other.low[axis]) return false;
        return true;
    }
};

// Each reaches into the one before it.
Room anyRoom(const LevelKind& kind, const std::vector<Room>& rooms, Dice& dice) {
    const auto length = [&] { return kind.unit * float(dice.between(3, 9)); };
    const Vec3 size{length(), float(dice.between(3, 5)), length()};
    Room room{"ROOM" + std::to_string(rooms.size()), {0, -size.y, 0}, {size.x, 0, size.z}};
    if (rooms.empty()) return room;
    const Room& from = rooms.back();
    for (const int axis : {0, 2}) {
        const float reach =
            kind.onlyCorners ? 0.25f * float(dice.between(1, 4)) : float(dice.between(1, 3));
        room.low[axis] = from.high[axis] - (axis == 0 || kind.onlyCorners ? reach : size[axis] / 2);
        room.high[axis] = room.low[axis] + size[axis];
    }
    return room;
}

void addToScene(const LevelKind& kind, const Room& room) {
    Object mesh = boxOf(room.high - room.low, kind.cells);
    const Vec3 middle = 0.5f * (room.low + room.high);
    const float turn = kind.turn * 3.14159265f / 180;
    mesh.name = room.name;
    mesh.attribute = kindInterior;
    mesh.rotation = {0, kind.turn, 0};
    mesh.position =
        kind.place + Vec3{middle.x * std::cos(turn) + middle.z * std::sin(turn), middle.y,
                          middle.z * std::cos(turn) - middle.x * std::sin(turn)};
    must(appendObject(theScene.worldObjects, std::move(mesh)));
}

void runLines(const std::vector<std::string>& lines) {
    for (const std::string& line : lines) (void)executeMacroLine(line);
}

void lowerCeiling(Room& room) {
    const SceneObject* const object = findNamed(room.name);
    if (!object) return;
    const auto height = [](const Vertex& corner) { return corner.localPosition.y; };
    const float ceiling = height(std::ranges::min(object->vertices, {}, height));
    std::string corners = "TAG";
    for (uint32_t i = 0; i < object->vertexCount(); ++i)
        if (height(object->vertices[i]) < ceiling + 0.01f) corners += ' ' + std::to_string(i);
    makePairCurrent(*object, *object);
    runLines({"VERTICES SELECT", corners});
    constexpr int steps = 8; // of a quarter each
    runLines(std::vector<std::string>(steps, "TNEGY SPACE"));
    runLines({"VERTICES SELECT"});
    room.low.y += 2;
}

void saveAndOpen() {
    must(writeSceneFile(theScene, "level.hov", {}));
    must(installSceneFile(theScene, must(readSceneFile("level.hov"))));
}

void buildLevel(Findings& findings, const LevelKind& kind, int number) {
    const std::string where = std::string(kind.name) + ", level " + std::to_string(number);
    if (!findings.begin(where)) return;
    emptyOpenScene();
    Dice dice = diceFor(kind.name, number);
    const int count = kind.onlyCorners ? 3 : 8;
    std::vector<Room> rooms;
    std::ostringstream whole, pieces;
    for (std::ostringstream* out : {&whole, &pieces}) out->precision(4); // the rest is rounding
    while (int(rooms.size()) < count) {
        if (kind.isReopened && int(rooms.size()) == count / 2) saveAndOpen();
        if (kind.isLowered && !rooms.empty()) lowerCeiling(rooms.back());
        const Room room = anyRoom(kind, rooms, dice);
        addToScene(kind, room);
        for (const Room& other : rooms) {
            SceneObject* const objects[] = {findNamed(room.name), findNamed(other.name)};
            if (!room.meets(other) || !objects[0] || !objects[1]) continue;
            makePairCurrent(*objects[0], *objects[1]);
            const std::string refusal = refusalOf(executeMacroLine("BOOLEAN ADD"));
            whole << room.name << " with " << other.name << refusal << ": area " << areaOfAll()
                  << '\n';
            for (const std::string& name : {room.name, other.name})
                if (const SceneObject* const left = findNamed(name))
                    pieces << name << " after " << room.name << " with " << other.name << ": "
                           << left->faceCount() << " faces, area " << areaOf(*left) << '\n';
        }
        rooms.push_back(room);
    }
    findings.text(where + ": whole level", whole.str());
    findings.text(where + ": pieces", pieces.str());
}

// --- Bodies --------------------------------------------------------------------------------------

Object anyBody(Dice& dice, bool isOnGrid) {
    const auto length = [&] { return 0.5f * float(dice.between(1, 6)); };
    Object body = dice.oneIn(3) ? prismOf(4 * dice.between(1, 4), length(), 2 * length())
                                : boxOf({length(), length(), length()}, 1);
    body.attribute = kindPlain;
    for (int axis = 0; axis < 3; ++axis) body.position[axis] = 0.5f * float(dice.between(-2, 2));
    if (isOnGrid)
        body.rotation = {90.0f * float(dice.below(2)), 90.0f * float(dice.below(4)), 0};
    else
        for (int axis = 0; axis < 3; ++axis) body.rotation[axis] = float(dice.below(360));
    return body;
}

// What both pieces leave goes on as one body.
void buildBody(Findings& findings, int number) {
    const bool isOnGrid = number % 4 != 0;
    const std::string where = std::string(isOnGrid ? "bodies on a grid" : "turned bodies") +
                              ", series " + std::to_string(number);
    if (!findings.begin(where)) return;
    emptyOpenScene();
    Dice dice = diceFor("bodies", number);
    must(appendObject(theScene.worldObjects, anyBody(dice, isOnGrid)));
    std::ostringstream steps;
    steps.precision(4);
    for (int step = 1; step <= 6 && theScene.worldObjectCount() == 1; ++step) {
        must(appendObject(theScene.worldObjects, anyBody(dice, isOnGrid)));
        editor.currentObjectIndex = 0;
        editor.secondObjectIndex = 1;
        const char* const word = dice.pick({"BOOLEAN ADD", "BOOLEAN ADD", "BOOLEAN SUB"});
        const std::string refusal = refusalOf(executeMacroLine(word));
        if (theScene.worldObjectCount() == 2) {
            editor.currentObjectIndex = 0;
            editor.secondObjectIndex = 1;
            (void)executeMacroLine("ADDTOSELECTED");
        }
        steps << "step " << step << ", " << word << refusal << ": area " << areaOfAll() << '\n';
    }
    findings.text(where, steps.str());
}

} // namespace

void compareJoins(Findings& findings, int slice) {
    constexpr int levels = 12;
    RunningModeller modeller;
    for (const LevelKind& kind : levelKinds)
        for (int number = slice * levels; number < (slice + 1) * levels; ++number)
            buildLevel(findings, kind, number);
}

void compareSolids(Findings& findings, int slice) {
    constexpr int series = 300;
    RunningModeller modeller;
    for (int number = slice * series; number < (slice + 1) * series; ++number)
        buildBody(findings, number);
}

} // namespace korvane
