// What scripts leave for the program around them. The modeller keeps it and reads none of it.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "core/vector.h"
#include "scene/scene.h"

namespace korvane {

// Emptied when the script of a scene is compiled.
struct ScriptNotes {
    struct TextTrack {
        Vec2 position; // each play draws the text from its base all the same
        float zoomOffset = 0;
        int32_t state = 1;
    };

    // By the object's number.
    std::vector<std::string> objectTextTable = std::vector<std::string>(maxSceneObjects),
                             addedObjectTextTable = objectTextTable;
    std::array<TextTrack, 128> textTracks;
};

ScriptNotes& scriptNotes();

// The scene that a script wants to go on with.
inline std::string nextScenePath;
inline bool nextSceneRequested = false;

} // namespace korvane
