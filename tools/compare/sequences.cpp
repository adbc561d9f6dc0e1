// Each command that edits, between two joins: what it does to the first is what the second works
// on. Then all of it is taken back.
#include <sstream>

#include "../must.h"
#include "app/commands.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "editing/macro_language.h"
#include "editing/undo.h"
#include "editor/command_ids.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "modeller.h"
#include "parts.h"
#include "random_scene.h"
#include "scene/scene.h"

namespace korvane {
namespace {

// What a person sees of the level, however its faces are cut.
std::string lookOfAll() {
    double area = 0, volume = 0;
    Vec3 low{1e9f, 1e9f, 1e9f}, high = -low;
    for (const ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects})
        for (const auto& object : *list) {
            const Matrix4 place = composePlacement(*object).positions;
            for (const Face& face : object->faces) {
                std::array<Vec3, 3> corners;
                for (int k = 0; k < 3; ++k) {
                    corners[size_t(k)] =
                        transformPointMatrix4(object->corner(face, k).localPosition, place);
                    for (int axis = 0; axis < 3; ++axis) {
                        low[axis] = std::min(low[axis], corners[size_t(k)][axis]);
                        high[axis] = std::max(high[axis], corners[size_t(k)][axis]);
                    }
                }
                const Vec3 normal = crossVec3(corners[2] - corners[0], corners[1] - corners[0]);
                area += lengthVec3(normal) / 2;
                volume += dotVec3(normal, corners[0]) / 6;
            }
        }
    std::ostringstream out;
    out.precision(6);
    out << theScene.worldObjectCount() << " world objects, " << theScene.addedObjectCount()
        << " added objects, area " << area << ", volume " << volume + 0.0 << ", size "
        << high.x - low.x << ' ' << high.y - low.y << ' ' << high.z - low.z << '\n';
    return out.str();
}

// Three in a row, each reaching into the next.
void openRow(uint32_t kind, Dice& dice) {
    openRandomScene(SceneKind::shapes, dice);
    theScene.worldObjects.clear();
    for (int i = 0; i < 3; ++i) {
        const Vec3 size{float(dice.between(3, 5)), float(dice.between(2, 4)),
                        float(dice.between(2, 5))};
        Object shape = dice.oneIn(4) ? prismOf(dice.between(4, 8), 2, size.y)
                                     : boxOf(size, dice.between(1, 2));
        shape.attribute = kind;
        shape.position = {2.5f * float(i), -size.y / 2, 0.25f * float(dice.between(-2, 2))};
        must(appendObject(theScene.worldObjects, std::move(shape)));
    }
    freeUndoSlots();
}

// By their place, for the code of each side may have cut the faces in its own way.
void markFacesAndCorners(Object& object) {
    for (Face& face : object.faces)
        face.group = object.corner(face, 0).localPosition.x +
                         object.corner(face, 1).localPosition.x +
                         object.corner(face, 2).localPosition.x >
                     0.1f;
    for (Vertex& vertex : object.vertices) vertex.selectMark = vertex.localPosition.x > 0.1f;
}

void makeCurrent(int current, int second) {
    const int last = theScene.worldObjectCount() - 1;
    editor.currentObjectIndex = std::min(current, last);
    editor.secondObjectIndex = std::min(second, last);
}

void compareSequence(Findings& findings, const std::string& where, const Command& edit,
                     int number) {
    Dice dice = diceFor(where, number);
    openRow(dice.oneIn(2) ? kindInterior : kindPlain, dice);
    const char* const join = dice.pick({"BOOLEAN ADD", "BOOLEAN ADD", "BOOLEAN SUB", "MERGE"});
    const std::string start = lookOfAll();
    std::string steps;
    makeCurrent(0, 1);
    (void)executeMacroLine(join);
    steps += std::string("after the first ") + join + ": " + lookOfAll();
    makeCurrent(0, 1);
    if (theScene.worldObjectCount() > 0) markFacesAndCorners(*theScene.worldObjects[0]);
    editor.faceSelectionMode = dice.oneIn(3);
    runCommand(edit.id);
    resetEditModes();
    steps += std::string("after ") + edit.caption + ": " + lookOfAll();
    makeCurrent(0, theScene.worldObjectCount() - 1);
    (void)executeMacroLine(join);
    steps += std::string("after the second ") + join + ": " + lookOfAll();
    while (undoLastCommand()) {
    }
    if (const std::string end = lookOfAll(); end != start) steps += "taken back: " + end;
    findings.text(where, steps);
}

} // namespace

void compareSequences(Findings& findings, int slice) {
    constexpr int series = 10;
    RunningModeller modeller;
    for (const Command& command : allCommands()) {
        if (!command.run || !command.action) continue;
        for (int number = slice * series; number < (slice + 1) * series; ++number) {
            const std::string where = std::string(command.caption) + " (" +
                                      std::to_string(int(command.id)) +
                                      ") between two joins, level " + std::to_string(number);
            if (findings.begin(where)) compareSequence(findings, where, command, number);
        }
    }
}

} // namespace korvane
