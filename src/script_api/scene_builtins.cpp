#include "script_api/scene_builtins.h"

namespace korvane {

const ScriptBindings& sceneBuiltins() {
    static const ScriptBindings bindings({}, {});
    return bindings;
}

void beginScriptPlay() {}
void endScriptPlay() {}
void resetScriptBuiltins() {}

} // namespace korvane
