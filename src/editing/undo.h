// The history of edits. A command holds no undo code: it runs inside a step, and the functions of
// edit_objects.h note there how to take back what they do. `runCommand` opens the step for menus,
// keys and panel buttons; anything else that edits the scene opens its own:
//
//     runUndoable("create face", [&] { return createFace(a, b, c); });
//
//     drag = beginUndoableCommand("translation");            // at the press
//     drag.run([&] { return translateCurrentItem(by); });    // at each motion
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "platform/result.h"

namespace korvane {

struct SceneObject;

// The oldest also go when all together take more than a quarter of the memory.
constexpr int maxUndoSteps = 31;

using SceneEdit = std::function<Result<void>()>;

// One step, made of one edit or of many. Nothing stays open between two of them, so a drag needs
// no end, and goes on with a new step when another command or an Undo came in between.
struct UndoableCommand {
    std::string label; // in the action list
    uint64_t serial = 0;

    // What a refused edit has done is taken back, its lines in the journal too. An edit that notes
    // nothing leaves no step. One that runs inside another is part of that one's step.
    Result<void> run(const SceneEdit& edit) const;
};

UndoableCommand beginUndoableCommand(std::string label);
Result<void> runUndoable(std::string label, const SceneEdit& edit);

// For an edit that is named after what it finds to do.
void labelOpenStep(std::string label);

// Refused, without a reason, when there is no step.
Result<void> undoLastCommand();

// For whatever replaces or renumbers objects, lights or plants without a step.
void freeUndoSlots();

// For whoever finds no memory for work that must not be lost. The newest step stays. False when
// there was no other.
bool dropOlderSteps();

int undoCount();
std::vector<std::string> actionLabels(); // the newest first

// The toolbar moves vertices in long runs, and each step copies the mesh: of `backupsFrequency`
// equal moves of the same vertices only the first gets a step of its own. Call it before the mesh
// is changed.
void joinVertexRun(const SceneObject& object);

// For a replay, whose lines all belong to one step: where it is now, and back to there.
size_t markOpenStep();
void takeBackOpenStep(size_t mark);

// --- For edit_objects.cpp -----------------------------------------------------------------------

// How much of an object a step can put back. Each includes the one before.
enum class KeptOfObject { nothing, placement, solid, mesh, whole };

// False when the open step has kept that much already, and when no step is open.
bool mustKeepForUndo(const SceneObject& object, KeptOfObject needed);

// Notes are taken back from the last to the first, so each finds the scene as it left it. `bytes`
// is what the meshes take that it keeps.
void noteForUndo(std::function<void()> takeBack, const SceneObject* object = nullptr,
                 KeptOfObject kept = KeptOfObject::nothing, uint64_t bytes = 0);

// For what follows from an edit without being one: it goes back with the newest step.
void noteInNewestStep(std::function<void()> takeBack);

} // namespace korvane
