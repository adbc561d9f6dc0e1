// Any bytes as macro lines on an empty scene, and then Undo of all that they did.
#include <algorithm>
#include <cstdlib>

#include "core/text_scanners.h"
#include "editing/generated_objects.h"
#include "editing/macro_language.h"
#include "editing/undo.h"
#include "editor/editor_state.h"
#include "scene/scene.h"

using namespace korvane;

// Large meshes are allowed, but would take all the time.
static bool isLarge() {
    size_t weight = 0;
    for (const ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects})
        for (const auto& object : *list) weight += object->faceCount() + 10;
    return weight > 400;
}

static bool asksForLargeMesh(const std::string& line) {
    const std::vector<std::string> tokens = tokenizeCommandLine(line);
    return !tokens.empty() && tokens[0] == "ADD" &&
           std::ranges::any_of(tokens, [](const std::string& token) {
               const float number = scanFloat(token).value_or(0);
               return number > 12 && number < 1e6f;
           });
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    resetEditorState();
    generatedObjectParams = {};
    const std::string_view text(reinterpret_cast<const char*>(data), size);
    static_cast<void>(runUndoable("lines", [&] {
        size_t position = 0;
        while (const auto line = readTextLine(text, position))
            if (!isLarge() && !asksForLargeMesh(*line)) static_cast<void>(executeMacroLine(*line));
        return Result<void>();
    }));
    static_cast<void>(undoLastCommand());
    if (!theScene.worldObjects.empty() || !theScene.addedObjects.empty()) std::abort();
    return 0;
}
