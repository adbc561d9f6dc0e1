// Takes a model into the open scene or into the bank. What is refused leaves both as they were.
#pragma once

#include <string>
#include <vector>

#include "editing/macro_language.h"
#include "formats/models/loaded_model.h"

namespace korvane {

// A model that was read, and what was picked from it.
struct ModelChoice {
    std::string path{};
    LoadedModel model{};

    // Places in its groups, in the order in which they are taken. Of a frame model, the first is
    // the frame to show.
    std::vector<int> lines{};

    bool importTextures = false;
};

struct ImportOptions {
    bool preserveTextureIndices = false; // without textures, faces keep their material numbers
    bool mergeIntoOne = false;
    bool asAdded = false;
    bool selectObjects = false;
};

// All give what the user should be told although it was done, such as the pictures that are
// missing; mostly nothing. The first two run inside an undo step, which does not cover textures.

// Relative to the current world object, with skeletons and keys.
Result<std::string> importModelGroups(const ModelChoice& choice, const ImportOptions& options);

// The whole file where it has its meshes, with its textures.
Result<std::string> importModelFile(const std::string& path, bool asAdded);

Result<std::string> loadBankObject(int place, const ModelChoice& choice, bool alignOnTop);

MacroWords importWords();

} // namespace korvane
