#include "app/asking_mesh_commands.h"

#include <algorithm>

#include "app/dialogs/mesh_questions.h"
#include "dialogs/messages.h"
#include "editing/conversion_commands.h"
#include "editing/derived_objects.h"
#include "editing/edit_objects.h"
#include "editing/face_commands.h"
#include "editing/generated_objects.h"
#include "editing/mapping_commands.h"
#include "editing/mesh_commands.h"
#include "editor/current_object.h"
#include "editor/editor_state.h"
#include "platform/files.h"
#include "scene/mapping_layout.h"

namespace korvane {
namespace {

Result<void> askAndRun(bool possible, std::optional<float> (*ask)(), Result<void> (*run)(float)) {
    const std::optional<float> amount = possible ? ask() : std::nullopt;
    return amount ? run(*amount) : notDone();
}

} // namespace

Result<void> askAndTesselateRound() {
    return askAndRun(canTesselateRound(), askRounding, tesselateRound);
}

Result<void> askAndFlatten() {
    return askAndRun(canFlatten(), askFlattenDistance, flattenOnSecondObject);
}

Result<void> askAndMergeCloserVertices() {
    return askAndRun(currentObject(), askMergeDistance, mergeCloserVertices);
}

Result<void> askAndDetachFaces() {
    if (auto possible = checkDetachable(); !possible) return possible;
    if (generatedObjectParams.askEachTime && !showGeneratedParametersDialog()) return notDone();
    return detachFaces();
}

Result<void> askAndCompileMetaballs() {
    return askToCompileMetaballs() ? compileMetaballs(editor.metaballDivisions) : notDone();
}

Result<void> convertToAddedWithoutBones() {
    const bool losesBones = std::ranges::any_of(
        objectsToEdit(), [](const SceneObject* object) { return object->hasBones(); });
    Result<void> done = convertToAdded();
    if (done && losesBones)
        showMessageDialog("An added object has no bones: only the mesh was converted. Undo brings "
                          "the bones back.");
    return done;
}

Result<void> mapAndExportLayout(void (*mapper)(Object&)) {
    if (editor.multipleSelectionMode) return notDone();
    if (auto done = mapObjects(mapper); !done) return done;
    // The mapping is good without its picture.
    if (const auto written = exportMappingLayoutImage(*currentObject()))
        showViewMessage(absolutePath(*written));
    else
        showMessageDialog(written.reason());
    return {};
}

} // namespace korvane
