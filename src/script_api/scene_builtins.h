// What the script of a scene can do, and the state that its built-ins keep.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "render/primitives.h"
#include "script/binding_table.h"

namespace korvane {

const ScriptBindings& sceneBuiltins();

// Around every play, with a script or without: before OPEN, and after CLOSE.
void beginScriptPlay();
void endScriptPlay();

// The program has gone or is compiled anew: nothing is left of what it has made.
void resetScriptBuiltins();

// What the script has told since its last play began, of which the view shows only a part.
const std::vector<std::string>& faultsOfPlay();
void forgetFaultsOfPlay(); // when another scene is open

// At start-up: Escape ends a running script and its play, and faults are told over the view.
void hostScriptsInView();

// Lives around the LOOP that runs for a picture of the view. At any other time the rows that draw
// do nothing. LOOP runs before the scene is drawn, so its drawings are kept for `drawKept`.
struct ScriptPicture {
    ScriptPicture();
    ScriptPicture(const ScriptPicture&) = delete;
    ScriptPicture& operator=(const ScriptPicture&) = delete;
    ~ScriptPicture();

    static void draw(std::function<void()> drawing);
    static void drawKept();

    // Where the script has written in the last picture, so that nobody writes over it.
    static inline std::vector<ScreenRect> texts;
};

} // namespace korvane
