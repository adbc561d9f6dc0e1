#include "editing/replay.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <string_view>
#include <utility>

#include "core/text_scanners.h"
#include "editing/edit_meshes.h"
#include "editing/generated_objects.h"
#include "editing/journal.h"
#include "editing/macro_language.h"
#include "editing/selection_words.h"
#include "editing/settle_scene.h"
#include "editing/undo.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "editor/open_scene.h"

namespace korvane {
namespace {

// Those that an "UNDO" in a stored journal takes back. Old journals depend on just this list.
constexpr std::string_view undoableWords[] = {
    "BOOLEAN ADD",     "BOOLEAN SUB", "OPTIMIZE", "MERGE",     "INVNORMALS",
    "CENTERED",        "TESSELATE",   "LINEAR",   "DUPLICATE", "FACES DEL",
    "FACES TESSELATE", "ROT X",       "ROT Y",    "ROT Z",     "SCALE MUL",
    "DELETE",          "APPLY",       "TPOSX",    "TNEGX",     "TPOSY",
    "TNEGY",           "TPOSZ",       "TNEGZ",    "RPOSX",     "RNEGX",
    "RPOSY",           "RNEGY",       "RPOSZ",    "RNEGZ",     "SPOSX",
    "SNEGX",           "SPOSY",       "SNEGY",    "SPOSZ",     "SNEGZ"};

bool isUndoable(const std::string& line) {
    const std::string ended = stripTabsAndLineBreaks(line) + ' ';
    return std::ranges::any_of(undoableWords, [&](std::string_view word) {
        return ended.starts_with(word) && ended[word.size()] == ' ';
    });
}

// So that Undo brings them back.
void emptyScene() {
    removeFromScene(allObjectsOf(theScene.addedObjects));
    removeFromScene(allObjectsOf(theScene.worldObjects));
    for (int i = int(theScene.vegetals.size()); i-- > 0;) removeVegetal(i);
    for (int i = theScene.lightCount(); i-- > 0;) removeLight(i);
    noteForUndo([colour = theScene.ambientColor] { theScene.ambientColor = colour; });
    emptyOpenScene({.resetTextures = false});
}

std::string runLines(const std::vector<std::string>& lines) {
    MacroFaults faults;
    std::map<size_t, size_t> marks; // of the open step, by the lines to which an "UNDO 5" goes back
    for (size_t i = 0; i < lines.size(); ++i)
        if (const size_t count = linesTakenBackBy(lines[i]); count && count <= i) marks[i - count];
    for (size_t i = 0; i < lines.size(); ++i) {
        if (const auto mark = marks.find(i); mark != marks.end()) mark->second = markOpenStep();
        const size_t count = linesTakenBackBy(lines[i]);
        if (count && count <= i)
            takeBackOpenStep(marks[i - count]);
        else
            faults.run("Line " + std::to_string(i + 1), lines[i]);
        cleanObjectNames(); // as before each picture, which the user had between his edits
    }
    return faults.text();
}

} // namespace

Result<void> replayJournal() {
    if (macroCommands().empty()) return refused("The journal is empty.");
    std::vector<std::string> lines = removeUndoneMacroPairs(macroCommands());
    const bool wasEmpty = theScene.worldObjects.empty() && theScene.addedObjects.empty();
    emptyScene();

    const int dimensionY = generatedObjectParams.dimensionY; // the user's, which lines set too
    resetRecordedModes();
    notePartialRefusal(runLines(lines));
    if (!wasEmpty) remark("Ctrl+Z brings back what was here before."); // by other lines, or none
    noteForUndo(replaceJournalByReplayed(std::move(lines)));
    generatedObjectParams.dimensionY = dimensionY;
    generatedObjectParams.isHeightTold = false;
    editor.faceSelectionMode = editor.vertexSelectionMode = false;
    clampObjectIndexes();
    return {};
}

std::vector<std::string> removeUndoneMacroPairs(const std::vector<std::string>& lines) {
    std::vector<std::string> kept;
    for (size_t i = 0; i < lines.size(); ++i) {
        if (i + 1 < lines.size() && stripTabsAndLineBreaks(lines[i + 1]) == "UNDO" &&
            isUndoable(lines[i]))
            ++i;
        else
            kept.push_back(lines[i]);
    }
    return kept;
}

} // namespace korvane
