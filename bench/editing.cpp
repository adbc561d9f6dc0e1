// Commands as the user gives them, with their undo step and their line in the journal.
#include <string>

#include "compare.h"
#include "editing/edit_objects.h"
#include "editing/transform_commands.h"
#include "editing/undo.h"
#include "editor/open_scene.h"
#include "modelling/primitives.h"

namespace korvane::bench {
namespace {

void measureToolbarStep(const std::string& scene) {
    measure(
        "1000 toolbar steps, each undone, " + scene,
        [] {
            for (int i = 0; i < 1000; ++i) {
                keep(runUndoable("step", [] {
                         return stepSelection({Transform::move, 0, 1});
                     }).ok());
                keep(undoLastCommand().ok());
            }
        },
        "must not depend on the faces");
}

void measureSteps() {
    startEditor();
    makeCurrent(**appendToScene(theScene.worldObjects, buildTexturedBoxMesh(4, 4, 4)));
    measureToolbarStep("among 12 faces");
    for (int i = 0; i < 4; ++i)
        makeCurrent(**appendToScene(theScene.worldObjects, buildGridMesh(100, 100, 354)));
    measureToolbarStep("among a million faces");
    freeUndoSlots();
    endEditor();
}

const Group editing("editing", [] { measureSteps(); });

} // namespace
} // namespace korvane::bench
