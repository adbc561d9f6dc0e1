// What the script of a scene can do, and the state that its built-ins keep.
#pragma once

#include "script/binding_table.h"

namespace korvane {

const ScriptBindings& sceneBuiltins();

// Around every play, with a script or without: before OPEN, and after CLOSE.
void beginScriptPlay();
void endScriptPlay();

// The program has gone or is compiled anew: nothing is left of what it has made.
void resetScriptBuiltins();

} // namespace korvane
